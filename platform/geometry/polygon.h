// Areas, centroids and insides of polygons.
//
// A polygon closes by itself. Repeated points, and the first point repeated at the end, change no result.
#pragma once

#include "platform/geometry/point.h"

#include <span>
#include <vector>

namespace RvcGeUtils {

/// Gives the points without their elevations, for functions that ask for plan points.
CxGePoint2dArray inPlan(std::span<const CxGePoint3d> points);
/// Plan points at elevation 0, for functions that ask for points in space.
CxGePoint3dArray inSpace(std::span<const CxGePoint2d> points);

/// Sees a flat polygon, however it lies in space, as a plan.
class PolygonPlane {
public:
    explicit PolygonPlane(std::span<const CxGePoint3d> polygon);
    CxGePoint2dArray seen(std::span<const CxGePoint3d> points) const;

private:
    CxGePoint3d origin_;
    CxGeVector3d right_{1, 0, 0}, up_{0, 1, 0};
};

/// The direction that a polygon faces, as long as its area; parts that run the other way are taken off.
CxGeVector3d polygonFacing(std::span<const CxGePoint3d> points);
/// The area of a polygon. In its own plane: never negative, and when it crosses itself that of all its parts, as
/// `areaIn` counts them. In plan: positive when the points run counter-clockwise; parts that run the other way are
/// taken off.
double polygonArea(std::span<const CxGePoint3d> points, bool inOwnPlane);

/// The centroid of a polygon; of one without area that of its outline.
CxGePoint2d polygonCentroid(std::span<const CxGePoint2d> points);

/// Whether the outline never crosses itself; when it does, `crossing` says where. Touching itself, or running back
/// along itself, is no crossing.
bool isSimplePolygon(std::span<const CxGePoint2d> points, CxGePoint2d* crossing = nullptr);
/// Whether the outline crosses or touches itself anywhere. One that does not runs the same way round all of its area.
bool touchesItself(std::span<const CxGePoint2d> points);

/// Whether a point lies in the polygon or on its edge.
bool isInPolygon(const CxGePoint2d& point, std::span<const CxGePoint2d> polygon);

/// The pieces of a line inside the boundary (its edge included), in the line's direction; elevations lie in between.
std::vector<CxGePoint3dArray> clipPolyline(std::span<const CxGePoint2d> boundary, std::span<const CxGePoint3d> line);

} // namespace RvcGeUtils
