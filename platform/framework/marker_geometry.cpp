#include "platform/framework/marker_geometry.h"

#include "platform/geometry/plan_box.h"
#include "platform/host/db/polyline.h"

#include <algorithm>

CxDbEntity::Crossings crossingsOf(std::span<const CxGePoint3dArray> lines, const CxDbEntity& other, Extend extend,
                                  const std::optional<Plane>& projection, int64_t otherMarker) {
    CxDbEntity::Crossings all;
    for (const CxGePoint3dArray& line : lines) {
        const CxDb3dPolyline curve(line);
        const auto found = curve.intersectWith(other, extend, projection, 0, otherMarker);
        if (found.status != Crvx::eOk) return {found.status, std::move(all.points)};
        all.points.insert(all.points.end(), found.points.begin(), found.points.end());
    }
    return all;
}

CxGePoint3dArray selfCrossings(std::span<const CxGePoint3d> line) {
    const double tolerance = CxGeContext::gTol.equalPoint;
    CxGePoint2dArray points;
    for (const CxGePoint3d& point : line)
        if (points.empty() || !point.inPlan().isEqualTo(points.back(), tolerance)) points.push_back(point.inPlan());
    std::vector<PlanBox> boxes;
    for (size_t i = 1; i < points.size(); ++i) {
        PlanBox& box = boxes.emplace_back();
        box.add(points[i - 1]);
        box.add(points[i]);
        box.expandBy(tolerance);
    }
    const PlanBoxTree tree(boxes);
    CxGePoint3dArray crossings;
    for (size_t first = 0; first < boxes.size(); ++first) {
        std::vector<size_t> later;
        tree.search(
            0, [&](const PlanBox& box) { return box.touches(boxes[first]) ? 0 : PlanBox::nowhere; },
            [&](size_t second) {
                if (second > first + 1) later.push_back(second);
                return 0.0;
            });
        std::ranges::sort(later);
        for (const size_t second : later)
            if (const auto hit =
                    segmentCrossing(points[first], points[first + 1], points[second], points[second + 1], tolerance);
                hit && (crossings.empty() || !crossings.back().inPlan().isEqualTo(*hit, tolerance)))
                crossings.push_back({hit->x, hit->y, 0});
    }
    return crossings;
}
