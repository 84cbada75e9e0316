// Finds the few among many targets that a line across a road may meet.
#pragma once

#include "platform/framework/object_reference.h"
#include "platform/geometry/plan_box.h"

#include <vector>

/// A tree of boxes around the pieces of all lines in a list. Other targets, such as pipe networks, may lie anywhere.
class TargetBoxes {
public:
    explicit TargetBoxes(const std::vector<TesObjectReference>& targets);

    /// A ray in plan, whose direction is a unit vector.
    struct Ray {
        CxGePoint2d from;
        PlanVector along;
        bool bothWays = false;
    };
    /// Calls `visit` with the place in the list of each target that the ray may meet: some of them repeatedly, the
    /// nearest ones first, or the farthest. `visit` gives the distance of the best one so far; what lies beyond it is
    /// passed over.
    template <class Visit> void search(const Ray& ray, bool farthestFirst, Visit&& visit) const {
        double limit = PlanBox::nowhere;
        const auto look = [&](size_t target) {
            const double best = visit(target);
            return limit = farthestFirst ? -best : best;
        };
        for (const size_t target : others_)
            look(target);
        const LineDirection direction(ray.along);
        const auto bound = [&](const PlanBox& box) {
            const auto [start, end] = box.stretchOf(ray.from, direction);
            if (end < start || (!ray.bothWays && end < 0)) return PlanBox::nowhere;
            if (farthestFirst) return -(ray.bothWays ? std::max(end, -start) : end);
            return std::max({start, -end, 0.0});
        };
        boxes_.search(limit, bound, [&](size_t piece) { return look(targets_[piece]); });
    }

private:
    PlanBoxTree boxes_;
    std::vector<size_t> targets_; // the place in the list to which each box belongs
    std::vector<size_t> others_;
};
