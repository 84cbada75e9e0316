/*
 * Builds a plane from three points and cuts it with the endless line through two others; both give
 * nothing where the answer is undefined.
 */
#include "platform/geometry/plane.h"

std::optional<Plane> Plane::through(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) {
    const CxGeVector3d first = b - a, second = c - a;
    if (first.isZero() || second.isZero() || first.isParallelTo(second)) return {};
    // Tolerance 0, because sides of 1e-6 give a product near 1e-12, which the default would leave
    // unscaled.
    return Plane{a, first.cross(second).normalized(0)};
}

std::optional<CxGePoint3d> Plane::crossing(const CxGePoint3d& a, const CxGePoint3d& b) const {
    const CxGeVector3d along = b - a;
    const double approach = along.dot(normal);
    // Relative to both lengths, so this limits the sine of the angle between line and plane; equal
    // points end here too.
    if (std::abs(approach) <= CxGeContext::gTol.equalVector * along.length() * normal.length()) return {};
    return a + along * ((origin - a).dot(normal) / approach);
}
