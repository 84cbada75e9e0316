/*
 * Holds the shared tolerance and the longer vector operations. Lengths are compared with a
 * tolerance directly, directions by the sine between them, so that the size of the vectors does
 * not matter.
 */
#include "platform/geometry/point.h"

#include "platform/geometry/fuzzy.h"
#include "platform/geometry/matrix.h"

Tolerance CxGeContext::gTol;

double PlanVector::angle() const { return RvcGeUtils::normalizeAngle(std::atan2(y, x)); }

PlanVector PlanVector::normalized(double tolerance) const {
    const double size = length();
    return size <= tolerance ? *this : PlanVector{x / size, y / size};
}

bool PlanVector::isParallelTo(const PlanVector& other, double tolerance) const {
    const double sizes = length() * other.length();
    // The cross product is both lengths times the sine. A zero vector is parallel to nothing.
    return sizes > 0 && std::abs(cross(other)) <= tolerance * sizes;
}

CxGeVector3d CxGeVector3d::normalized(double tolerance) const {
    const double size = length();
    return size <= tolerance ? *this : *this / size;
}

CxGeVector3d CxGeVector3d::perpVector() const {
    // Only an exactly vertical or zero vector gets the x axis; otherwise the result keeps the plan
    // length and is not scaled to 1.
    return x == 0 && y == 0 ? CxGeVector3d{1, 0, 0} : CxGeVector3d{-y, x, 0};
}

double CxGeVector3d::angleTo(const CxGeVector3d& other, const CxGeVector3d& axis) const {
    const CxGeVector3d turn = cross(other);
    const double sine = turn.length();
    // A length has no sign, so the axis supplies it: from x to y is a quarter turn about z, but
    // three quarters about -z.
    return RvcGeUtils::normalizeAngle(std::atan2(turn.dot(axis) < 0 ? -sine : sine, dot(other)));
}

bool CxGeVector3d::isParallelTo(const CxGeVector3d& other, double tolerance) const {
    const double sizes = length() * other.length();
    return sizes > 0 && cross(other).length() <= tolerance * sizes;
}

bool CxGeVector3d::hasDirectionOf(const CxGeVector3d& other, double tolerance) const {
    return isParallelTo(other, tolerance) && dot(other) > 0;
}

CxGePoint3d& CxGePoint3d::transformBy(const CxGeMatrix3d& transform) { return *this = transform * *this; }
