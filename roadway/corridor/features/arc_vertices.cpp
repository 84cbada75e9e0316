#include "roadway/corridor/features/arc_vertices.h"

#include "platform/geometry/curves.h"
#include "platform/geometry/polyline.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Points = std::span<const CxGePoint3d>;

/// The bulge of the arc that replaces the points; 0: there is none.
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

/// How many points lie on one arc, from the first one on.
struct Run {
    size_t count;
    double bulge = 0; // 0: there is no arc
};

/// Finds the longest run. Its length doubles until it is too long, then halves the rest: long arcs cost little more
/// than short ones.
Run longestRun(Points points, double tolerance) {
    constexpr size_t fewest = 4; // three points always lie on an arc
    Run run{fewest - 1};
    size_t tooMany = points.size() + 1;
    while (run.count + 1 < tooMany) {
        const bool isOpen = tooMany > points.size();
        const size_t count = run.bulge == 0 ? fewest
                             : isOpen       ? std::min(2 * run.count, points.size())
                                            : std::midpoint(run.count, tooMany);
        if (const double bulge = bulgeOf(points.first(count), tolerance); bulge != 0)
            run = {count, bulge};
        else
            tooMany = count;
    }
    return run;
}

/// Whether a point lies on the straight way from one point to another.
bool liesBetween(const CxGePoint2d& point, const CxGePoint2d& from, const CxGePoint2d& to) {
    return isOnLine(point, from, to, RvcGeUtils::pointToleranceAt(point)) && (point - from).dot(to - point) > 0;
}

} // namespace

std::vector<FeatureVertex> joinIntoArcs(Points points, double tolerance) {
    std::vector<CxGePoint3d> places; // lines have points twice where regions meet
    std::ranges::unique_copy(points, std::back_inserter(places), [](const CxGePoint3d& a, const CxGePoint3d& b) {
        return a.isEqualTo(b, RvcGeUtils::pointToleranceAt(a.inPlan()));
    });
    std::vector<FeatureVertex> vertices;
    for (Points rest = places; !rest.empty();) {
        const Run run = longestRun(rest, tolerance);
        vertices.push_back({rest.front(), run.bulge});
        rest = rest.subspan(run.bulge == 0 ? 1 : run.count - 1);
    }
    return vertices;
}

std::unique_ptr<CxDbPolyline> planPolyline(Points points, bool withArcs) {
    constexpr double tolerance = 1e-5;
    std::vector<CxGePoint3d> level;
    for (const CxGePoint3d& point : points)
        level.push_back({point.x, point.y, 0});
    const std::vector<FeatureVertex> corners = joinIntoArcs(level, withArcs ? tolerance : -1);
    if (corners.size() < 2) return nullptr;

    auto line = std::make_unique<CxDbPolyline>();
    auto& vertices = line->vertices;
    for (const FeatureVertex& next : corners) {
        const size_t count = vertices.size();
        if (count > 1 && vertices[count - 1].bulge == 0 && vertices[count - 2].bulge == 0 &&
            liesBetween(vertices[count - 1].point, vertices[count - 2].point, next.point.inPlan()))
            vertices.pop_back();
        vertices.push_back({next.point.inPlan(), next.bulge});
    }
    return line;
}
