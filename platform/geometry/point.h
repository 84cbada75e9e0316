// Points and vectors of plan and space, and the one tolerance with which they are compared.
//
// Plain doubles, never rounded. `==` compares exactly; isEqualTo and the direction tests use the tolerance in force
// at the moment of the call.
#pragma once

#include <cmath>
#include <limits>
#include <vector>

struct Tolerance {
    double equalPoint = 1e-10, equalVector = 1e-10;
};

struct CxGeContext {
    static Tolerance gTol;
};

/// Sets another point tolerance for one scope; the old one comes back on every way out.
class ToleranceScope {
public:
    explicit ToleranceScope(double equalPoint) : old_(CxGeContext::gTol) { CxGeContext::gTol.equalPoint = equalPoint; }
    ~ToleranceScope() { CxGeContext::gTol = old_; }
    ToleranceScope(const ToleranceScope&) = delete;
    ToleranceScope& operator=(const ToleranceScope&) = delete;

private:
    Tolerance old_;
};

/// How far apart points with coordinates up to this size may lie and still be the same: the tolerance in force, but
/// never finer than 8 units in the last place.
inline double pointTolerance(double largestCoordinate, double tolerance = CxGeContext::gTol.equalPoint) {
    const double rounding = 8 * std::numeric_limits<double>::epsilon() * std::abs(largestCoordinate);
    return tolerance > rounding ? tolerance : rounding;
}

/// A direction in plan.
struct PlanVector {
    double x = 0, y = 0;

    double length() const { return std::sqrt(x * x + y * y); }
    /// The angle of the direction, counter-clockwise from the x axis, in [0, 2 pi).
    double angle() const;
    /// The turn from this direction to another, positive to the left, in (-pi, pi].
    double turnTo(const PlanVector& other) const { return std::atan2(cross(other), dot(other)); }
    /// The vector turned to the left: (-y, x).
    PlanVector perpendicular() const { return {-y, x}; }
    /// The vector with length 1; one shorter than the tolerance stays as it is.
    PlanVector normalized(double tolerance = CxGeContext::gTol.equalVector) const;
    /// Whether both have one direction; opposite ones are parallel too.
    bool isParallelTo(const PlanVector& other, double tolerance = CxGeContext::gTol.equalVector) const;
    double dot(const PlanVector& other) const { return x * other.x + y * other.y; }
    double cross(const PlanVector& other) const { return x * other.y - y * other.x; }
    bool operator==(const PlanVector&) const = default;
};

struct CxGePoint2d {
    double x = 0, y = 0;

    bool isEqualTo(const CxGePoint2d& other, double tolerance = CxGeContext::gTol.equalPoint) const {
        return distanceTo(other) <= tolerance;
    }
    double distanceTo(const CxGePoint2d& other) const { return PlanVector{x - other.x, y - other.y}.length(); }
    bool operator==(const CxGePoint2d&) const = default;
};

struct CxGeVector3d {
    double x = 0, y = 0, z = 0;

    PlanVector inPlan() const { return {x, y}; }
    double length() const { return std::sqrt(x * x + y * y + z * z); }
    bool isZero(double tolerance = CxGeContext::gTol.equalPoint) const { return length() <= tolerance; }
    double dot(const CxGeVector3d& other) const { return x * other.x + y * other.y + z * other.z; }
    CxGeVector3d cross(const CxGeVector3d& other) const {
        return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
    }
    /// The vector with length 1; one shorter than the tolerance stays: a zero vector never becomes not-a-number.
    CxGeVector3d normalized(double tolerance = CxGeContext::gTol.equalPoint) const;
    /// The level vector to the left of the direction: (-y, x, 0). Of a vertical vector the x axis.
    CxGeVector3d perpVector() const;
    /// The angle from this vector to the other, counter-clockwise about the axis, in [0, 2 pi).
    double angleTo(const CxGeVector3d& other, const CxGeVector3d& axis) const;
    /// Whether both have one direction; opposite ones are parallel too.
    bool isParallelTo(const CxGeVector3d& other, double tolerance = CxGeContext::gTol.equalVector) const;
    /// Whether both point the same way; false for zero vectors.
    bool hasDirectionOf(const CxGeVector3d& other, double tolerance = CxGeContext::gTol.equalVector) const;
    bool operator==(const CxGeVector3d&) const = default;
};

class CxGeMatrix3d;

struct CxGePoint3d {
    double x = 0, y = 0, z = 0;

    bool isEqualTo(const CxGePoint3d& other, double tolerance = CxGeContext::gTol.equalPoint) const {
        return distanceTo(other) <= tolerance;
    }
    double distanceTo(const CxGePoint3d& other) const {
        return std::sqrt((x - other.x) * (x - other.x) + (y - other.y) * (y - other.y) + (z - other.z) * (z - other.z));
    }
    double planDistanceTo(const CxGePoint3d& other) const { return inPlan().distanceTo(other.inPlan()); }
    CxGePoint2d inPlan() const { return {x, y}; }
    CxGePoint3d& transformBy(const CxGeMatrix3d& transform);
    bool operator==(const CxGePoint3d&) const = default;
};

using CxGePoint2dArray = std::vector<CxGePoint2d>;
using CxGePoint3dArray = std::vector<CxGePoint3d>;

constexpr PlanVector operator-(const CxGePoint2d& a, const CxGePoint2d& b) { return {a.x - b.x, a.y - b.y}; }
constexpr CxGePoint2d operator+(const CxGePoint2d& a, const PlanVector& b) { return {a.x + b.x, a.y + b.y}; }
constexpr CxGePoint2d operator-(const CxGePoint2d& a, const PlanVector& b) { return {a.x - b.x, a.y - b.y}; }
constexpr PlanVector operator+(const PlanVector& a, const PlanVector& b) { return {a.x + b.x, a.y + b.y}; }
constexpr PlanVector operator-(const PlanVector& a, const PlanVector& b) { return {a.x - b.x, a.y - b.y}; }
constexpr PlanVector operator-(const PlanVector& a) { return {-a.x, -a.y}; }
constexpr PlanVector operator*(const PlanVector& a, double factor) { return {a.x * factor, a.y * factor}; }

constexpr CxGeVector3d operator-(const CxGePoint3d& a, const CxGePoint3d& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr CxGePoint3d operator+(const CxGePoint3d& a, const CxGeVector3d& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr CxGePoint3d operator-(const CxGePoint3d& a, const CxGeVector3d& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr CxGeVector3d operator+(const CxGeVector3d& a, const CxGeVector3d& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr CxGeVector3d operator-(const CxGeVector3d& a, const CxGeVector3d& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr CxGeVector3d operator-(const CxGeVector3d& a) { return {-a.x, -a.y, -a.z}; }
constexpr CxGeVector3d operator*(const CxGeVector3d& a, double factor) {
    return {a.x * factor, a.y * factor, a.z * factor};
}
constexpr CxGeVector3d operator/(const CxGeVector3d& a, double divisor) {
    return {a.x / divisor, a.y / divisor, a.z / divisor};
}
