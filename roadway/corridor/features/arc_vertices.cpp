#include "roadway/corridor/features/arc_vertices.h"

#include "platform/host/ge/curves.h"

#include <cmath>

namespace {

using Points = std::span<const CxGePoint3d>;

/// The arc that replaces the points; 0: there is none.
double bulgeOf(Points points, double tolerance) {
    constexpr double flattest = 1e-5, longest = 4.7; // radians; the arc through the middle is uncertain beyond
    const auto level = [](const CxGePoint3d& point) { return CxGePoint3d{point.x, point.y, 0}; };
    const CxGePoint3d &first = points.front(), &last = points.back();
    const auto arc = CxGeCircArc3d::through(level(first), level(points[points.size() / 2]), level(last));
    if (!arc || arc->sweep() < flattest || arc->sweep() > longest) return 0;
    double before = 0;
    for (const CxGePoint3d& point : points.subspan(1, points.size() - 2)) {
        const double share = nearestShare(*arc, level(point));
        CxGePoint3d place = pointAt(*arc, share);
        place.z = std::lerp(first.z, last.z, share);
        if (share <= before || place.distanceTo(point) > tolerance) return 0;
        before = share;
    }
    return std::copysign(std::tan(arc->sweep() / 4), arc->normal.z);
}

} // namespace

std::vector<FeatureVertex> joinIntoArcs(Points points, double tolerance) {
    constexpr size_t fewest = 4; // three points always lie on an arc
    std::vector<FeatureVertex> vertices;
    for (size_t i = 0; i < points.size();) {
        size_t next = i + 1;
        double bulge = 0;
        for (size_t count = fewest; i + count <= points.size(); ++count) {
            const double longer = bulgeOf(points.subspan(i, count), tolerance);
            if (longer == 0) break;
            bulge = longer;
            next = i + count - 1;
        }
        vertices.push_back({points[i], bulge});
        i = next;
    }
    return vertices;
}
