// Boxes in plan, and a tree of them that finds things among thousands without looking at each.
#pragma once

#include "platform/host/ge/point.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <span>
#include <vector>

/// An upright rectangle. A new one is empty: nothing touches it, and it is infinitely far from everything.
struct PlanBox {
    static constexpr double nowhere = std::numeric_limits<double>::infinity();
    CxGePoint2d low{nowhere, nowhere}, high{-nowhere, -nowhere};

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
    bool touches(const PlanBox& other) const {
        return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y && other.low.y <= high.y;
    }
    /// 0 inside.
    double distanceTo(const CxGePoint2d& point) const {
        const double x = std::max({low.x - point.x, point.x - high.x, 0.0});
        const double y = std::max({low.y - point.y, point.y - high.y, 0.0});
        return std::sqrt(x * x + y * y);
    }
    /// The stretch of the endless line from + t * along inside the box; its end lies before its start when there is
    /// none.
    struct Stretch {
        double start, end;
    };
    Stretch stretchOf(const CxGePoint2d& from, const PlanVector& along) const {
        Stretch stretch{-nowhere, nowhere};
        const auto cut = [&stretch](double lowSide, double highSide, double speed) {
            if (speed == 0) {
                if (lowSide > 0 || highSide < 0) stretch.end = -nowhere;
                return;
            }
            const double a = lowSide / speed, b = highSide / speed;
            stretch = {std::max(stretch.start, std::min(a, b)), std::min(stretch.end, std::max(a, b))};
        };
        cut(low.x - from.x, high.x - from.x, along.x);
        cut(low.y - from.y, high.y - from.y, along.y);
        return stretch;
    }
};

/// Boxes that stay as they are, under a tree of boxes. Neighbours in the list should be neighbours in plan.
class PlanBoxTree {
public:
    PlanBoxTree() = default;
    explicit PlanBoxTree(std::span<const PlanBox> boxes);

    /// Calls `visit` with the number of each box that may matter, the more promising side of the tree first.
    ///
    /// `bound(box)` is the least cost that anything in a box can have (infinite: nothing there). `visit(number)` gives
    /// the highest cost that is still of interest; boxes above it are passed over. Logarithmic when the bounds are
    /// good.
    template <class Bound, class Visit> void search(double limit, Bound&& bound, Visit&& visit) const {
        if (count_ > 0) descend(1, 0, count_, bound(nodes_[1]), limit, bound, visit);
    }

private:
    template <class Bound, class Visit>
    void descend(size_t node, size_t first, size_t end, double cost, double& limit, Bound& bound, Visit& visit) const {
        if (!(cost <= limit) || cost == PlanBox::nowhere) return;
        if (end - first == 1) {
            limit = visit(first);
            return;
        }
        const size_t middle = first + (end - first) / 2;
        const double costs[]{bound(nodes_[2 * node]), bound(nodes_[2 * node + 1])};
        const auto side = [&](bool second) {
            if (second)
                descend(2 * node + 1, middle, end, costs[1], limit, bound, visit);
            else
                descend(2 * node, first, middle, costs[0], limit, bound, visit);
        };
        const bool secondFirst = costs[1] < costs[0];
        side(secondFirst);
        side(!secondFirst);
    }
    void build(size_t node, size_t first, size_t end, std::span<const PlanBox> boxes);

    std::vector<PlanBox> nodes_; // 1 holds all, 2n and 2n + 1 the halves of n
    size_t count_ = 0;
};
