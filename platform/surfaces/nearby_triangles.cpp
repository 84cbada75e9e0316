/*
 * Cuts a surface along a line with triangles of a growing selection of its points. `cutAlong`
 * takes the points around the cut, makes triangles of them, has `openAlong` list what is still
 * uncertain and `takeMissing` search for points that could change it, and starts over until a
 * round adds nothing. Only then does it apply the boundaries and cut. `taken_` and `isTaken_`
 * belong to one cut and are reset by the next, whereas `pointsLeft_` shrinks over all cuts.
 */
#include "platform/surfaces/nearby_triangles.h"

#include "platform/surfaces/tin_builder.h"

#include <algorithm>

namespace {

constexpr double least = 1e-6; // a shorter stretch of a cut shows nothing
constexpr size_t blockSize = 64;
constexpr size_t sampleCount = 16; // points that stand for all, wherever they lie

using Corners = std::array<CxGePoint2d, 3>;

Corners cornersOf(const TriangleMesh& mesh, const TriangleMesh::Triangle& triangle) {
    return {mesh.corner(triangle, 0).inPlan(), mesh.corner(triangle, 1).inPlan(), mesh.corner(triangle, 2).inPlan()};
}

/// Where no other point lies if a triangle is there: its circle or, for an edge of the hull, the half plane beyond it.
class Circle {
public:
    explicit Circle(const Corners& triangle) : start_(triangle[0]) {
        // The corners must run counterclockwise, so that `area_` is positive. The depth is then
        // `area_` times the difference between the squared radius and the squared distance from
        // the centre. For (0, 0), (2, 0), (0, 2) `area_` is 4 and `toCentre_` is (8, 8), which
        // puts the centre at (1, 1) with a depth of 8.
        const PlanVector b = triangle[1] - start_, c = triangle[2] - start_;
        area_ = b.cross(c);
        toCentre_ = {c.y * b.dot(b) - b.y * c.dot(c), b.x * c.dot(c) - c.x * b.dot(b)};
    }
    // With `area_` 0 the depth becomes the distance to the right of the edge, times its length.
    // The triangle must therefore lie to the left on the way from start to end.
    Circle(const CxGePoint2d& start, const CxGePoint2d& end)
        : start_(start),
          toCentre_{end.y - start.y, start.x - end.x} {}

    /// How far a place lies inside, in a measure of this circle; 0 on it.
    double depthOf(const CxGePoint2d& place) const {
        const PlanVector way = place - start_;
        return toCentre_.dot(way) - area_ * way.dot(way);
    }
    /// The depth of the deepest place in a box.
    double depthIn(const PlanBox& box) const {
        // The depth is a sum of one part in x and one in y, so each coordinate is chosen alone:
        // that of the centre, moved into the box, or for a half plane the end of the box on its
        // side.
        const auto deepest = [&](double start, double toCentre, double low, double high) {
            if (area_ <= 0) return toCentre > 0 ? high : low;
            return std::clamp(start + toCentre / (2 * area_), low, high);
        };
        return depthOf({deepest(start_.x, toCentre_.x, box.low.x, box.high.x),
                        deepest(start_.y, toCentre_.y, box.low.y, box.high.y)});
    }
    /// The depth of a place that lies a short way inside.
    double depthAfter(double way) const { return way * toCentre_.length(); }
    // Asked only of the circles of triangles: a half plane has no centre, and its `area_` of 0
    // would be a divisor here.
    bool isIn(const PlanBox& box) const {
        const CxGePoint2d centre = start_ + toCentre_ * (0.5 / area_);
        PlanBox around{centre, centre};
        around.expandBy(toCentre_.length() * 0.5 / area_);
        return box.contains(around.low) && box.contains(around.high);
    }

private:
    CxGePoint2d start_;   // on the circle
    PlanVector toCentre_; // times 2 * `area_`
    double area_ = 0;     // of the triangle, doubled
};

/// Whether a line runs through the inside of a triangle.
bool isCrossed(const Corners& triangle, const CxGePoint2d& from, const CxGePoint2d& to) {
    // The two are apart if both ends lie beyond one side, or if no corner lies on one of the two
    // sides of the line. A line that merely touches a side or a corner counts as apart.
    int left = 0, right = 0;
    for (size_t i = 0; i < 3; ++i) {
        const CxGePoint2d& corner = triangle[i];
        const PlanVector side = triangle[(i + 1) % 3] - corner;
        const double slack = least * side.length();
        if (side.cross(from - corner) < slack && side.cross(to - corner) < slack) return false;
        const double aside = (to - from).cross(corner - from), most = least * from.distanceTo(to);
        left += aside > most;
        right += aside < -most;
    }
    return left > 0 && right > 0;
}

} // namespace

/// A cut, and the box around it in which all points are taken.
struct NearbyTriangles::Cut {
    CxGePoint2d from;
    PlanVector along;
    double length;
    PlanBox box;

    CxGePoint2d at(double distance) const { return from + along * distance; }
    LineStretch stretchIn(const Corners& triangle) const {
        // Each side cuts off the part of the line to its right; a start behind the end means that
        // the line misses the triangle. For (0, 0), (4, 0), (0, 4) and a cut from (-1, 1) along x,
        // the third side sets the start to 1 and the second the end to 4.
        LineStretch stretch{0, length};
        for (size_t i = 0; i < 3; ++i) {
            const PlanVector side = triangle[(i + 1) % 3] - triangle[i];
            const double inside = side.cross(from - triangle[i]), gain = side.cross(along);
            if (gain > 0)
                stretch.start = std::max(stretch.start, -inside / gain);
            else if (gain < 0)
                stretch.end = std::min(stretch.end, -inside / gain);
            else if (inside < 0)
                return {1, 0};
        }
        return stretch;
    }
};

/// Something that a cut shows, and of which the points in the box do not tell whether it is there.
struct NearbyTriangles::Open {
    Circle circle;
    std::optional<Corners> triangle = {}; // none: an edge of the hull
};

NearbyTriangles::NearbyTriangles(const TinData& data, const RvcSurface::Boundaries& boundaries, size_t mostPoints)
    : points_(data.points),
      boundaries_(boundaries),
      grid_(data.points),
      isJoined_(data.points.size()),
      blocks_((data.points.size() + blockSize - 1) / blockSize),
      isTaken_(data.points.size()),
      pointsLeft_(mostPoints) {
    for (const auto& [first, count] : data.breaklines)
        for (size_t i = first; i + 1 < first + count; ++i)
            isJoined_[i] = true;
    for (size_t i = 0; i < points_.size(); ++i) {
        blocks_[i / blockSize].add(points_[i].inPlan());
        // A line belongs to the block of its first point, but may end in the next block, as from
        // point 63 to 64. Without that end in the box, `search` could skip a block whose line
        // matters.
        if (isJoined_[i]) blocks_[i / blockSize].add(points_[i + 1].inPlan());
    }
}

template <class Matters, class Visit> void NearbyTriangles::search(const Matters& matters, const Visit& visit) const {
    for (size_t block = 0; block < blocks_.size(); ++block)
        if (matters(blocks_[block]))
            for (size_t i = block * blockSize; i < std::min((block + 1) * blockSize, points_.size()); ++i)
                visit(i);
}

void NearbyTriangles::take(size_t point) {
    if (!isTaken_[point]) taken_.push_back(point);
    isTaken_[point] = true;
}

void NearbyTriangles::takeIn(const PlanBox& box) {
    search([&](const PlanBox& block) { return block.touches(box); },
           [&](size_t i) {
               if (box.contains(points_[i].inPlan())) take(i);
               if (!isJoined_[i] ||
                   !box.touches(PlanBox::around(std::array{points_[i].inPlan(), points_[i + 1].inPlan()})))
                   return;
               // Both ends are taken even where they lie far outside the box, since a line can
               // only be laid between taken points.
               take(i);
               take(i + 1);
           });
}

TinBuilder NearbyTriangles::trianglesOfTaken() {
    // Each round pays for all its points, also those of earlier rounds: of 1000, rounds with 300
    // and 350 points leave 350.
    pointsLeft_ -= std::min(pointsLeft_, taken_.size());
    // Sorting brings the points of a breakline next to each other again, as the loop below needs.
    // Taken points 4, 5, 6 and 9, with 4 and 5 joined to their next ones, give one line of three
    // points and none for 9.
    std::ranges::sort(taken_);
    CxGePoint3dArray points;
    for (const size_t i : taken_)
        points.push_back(points_[i]);
    TinBuilder triangles(points, grid_);
    for (size_t start = 0, end = 1; end <= taken_.size(); ++end) {
        const size_t last = taken_[end - 1];
        if (end < taken_.size() && isJoined_[last] && taken_[end] == last + 1) continue;
        if (end - start > 1) triangles.addLine(start, end - start);
        start = end;
    }
    triangles.endLines();
    return triangles;
}

std::vector<NearbyTriangles::Open> NearbyTriangles::openAlong(const Cut& cut, const TriangleMesh& mesh) const {
    const auto shows = [&](const LineStretch& stretch) {
        return stretch.end - stretch.start > least && !boundaries_.isHidden(cut.at(stretch.start), cut.at(stretch.end));
    };
    std::vector<Open> open;
    // Starts reversed, so that the first stretch sets both ends. If the cut meets no triangle, the
    // whole cut counts as beyond the hull.
    LineStretch hull{cut.length, 0};
    bool dependsOnHull = false;
    for (const TriangleMesh::Triangle& triangle : mesh.triangles) {
        const Corners corners = cornersOf(mesh, triangle);
        const LineStretch stretch = cut.stretchIn(corners);
        if (!(stretch.end > stretch.start)) continue;
        hull = {std::min(hull.start, stretch.start), std::max(hull.end, stretch.end)};
        const Circle circle(corners);
        const bool isNeedle = TriangleMesh::isNeedle(
            {mesh.corner(triangle, 0), mesh.corner(triangle, 1), mesh.corner(triangle, 2)}, TinBuilder::samePoint);
        // All points in the box are taken, so a circle within it cannot lack one. A stretch that
        // shows nothing need not be certain.
        if ((circle.isIn(cut.box) && !isNeedle) || !shows(stretch)) continue;
        open.push_back({circle, corners});
        dependsOnHull |= isNeedle; // on the hull it will be left out
    }
    // Where the cut runs beyond the triangles, a missing point outside the hull could add some. If
    // they cover 10 to 90 of a cut of 100, the stretches 0 to 10 and 90 to 100 are asked about.
    if (dependsOnHull || shows({0, hull.start}) || shows({hull.end, cut.length}))
        for (const TriangleMesh::Triangle& triangle : mesh.triangles)
            for (size_t side = 0; side < 3; ++side)
                if (triangle.neighbours[side] == TriangleMesh::none)
                    open.push_back({Circle(mesh.corner(triangle, (side + 1) % 3).inPlan(),
                                           mesh.corner(triangle, (side + 2) % 3).inPlan())});
    return open;
}

bool NearbyTriangles::takeMissing(const std::vector<Open>& open) {
    constexpr double slack = 0.001; // points may be one, or be moved to the grid
    const size_t before = taken_.size();
    for (const auto& [circle, triangle] : open) {
        // The deepest point of each sample is taken; what lies on the circle only when nothing lies inside.
        struct Deepest {
            size_t point = 0;
            double depth = 0;
        };
        std::array<Deepest, sampleCount> deepest{};
        std::vector<size_t> touching;
        // Depths have another scale in each circle, so the slack is turned into a depth of this
        // one.
        const double least = circle.depthAfter(slack);
        search([&](const PlanBox& block) { return circle.depthIn(block) >= -least; },
               [&](size_t i) {
                   const double depth = circle.depthOf(points_[i].inPlan());
                   if (depth < -least || isTaken_[i]) return;
                   // Of 1600 points, number 250 falls into sample 2. A wide circle thus adds at
                   // most 16 points from its inside in a round, and the next triangles tell
                   // whether more are needed.
                   Deepest& sample = deepest[i * sampleCount / points_.size()];
                   if (depth <= least)
                       touching.push_back(i);
                   else if (depth > sample.depth)
                       sample = {i, depth};
               });
        const size_t known = taken_.size();
        for (const auto& [point, depth] : deepest)
            if (depth > 0) take(point);
        if (taken_.size() == known) std::ranges::for_each(touching, [&](size_t i) { take(i); });
        if (taken_.size() > known || !triangle) continue;
        // An empty circle does not settle it: a breakline with both ends outside the circle can
        // still run through the triangle.
        search([&](const PlanBox& block) { return block.touches(PlanBox::around(*triangle)); },
               [&](size_t i) {
                   if (!isJoined_[i] || (isTaken_[i] && isTaken_[i + 1]) ||
                       !isCrossed(*triangle, points_[i].inPlan(), points_[i + 1].inPlan()))
                       return;
                   take(i);
                   take(i + 1);
               });
    }
    // True promises that the selection has grown, so the loop in `cutAlong` cannot repeat with the
    // same points.
    return taken_.size() > before;
}

std::optional<std::vector<CxGePoint3dArray>> NearbyTriangles::cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) {
    const double length = from.planDistanceTo(to);
    // Too short a cut gives an empty list, which is an answer, and not none, which means giving
    // up.
    if (!(length > least)) return std::vector<CxGePoint3dArray>();
    if (pointsLeft_ == 0 || points_.empty()) return {};
    Cut cut{from.inPlan(), (to.inPlan() - from.inPlan()) * (1 / length), length,
            PlanBox::around(std::array{from.inPlan(), to.inPlan()})};
    cut.box.expandBy(length);
    PlanBox around = cut.box;
    around.expandBy(0.01 * length); // points beside the box may be one with points in it

    // Clears only the flags that the last cut set, so it has to come before `taken_` is emptied.
    for (const size_t point : taken_)
        isTaken_[point] = false;
    taken_.clear();
    takeIn(around);
    // Points from all over the numbering join the first round, whatever their distance from the
    // cut. Numbers repeat when there are fewer than 16 points, and `take` skips those.
    for (size_t sample = 0; sample < sampleCount; ++sample)
        take(sample * points_.size() / sampleCount);
    while (taken_.size() < pointsLeft_) {
        TinBuilder triangles = trianglesOfTaken();
        const TriangleMesh mesh = triangles.mesh();
        if (mesh.triangles.empty()) break;
        const std::vector<Open> open = openAlong(cut, mesh);
        if (takeMissing(open)) continue;
        if (boundaries_.areNone()) return SurfaceMesh(mesh).cutAlong(from, to);

        // Triangles that the cut shows may reach beyond the box, so the area grows around them
        // before the edges are gathered.
        PlanBox area = cut.box;
        for (const Open& each : open)
            if (each.triangle) area.add(PlanBox::around(*each.triangle));
        const std::vector<BoundaryEffects::Edge> edges = boundaries_.edgesTouching(area);
        if (edges.size() > pointsLeft_) break;
        pointsLeft_ -= edges.size();
        // The edges go in first, so that triangles end at the boundaries before visibility is
        // asked by place. Beyond the area edges are lacking, so what lies there is left out before
        // that.
        triangles.cut(edges);
        triangles.leaveOutBeyond(area);
        triangles.deleteHidden([&](const CxGePoint2d& place) { return boundaries_.isVisible(place); });
        return SurfaceMesh(triangles.mesh()).cutAlong(from, to);
    }
    // Giving up uses up the rest, so that later cuts do not try again.
    pointsLeft_ = 0;
    return {};
}
