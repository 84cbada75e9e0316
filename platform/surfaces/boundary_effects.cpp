/*
 * Sorts the boundaries of a surface into a tree of boxes once, and then answers from that tree
 * what they show or hide. Polygons, types and places are parallel vectors in the order of the
 * tree, so a number that the tree gives serves all three. Boundaries take effect in another order,
 * that of the list given, which `isVisible` restores from the places. `isHidden` splits a way at
 * the edges that it crosses and asks `isVisible` about the middle of each stretch.
 */
#include "platform/surfaces/boundary_effects.h"

#include "platform/geometry/order_in_plan.h"
#include "platform/geometry/path_boxes.h"
#include "platform/geometry/polygon.h"
#include "platform/geometry/polyline.h"

#include <algorithm>
#include <utility>

BoundaryEffects::BoundaryEffects(const RvcSurface::Boundaries& boundaries)
    : hasRegions_(std::ranges::any_of(boundaries, &RvcSurface::Boundary::isRegion)) {
    std::vector<CxGePoint2dArray> inPlan;
    std::vector<std::pair<uint64_t, size_t>> inOrder;
    for (const RvcSurface::Boundary& each : boundaries) {
        inPlan.push_back(RvcGeUtils::inPlan(*each.polygon));
        inOrder.emplace_back(orderInPlan(PlanBox::around(inPlan.back())), inOrder.size());
    }
    std::ranges::sort(inOrder);
    constexpr double far = PlanBox::nowhere;
    std::vector<PlanBox> boxes;
    for (const auto& [order, place] : inOrder) {
        polygons_.push_back(std::move(inPlan[place]));
        types_.push_back(boundaries[place].type);
        places_.push_back(place);
        // An outer boundary matters where a place is not in it, so its box is the whole plane and
        // the tree finds it everywhere. With the box of its polygon, places far outside would stay
        // visible.
        const bool hidesOutside = types_.back() == RvcSurface::outer;
        boxes.push_back(hidesOutside ? PlanBox{{-far, -far}, {far, far}} : PlanBox::around(polygons_.back()));
    }
    boxes_ = PlanBoxTree(boxes);
}

std::vector<BoundaryEffects::Edge> BoundaryEffects::edgesTouching(const PlanBox& box) const {
    std::vector<Edge> edges;
    for (const size_t number : boxesTouching(boxes_, box)) {
        const CxGePoint2dArray& polygon = polygons_[number];
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Edge edge{polygon[i], polygon[i + 1 < polygon.size() ? i + 1 : 0]};
            if (box.touches(PlanBox::around(edge))) edges.push_back(edge);
        }
    }
    return edges;
}

bool BoundaryEffects::isVisible(const CxGePoint2d& place) const {
    PlanBox near{place, place};
    near.expandBy(2 * RvcGeUtils::pointToleranceAt(place)); // what lies on the edge of a polygon lies in it
    std::vector<size_t> numbers = boxesTouching(boxes_, near);
    std::ranges::sort(numbers, {}, [&](size_t number) { return places_[number]; }); // later ones overrule
    // Each boundary works on the result so far: a place inside a `show` and a later hiding one is
    // hidden, in the reverse order it is visible.
    bool isVisible = !hasRegions_;
    for (const size_t number : numbers) {
        const bool isInside = RvcGeUtils::isInPolygon(place, polygons_[number]);
        if (types_[number] == RvcSurface::outer)
            isVisible = isVisible && isInside;
        else if (isInside)
            isVisible = types_[number] == RvcSurface::show;
    }
    return isVisible;
}

bool BoundaryEffects::isHidden(const CxGePoint2d& from, const CxGePoint2d& to) const {
    std::vector<double> shares{0, 1}; // of the way, where it enters or leaves a boundary
    const PlanVector way = to - from;
    for (const auto& [a, b] : edgesTouching(PlanBox::around(std::array{from, to}))) {
        const double before = way.cross(a - from), behind = way.cross(b - from);
        // For edges that pass this test `before` and `behind` differ, so the divisor below is not
        // 0: 3 and -1 put the crossing at 3/4 of the edge. A way of no length skips all edges and
        // counts as hidden.
        if ((before > 0) == (behind > 0)) continue;
        const CxGePoint2d place = a + (b - a) * (before / (before - behind));
        shares.push_back(std::clamp(way.dot(place - from) / way.dot(way), 0.0, 1.0));
    }
    std::ranges::sort(shares);
    constexpr double least = 1e-6; // a shorter stretch shows nothing
    for (size_t i = 1; i < shares.size(); ++i)
        if ((shares[i] - shares[i - 1]) * way.length() > least &&
            isVisible(from + way * ((shares[i - 1] + shares[i]) / 2)))
            return false;
    return true;
}
