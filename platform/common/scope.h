// Putting things back.
#pragma once

#include <utility>

/// Gives a variable another value for one scope; the old one comes back on every way out.
template <class V> class ValueScope {
public:
    ValueScope(V& place, V value) : place_(place), old_(std::exchange(place, std::move(value))) {}
    ~ValueScope() { place_ = std::move(old_); }
    ValueScope(const ValueScope&) = delete;
    ValueScope& operator=(const ValueScope&) = delete;

private:
    V& place_;
    V old_;
};
