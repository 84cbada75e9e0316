#include "platform/host/db/curve_points.h"

#include "platform/host/db/polyline.h"

std::vector<CxGePoint3d> pointsOf(const CxDbEntity& entity, double tolerance) {
    if (const auto* polyline = dynamic_cast<const CxDb3dPolyline*>(&entity)) return polyline->points;
    const auto* curve = dynamic_cast<const CxDbCurve*>(&entity);
    if (!curve) return {};
    const CurvePath path = curve->geometry();
    std::vector<CxGePoint3d> points = pointsAlong(path, tolerance);
    if (points.size() > 1 && isClosed(path)) points.pop_back();
    return points;
}
