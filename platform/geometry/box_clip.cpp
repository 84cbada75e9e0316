#include "platform/geometry/box_clip.h"

std::optional<std::pair<CxGePoint3d, CxGePoint3d>> RvcGeUtils::clipSegment(const PlanBox& box, const CxGePoint3d& from,
                                                                           const CxGePoint3d& to) {
    if (box.contains(from.inPlan()) && box.contains(to.inPlan())) return std::pair{from, to};
    const CxGeVector3d along = to - from;
    const LineStretch seen = box.stretchOf(from.inPlan(), along.inPlan());
    const double start = std::max(seen.start, 0.0), end = std::min(seen.end, 1.0);
    if (!(start <= end)) return {};
    return std::pair{start == 0 ? from : from + along * start, end == 1 ? to : from + along * end};
}

/// Leaves what lies on the inner side of one edge, where the distance is not negative.
template <class Distance> static CxGePoint3dArray cutAt(const CxGePoint3dArray& polygon, Distance&& distanceInside) {
    CxGePoint3dArray left;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const CxGePoint3d &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        const double before = distanceInside(from), after = distanceInside(to);
        if (before >= 0) left.push_back(from);
        if ((before < 0) != (after < 0)) left.push_back(from + (to - from) * (before / (before - after)));
    }
    return left;
}

CxGePoint3dArray RvcGeUtils::clipArea(const PlanBox& box, std::span<const CxGePoint3d> polygon) {
    CxGePoint3dArray left(polygon.begin(), polygon.end());
    if (std::ranges::all_of(left, [&](const CxGePoint3d& point) { return box.contains(point.inPlan()); })) return left;
    left = cutAt(left, [&](const CxGePoint3d& point) { return point.x - box.low.x; });
    left = cutAt(left, [&](const CxGePoint3d& point) { return box.high.x - point.x; });
    left = cutAt(left, [&](const CxGePoint3d& point) { return point.y - box.low.y; });
    return cutAt(left, [&](const CxGePoint3d& point) { return box.high.y - point.y; });
}
