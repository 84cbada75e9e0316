// The limits of what drawings can measure.
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>

/// Whether all values can be coordinates or lengths of something on the ground. Damaged drawings have others: beyond the
/// limit a millimetre vanishes in the rounding, and steps lead nowhere. What has such a measure counts as being without
/// geometry.
inline bool areMeasures(std::initializer_list<double> values) {
    constexpr double most = 1e12;
    return std::ranges::all_of(values, [](double value) { return std::abs(value) <= most; });
}
