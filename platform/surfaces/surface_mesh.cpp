/*
 * Answers elevations, ray hits and upright cuts from a triangle mesh. The constructor puts the
 * usable triangles into there_ and a box for each into the tree; a query gives the tree a bound
 * for boxes and a visitor for triangles, and the visitor lets Crossed do the exact work in plan.
 * Numbers from the tree index there_, whereas elevationNear() walks over mesh_ by its own triangle
 * numbers and turns to the tree when the walk ends without an answer.
 */
#include "platform/surfaces/surface_mesh.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double touching = TriangleMesh::touching;
constexpr double joined = 1e-6; // pieces of a line this near to each other are one

size_t next(size_t corner) { return corner == 2 ? 0 : corner + 1; }
size_t previous(size_t corner) { return corner == 0 ? 2 : corner - 1; }

/// A triangle over a line in plan: how far the line lies inside each side, times the length of the side, is the share
/// of the opposite corner, and changes evenly along it.
struct Crossed {
    const std::array<CxGePoint3d, 3>& corners;
    CxGePoint2d from;
    PlanVector way;
    std::array<double, 3> shares, speeds{}, margins;
    double area; // doubled

    Crossed(const std::array<CxGePoint3d, 3>& corners, const CxGePoint3d& start, const PlanVector& along)
        : corners(corners),
          from(start.inPlan()),
          way(along) {
        // For corners (0,0), (4,0), (0,3) and the start (1,1) the shares are 5, 3 and 4, together
        // the doubled area 12. Going along (1,0) the speeds are -3, 3 and 0, so at distance 1 the
        // shares are 2, 6 and 4. They stay positive inside only if the corners run
        // counter-clockwise. A margin is the distance touching in the same unit, hence times the
        // side's length.
        for (size_t i = 0; i < 3; ++i) {
            const CxGePoint2d a = corners[next(i)].inPlan(), b = corners[previous(i)].inPlan();
            shares[i] = (a - start.inPlan()).cross(b - start.inPlan());
            speeds[i] = along.cross(a - b);
            margins[i] = touching * std::sqrt((b - a).dot(b - a));
        }
        area = (corners[1].inPlan() - corners[0].inPlan()).cross(corners[2].inPlan() - corners[0].inPlan());
    }
    /// The elevation of the triangle at a place on the line. Where that lies beside it the nearest place on its side
    /// counts: a narrow triangle that went on would soon lie far above or below its neighbours.
    double heightAt(double distance) const {
        // Heights are taken relative to the first corner, so that large elevations cost no
        // precision. Corner heights 10, 14, 13 with shares 5, 3, 4 give 10 + (0 + 12 + 12) / 12 =
        // 12.
        const double level = corners[0].z;
        double above = 0, whole = 0;
        for (size_t i = 0; i < 3; ++i) {
            const double share = shares[i] + speeds[i] * distance;
            if (share < 0) {
                const CxGePoint3d &a = corners[next(i)], &b = corners[previous(i)];
                const PlanVector side = b.inPlan() - a.inPlan();
                const double along = side.dot(from + way * distance - a.inPlan()) / side.dot(side);
                return std::lerp(a.z, b.z, std::clamp(along, 0.0, 1.0));
            }
            above += share * (corners[i].z - level);
            whole += share;
        }
        return level + above / whole;
    }
    bool isOverStart() const {
        return area > 0 && shares[0] >= -margins[0] && shares[1] >= -margins[1] && shares[2] >= -margins[2] &&
               isBesideSide(0) && isBesideSide(1) && isBesideSide(2);
    }
    /// Whether the start lies inside a side, or beside it and not beyond its ends: the margins of a narrow triangle
    /// meet far beyond its tip.
    bool isBesideSide(size_t i) const {
        if (shares[i] >= 0) return true;
        const CxGePoint2d a = corners[next(i)].inPlan(), b = corners[previous(i)].inPlan();
        // Not divided by the side's length, so it runs from 0 to the squared length, and the
        // margin, touching times the length, is the fitting slack.
        const double distance = (b - a).dot(from - a), slack = margins[i];
        return distance >= -slack && distance <= (b - a).dot(b - a) + slack;
    }
    /// The stretch of the line that lies over the triangle, or all but along one of its sides.
    LineStretch stretch() const {
        LineStretch stretch{0};
        if (!(area > 0)) stretch.end = -1;
        for (size_t i = 0; i < 3; ++i) {
            // A line that leaves the side by less than touching over the length joined runs along
            // it and gets the margin, so that neither neighbour loses it to rounding. Other lines
            // are cut exactly at the side, where the neighbour's stretch begins.
            const bool isAlong = std::abs(speeds[i]) * joined < margins[i];
            stretch.cut((isAlong ? -margins[i] : 0) - shares[i], PlanBox::nowhere, inverseOf(speeds[i]));
        }
        if (!(stretch.start <= stretch.end)) return stretch;
        // The margins of a narrow triangle meet far beyond its tip.
        const double square = way.dot(way), slack = touching / std::sqrt(square);
        // Distances count in lengths of way, which is shorter than 1 for a climbing ray: with way
        // (0.5,0) a corner 2 ahead in plan is at 1 / 0.25 = 4. An upright ray would divide by zero
        // and must not come here.
        const auto distanceOf = [&](const CxGePoint3d& corner) { return way.dot(corner.inPlan() - from) / square; };
        const auto [first, last] =
            std::minmax({distanceOf(corners[0]), distanceOf(corners[1]), distanceOf(corners[2])});
        return {std::max(stretch.start, first - slack), std::min(stretch.end, last + slack)};
    }
};

/// The distance at which a ray meets a triangle.
std::optional<double> distanceToHit(const Crossed& triangle, double startHeight, double climb, bool isUpright) {
    const auto aboveAt = [&](double distance) { return startHeight + climb * distance - triangle.heightAt(distance); };
    if (isUpright) {
        // The product is positive when the ray leads away from the triangle: 5 above it and
        // climbing is a miss, 5 above it and falling a hit at 5.
        if (!triangle.isOverStart() || aboveAt(0) * climb > touching) return {};
        return std::abs(aboveAt(0));
    }
    const auto [start, end] = triangle.stretch();
    if (!(start <= end)) return {};
    const double aboveStart = aboveAt(start), aboveEnd = aboveAt(end);
    if (std::abs(aboveStart) <= touching) return start;
    // The height above the triangle changes evenly, so 3 above at distance 2 and 1 below at
    // distance 6 meet at 2 + 4 * 3 / 4 = 5. This goes before the test of the end, as the crossing
    // is nearer.
    if ((aboveStart > 0) != (aboveEnd > 0)) return start + (end - start) * aboveStart / (aboveStart - aboveEnd);
    if (std::abs(aboveEnd) <= touching) return end;
    return {};
}

} // namespace

void SurfaceMesh::Box::add(const Box& other) {
    plan.add(other.plan);
    low = std::min(low, other.low);
    high = std::max(high, other.high);
}

SurfaceMesh::SurfaceMesh(TriangleMesh mesh) : mesh_(std::move(mesh)) {
    const auto& [points, triangles] = mesh_;
    std::vector<Box> boxes;
    boxes.reserve(triangles.size());
    there_.reserve(triangles.size());
    for (const auto& triangle : triangles) {
        const auto& [a, b, c] = triangle.points;
        const Corners corners{points[a], points[b], points[c]};
        // Left out of there_ and the boxes alike, which keeps both in step; mesh_ keeps them,
        // since neighbours refer to its numbering.
        if (triangle.isDeleted || TriangleMesh::isNeedle(corners)) continue;
        Box& box = boxes.emplace_back();
        for (const auto& [x, y, z] : there_.emplace_back(corners)) {
            box.plan.add(CxGePoint2d{x, y});
            box.low = std::min(box.low, z - touching);
            box.high = std::max(box.high, z + touching);
        }
        // Without this a place just beside an edge would miss the box, and the margins of Crossed
        // would never be asked.
        box.plan.expandBy(touching);
    }
    tree_ = BoxTree<Box>(boxes);
}

std::optional<double> SurfaceMesh::elevationAt(const CxGePoint3d& place) const {
    // Lies below every bound, so the search ends with the first triangle found.
    constexpr double found = -1;
    std::optional<double> elevation;
    tree_.search(
        0, [&](const Box& box) { return box.plan.contains(place.inPlan()) ? 0 : PlanBox::nowhere; },
        [&](size_t number) {
            const Crossed triangle(there_[number], place, {});
            if (!triangle.isOverStart()) return 0.0;
            elevation = triangle.heightAt(0);
            return found;
        });
    return elevation;
}

std::optional<double> SurfaceMesh::elevationNear(const CxGePoint3d& place, uint32_t& triangle) const {
    constexpr int mostSteps = 1000; // they could lead round in a circle
    const auto& [points, triangles] = mesh_;
    for (int step = 0; step < mostSteps && triangle < triangles.size(); ++step) {
        const auto& [vertices, neighbours, isDeleted] = triangles[triangle];
        const Corners corners{points[vertices[0]], points[vertices[1]], points[vertices[2]]};
        const auto isOutside = [&](size_t corner) {
            const CxGePoint2d a = corners[next(corner)].inPlan(), b = corners[previous(corner)].inPlan();
            return (a - place.inPlan()).cross(b - place.inPlan()) < 0;
        };
        // 3 means inside or on an edge. Otherwise the walk crosses the side opposite that corner,
        // through deleted triangles too. A border, or a deleted triangle at the place, ends it,
        // and the tree decides, as the surface may go on beyond a gap.
        const size_t side = isOutside(0) ? 0 : isOutside(1) ? 1 : isOutside(2) ? 2 : 3;
        if (side == 3 && !isDeleted && !TriangleMesh::isNeedle(corners)) return Crossed(corners, place, {}).heightAt(0);
        if (side == 3 || neighbours[side] == TriangleMesh::none) break;
        triangle = neighbours[side];
    }
    return elevationAt(place);
}

std::optional<CxGePoint3d> SurfaceMesh::firstHit(const CxGePoint3d& start, const CxGeVector3d& along) const {
    const CxGeVector3d ray = along.normalized(0);
    const PlanVector inPlan{ray.x, ray.y};
    const bool isUpright = inPlan.length() < 1e-12;
    if (!(ray.length() > 0.5)) return {};

    double nearest = PlanBox::nowhere;
    const LineDirection direction = inPlan;
    const double inverseClimb = inverseOf(ray.z);
    const auto bound = [&](const Box& box) {
        auto stretch = box.plan.stretchOf(start.inPlan(), direction);
        stretch.cut(box.low - start.z, box.high - start.z, inverseClimb);
        // A start within the box counts as 0, and a box wholly behind the start is passed over.
        // Each hit lowers nearest, which rules out boxes that begin farther away.
        return stretch.end < 0 || stretch.end < stretch.start ? PlanBox::nowhere : std::max(stretch.start, 0.0);
    };
    tree_.search(nearest, bound, [&](size_t number) {
        const Crossed triangle(there_[number], start, inPlan);
        nearest = std::min(nearest, distanceToHit(triangle, start.z, ray.z, isUpright).value_or(nearest));
        return nearest;
    });
    if (nearest == PlanBox::nowhere) return {};
    return start + ray * nearest;
}

std::vector<CxGePoint3dArray> SurfaceMesh::cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) const {
    struct Piece {
        double start, end, startHeight, endHeight;
    };
    const double length = from.planDistanceTo(to);
    std::vector<CxGePoint3dArray> lines;
    if (!(length > joined)) return lines;
    const PlanVector along = (to.inPlan() - from.inPlan()) * (1 / length);

    std::vector<Piece> pieces;
    const LineDirection direction = along;
    const auto bound = [&](const Box& box) {
        const auto stretch = box.plan.stretchOf(from.inPlan(), direction);
        const bool isCrossed = stretch.start <= stretch.end && stretch.end >= 0 && stretch.start <= length;
        return isCrossed ? 0 : PlanBox::nowhere;
    };
    tree_.search(0, bound, [&](size_t number) {
        const Crossed triangle(there_[number], from, along);
        const double start = triangle.stretch().start, end = std::min(triangle.stretch().end, length);
        if (end - start > joined) pieces.push_back({start, end, triangle.heightAt(start), triangle.heightAt(end)});
        // The limit stays at 0, so a triangle found does not keep the others from being visited.
        return 0.0;
    });
    std::ranges::sort(pieces, {}, &Piece::start);

    const auto pointAt = [&](double distance, double height) {
        const CxGePoint2d place = from.inPlan() + along * distance;
        return CxGePoint3d{place.x, place.y, height};
    };
    // Below any start, so the first piece always opens a line and lines.back() exists. Pieces 0 to
    // 2, 2 to 5, again 2 to 5, and 7 to 9 give one line with corners at 0, 2 and 5 and another
    // from 7 to 9.
    double reached = -1;
    for (const Piece& piece : pieces) {
        if (piece.end <= reached + joined) continue; // along an edge: both neighbours have it
        if (piece.start > reached + joined) lines.push_back({pointAt(piece.start, piece.startHeight)});
        lines.back().push_back(pointAt(piece.end, piece.endHeight));
        reached = piece.end;
    }
    return lines;
}
