#include "platform/host/db/hatch.h"

#include "platform/common/text.h"
#include "platform/host/gi/draw_context.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace {

constexpr size_t mostCrossings = 1'000'000;

CxGePoint3dArray outlineOf(const HatchEntity::Loop& loop) {
    CurvePath path;
    for (size_t i = 0; i < loop.points.size(); ++i) {
        const CxGePoint2d &a = loop.points[i], &b = loop.points[(i + 1) % loop.points.size()];
        const double bulge = i < loop.bulges.size() ? loop.bulges[i] : 0;
        const LineSegment chord{{a.x, a.y, 0}, {b.x, b.y, 0}};
        if (a == b) continue;
        if (bulge != 0)
            path.push_back(CxGeCircArc3d::withBulge(chord.start, chord.end, bulge));
        else
            path.push_back(chord);
    }
    double size = 0;
    for (const auto& piece : path)
        size = std::max(size, lengthOf(piece));
    return pointsAlong(path, size / 1000);
}

/// The transform from the coordinates of the loops into the world.
CxGeMatrix3d planeOf(const HatchEntity& hatch) {
    const CxGeVector3d z = hatch.normal.normalized(0), x = z.perpVector().normalized(0);
    return CxGeMatrix3d::fromCoordSystem({CxGePoint3d{} + z * hatch.elevation, x, z.cross(x), z});
}

} // namespace

Crvx::ErrorStatus HatchEntity::evaluate() {
    areas_.clear();
    lines_.clear();
    for (const auto& loop : loops)
        if (auto outline = outlineOf(loop); outline.size() > 3 || (outline.size() > 2 && !loop.bulges.empty()))
            areas_.push_back(std::move(outline));
    if (areas_.empty()) return Crvx::eInvalidInput;
    if (lowerCase(patternName) == "solid") return Crvx::eOk;
    const bool made = addLines(angle) && (!crossed || addLines(angle + std::numbers::pi / 2));
    areas_.clear();
    if (!made) lines_.clear();
    return made ? Crvx::eOk : Crvx::eHatchFailed;
}

bool HatchEntity::addLines(double direction) {
    const double distance = spacing * scale;
    if (!(distance > 0) || !std::isfinite(distance) || !std::isfinite(direction)) return false;
    const PlanVector along{std::cos(direction), std::sin(direction)}, across = along.perpendicular();
    // Each edge of a loop crosses the hatch lines between its ends. A line lies inside from its first crossing to its
    // second, from its third to its fourth, and so on.
    std::map<int64_t, std::vector<double>> crossings;
    size_t count = 0;
    for (const auto& outline : areas_)
        for (size_t i = 0; i + 1 < outline.size(); ++i) {
            const PlanVector from = outline[i].inPlan() - origin, to = outline[i + 1].inPlan() - origin;
            const double start = from.dot(across) / distance, end = to.dot(across) / distance;
            const double first = std::ceil(std::min(start, end)), last = std::ceil(std::max(start, end)) - 1;
            if (!(last - first < double(mostCrossings)) || std::abs(first) > 1e15) return false;
            for (double line = first; line <= last; ++line) {
                if (++count > mostCrossings) return false;
                const double share = (line - start) / (end - start);
                crossings[int64_t(line)].push_back((from + (to - from) * share).dot(along));
            }
        }
    for (auto& [line, places] : crossings) {
        std::ranges::sort(places);
        const CxGePoint2d start = origin + across * (double(line) * distance);
        for (size_t i = 0; i + 1 < places.size(); i += 2) {
            const CxGePoint2d a = start + along * places[i], b = start + along * places[i + 1];
            lines_.push_back({{a.x, a.y, 0}, {b.x, b.y, 0}});
        }
    }
    return true;
}

bool HatchEntity::subWorldDraw(CxGiWorldDraw& out) {
    const TransformScope plane(out, planeOf(*this));
    if (!areas_.empty()) out.fill(areas_);
    for (const auto& line : lines_)
        out.line(line.start, line.end);
    return true;
}

Crvx::ErrorStatus HatchEntity::subGetGeomExtents(CxDbExtents& extents) const {
    const CxGeMatrix3d plane = planeOf(*this);
    for (const auto& loop : loops)
        for (const auto& point : outlineOf(loop))
            extents.addPoint(plane * point);
    return extents.isEmpty() ? Crvx::eNoExtents : Crvx::eOk;
}
