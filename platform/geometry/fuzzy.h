// Comparisons of stations, offsets and elevations that forgive a tolerance.
//
// Exactly one of "less", "equal" and "greater" holds for any two numbers, also at the very edge of the tolerance and
// for the largest doubles, which stand for "no bound". Not-a-number is never equal to, less or greater than anything.
#pragma once

#include "platform/geometry/point.h"

#include <cmath>
#include <numbers>

namespace RvcGeUtils {

inline bool fuzzyEqual(double a, double b, double t) { return a == b || std::abs(a - b) <= t; }
inline bool fuzzyLessThan(double a, double b, double t) { return b - a > t; }
inline bool fuzzyGreaterThan(double a, double b, double t) { return a - b > t; }
inline bool fuzzyLessThanEq(double a, double b, double t) { return a <= b || a - b <= t; }
inline bool fuzzyGreaterThanEq(double a, double b, double t) { return a >= b || b - a <= t; }
/// Whether a value lies in a range, or no farther outside than the tolerance.
inline bool fuzzyBetween(double value, double low, double high, double t) {
    return fuzzyGreaterThanEq(value, low, t) && fuzzyLessThanEq(value, high, t);
}

/// Whether two points lie no farther apart than the tolerance.
inline bool fuzzyEqual2d(const CxGePoint2d& a, const CxGePoint2d& b, double t) {
    const double x = a.x - b.x, y = a.y - b.y;
    return x * x + y * y <= t * t;
}

/// Orders a map whose keys lie farther apart than the tolerance, as stations do.
struct FuzzyLess {
    double tolerance = 0.0001;
    bool operator()(double a, double b) const { return fuzzyLessThan(a, b, tolerance); }
};

/// Gives the angle without its full turns, in [0, 2 pi).
inline double normalizeAngle(double angle) {
    constexpr double turn = 2 * std::numbers::pi;
    if (angle >= 0 && angle < turn) return angle;
    angle = std::fmod(angle, turn);
    if (angle < 0) angle += turn;
    return angle < turn ? angle : 0;
}

// ---- For other modules

/// The direction from one point to another in plan, in degrees against the clock from the x axis, in [0, 360).
inline double planDirectionDegrees(const CxGePoint2d& from, const CxGePoint2d& to) {
    return normalizeAngle(std::atan2(to.y - from.y, to.x - from.x)) * 180 / std::numbers::pi;
}

} // namespace RvcGeUtils
