/*
 * Fits the origin and step of a grid to the given points, and rounds places to the nearest grid
 * point.
 */
#include "platform/geometry/plan_grid.h"

#include "platform/geometry/measure.h"

PlanGrid::PlanGrid(std::span<const CxGePoint3d> points) {
    constexpr int marginSteps = 1 << 14;
    PlanBox box;
    for (const auto& point : points)
        if (areMeasures({point.x, point.y, point.z})) {
            if (box.low.x > box.high.x) origin_ = point.inPlan();
            box.add(point.inPlan());
        }
    if (box.low.x > box.high.x) return;
    const double farthest =
        std::max({origin_.x - box.low.x, box.high.x - origin_.x, origin_.y - box.low.y, box.high.y - origin_.y});
    // Steps of 1e-7 reach about 109,951 units from the origin; a point 200,000 away doubles them
    // once. Two margins stay free, so the grown reach fits as well.
    while (farthest / step_ > static_cast<double>(GridPoint::limit - 2 * marginSteps))
        step_ *= 2;
    reach_ = box;
    reach_.expandBy(marginSteps * step_);
}

GridPoint PlanGrid::at(const CxGePoint2d& place) const {
    return {std::llround((place.x - origin_.x) / step_), std::llround((place.y - origin_.y) / step_)};
}
