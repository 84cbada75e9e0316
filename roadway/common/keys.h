#pragma once

#include <algorithm>

/// Whether any of the keys is in the map or set.
template <class Container, class Keys> bool containsAnyKey(const Container& container, const Keys& keys) {
    return std::any_of(keys.begin(), keys.end(), [&](const auto& key) { return container.contains(key); });
}
