// Turning doubles into whole numbers, where damaged data may hold any double.
#pragma once

/// The whole part of a value, kept within the bounds; for what is no number the lower one.
template <class Whole> constexpr Whole wholeNumber(double value, Whole lowest, Whole highest) {
    if (!(value > static_cast<double>(lowest))) return lowest;
    return value < static_cast<double>(highest) ? static_cast<Whole>(value) : highest;
}
