// Finds the few among many targets that a line across a road may meet.
#pragma once

#include "platform/alignments/alignment_path.h"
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

    /// Calls `visit` with the place in the list of each target that a section may meet between two that stand straight
    /// across a road: some of them repeatedly. It passes over what lies before both or behind both.
    template <class Visit>
    void searchBetween(const AlignmentFrame& first, const AlignmentFrame& last, Visit&& visit) const {
        std::ranges::for_each(others_, visit);
        const auto bound = [&](const PlanBox& box) {
            const Reach fromFirst = reachFrom(first, box), fromLast = reachFrom(last, box);
            const bool isBehind = fromFirst.high < 0 && fromLast.high < 0;
            const bool isAhead = fromFirst.low > 0 && fromLast.low > 0;
            return isBehind || isAhead ? PlanBox::nowhere : 0.0;
        };
        boxes_.search(0, bound, [&](size_t piece) {
            visit(targets_[piece]);
            return 0;
        });
    }

private:
    /// How far the corners of a box lie ahead of a section.
    struct Reach {
        double low, high;
    };
    static Reach reachFrom(const AlignmentFrame& section, const PlanBox& box) {
        const PlanVector along{section.direction.x, section.direction.y}, size = box.high - box.low;
        const double middle = along.dot(box.low + size * 0.5 - section.point.inPlan());
        const double half = (std::abs(along.x) * size.x + std::abs(along.y) * size.y) / 2;
        return {middle - half, middle + half};
    }

    PlanBoxTree boxes_;
    std::vector<size_t> targets_; // the place in the list to which each box belongs
    std::vector<size_t> others_;
};
