// Directions, picks and arcs on lines through points.
#pragma once

#include "platform/geometry/point.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

/// The circle through three points, seen in plan. The bulge is the tangent of a quarter of the included angle, positive
/// counter-clockwise.
struct RvcGeArc2d {
    CxGePoint2d centre;
    double radius = 0, bulge = 0;

    /// Whether a point lies on the whole circle.
    bool isOn(const CxGePoint2d& point, double t = 1e-5) const {
        return std::abs(point.distanceTo(centre) - radius) <= t;
    }
};

namespace RvcGeUtils {

/// How far apart points near a place may lie and still be the same.
inline double pointToleranceAt(const CxGePoint2d& place) {
    return pointTolerance(std::max(std::abs(place.x), std::abs(place.y)));
}

/// The angle from the direction a-b to the direction b-c, counter-clockwise, in [0, 2 pi).
double turnAngle(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c);

/// The number of the first point of the segment that is closest to a pick in plan; where several are (an upright
/// stretch, a joint), the one that is closest in space. None below two points.
std::optional<size_t> getClosestSegment(std::span<const CxGePoint3d> points, const CxGePoint3d& pick);

/// The point that is closest to a place in plan; none when there are no points.
std::optional<CxGePoint3d> getClosestPoint(std::span<const CxGePoint3d> points, const CxGePoint3d& place);

/// The foot, in plan, of the perpendicular from a point onto the segment that is closest to the pick. None when it lies
/// beyond the segment's ends.
std::optional<CxGePoint3d> getPerpendicular(std::span<const CxGePoint3d> points, const CxGePoint3d& pick,
                                            const CxGePoint3d& from);

/// Where on a line a point lies: one point, the vertex; two, the ends of its segment; none, it is off the line.
CxGePoint3dArray getPositionOfPointOnPolyline(std::span<const CxGePoint3d> points, const CxGePoint3d& point, double t);

/// The arc from a through b to c. None when they lie on a line within t.
std::optional<RvcGeArc2d> curveThreePts(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c, double t);

} // namespace RvcGeUtils
