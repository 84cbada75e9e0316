// Boxes in plan, and a tree of boxes that finds things among thousands without looking at each.
#pragma once
#include "platform/geometry/extents.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <span>
#include <vector>

/// 1 / speed along one axis. A line that does not move along it stays where it is for ages.
inline double inverseOf(double speed) { return 1 / (std::abs(speed) > 1e-300 ? speed : 1e-300); }

/// The direction of a line, ready to be tried against many boxes.
struct LineDirection {
    double inverseX, inverseY;
    LineDirection(const PlanVector& along) : inverseX(inverseOf(along.x)), inverseY(inverseOf(along.y)) {}
};

/// The stretch of an endless line from + t * along in a box; where there is none its end lies before its start.
struct LineStretch {
    double start = -std::numeric_limits<double>::infinity(), end = std::numeric_limits<double>::infinity();

    /// Cuts the stretch at two bounds across one axis, both seen from the start of the line.
    void cut(double low, double high, double inverseSpeed) {
        const double a = low * inverseSpeed, b = high * inverseSpeed;
        start = std::max(start, std::min(a, b));
        end = std::min(end, std::max(a, b));
    }
};

/// An upright rectangle. A new one is empty: nothing touches it, and it is infinitely far from everything.
struct PlanBox {
    static constexpr double nowhere = std::numeric_limits<double>::infinity();
    CxGePoint2d low{nowhere, nowhere}, high{-nowhere, -nowhere};

    /// The smallest box that holds all of the points.
    static PlanBox around(std::span<const CxGePoint2d> points) {
        PlanBox box;
        for (const CxGePoint2d& point : points)
            box.add(point);
        return box;
    }
    static PlanBox around(const CxDbExtents& box) { return {box.minPoint().inPlan(), box.maxPoint().inPlan()}; }
    void add(const CxGePoint2d& point) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }
    void add(const PlanBox& other) {
        add(other.low);
        add(other.high);
    }
    void expandBy(double margin) {
        low = {low.x - margin, low.y - margin};
        high = {high.x + margin, high.y + margin};
    }
    bool contains(const CxGePoint2d& point) const {
        return low.x <= point.x && point.x <= high.x && low.y <= point.y && point.y <= high.y;
    }
    bool touches(const PlanBox& other) const {
        return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y && other.low.y <= high.y;
    }
    /// How far a point lies from the box; 0 inside.
    double distanceTo(const CxGePoint2d& point) const {
        const double x = std::max({low.x - point.x, point.x - high.x, 0.0});
        const double y = std::max({low.y - point.y, point.y - high.y, 0.0});
        return std::sqrt(x * x + y * y);
    }
    LineStretch stretchOf(const CxGePoint2d& from, const LineDirection& along) const {
        LineStretch stretch;
        stretch.cut(low.x - from.x, high.x - from.x, along.inverseX);
        stretch.cut(low.y - from.y, high.y - from.y, along.inverseY);
        return stretch;
    }
};

/// Boxes that stay as they are, under a tree of boxes. Neighbours in the list should be neighbours in plan. A box is
/// anything to which another one can be added.
template <class Box> class BoxTree {
public:
    static constexpr double nowhere = std::numeric_limits<double>::infinity();

    BoxTree() = default;
    explicit BoxTree(std::span<const Box> boxes) : count_(boxes.size()) {
        if (boxes.empty()) return;
        nodes_.reserve(2 * count_ - 1);
        build(0, count_, boxes);
    }

    /// Calls `visit` with the number of each box that may matter, the more promising side of the tree first.
    ///
    /// `bound(box)` is the least cost that anything in a box can have (`nowhere`: nothing there). `visit(number)` gives
    /// the highest cost that is still of interest; boxes above it are passed over, and a negative one ends the search.
    /// Logarithmic when the bounds are good.
    template <class Bound, class Visit> void search(double limit, Bound&& bound, Visit&& visit) const {
        if (count_ > 0) descend({0, 0, count_}, bound(nodes_[0]), limit, bound, visit);
    }

private:
    struct Range {
        size_t node, first, end;
        size_t middle() const { return first + (end - first) / 2; }
        Range lower() const { return {node + 1, first, middle()}; }
        Range upper() const { return {node + 2 * (middle() - first), middle(), end}; }
    };

    template <class Bound, class Visit>
    void descend(const Range& range, double cost, double& limit, Bound& bound, Visit& visit) const {
        if (!(cost <= limit) || cost == nowhere) return;
        if (range.end - range.first == 1) {
            limit = visit(range.first);
            return;
        }
        const Range lower = range.lower(), upper = range.upper();
        const double lowerCost = bound(nodes_[lower.node]), upperCost = bound(nodes_[upper.node]);
        if (upperCost < lowerCost) {
            descend(upper, upperCost, limit, bound, visit);
            descend(lower, lowerCost, limit, bound, visit);
        } else {
            descend(lower, lowerCost, limit, bound, visit);
            descend(upper, upperCost, limit, bound, visit);
        }
    }
    void build(size_t first, size_t end, std::span<const Box> boxes) {
        const Range range{nodes_.size(), first, end};
        nodes_.push_back(boxes[first]);
        if (end - first == 1) return;
        build(first, range.middle(), boxes);
        build(range.middle(), end, boxes);
        nodes_[range.node] = nodes_[range.lower().node];
        nodes_[range.node].add(nodes_[range.upper().node]);
    }

    std::vector<Box> nodes_; // each is followed by all that lie in it, the lower half first
    size_t count_ = 0;
};

using PlanBoxTree = BoxTree<PlanBox>;
