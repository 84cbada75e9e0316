// A fine grid over points in plan, on which geometry can be exact.
#pragma once

#include "platform/geometry/plan_box.h"

#include <cstdint>
#include <span>

/// A point of the grid. Coordinates stay within 2^40 on both sides of 0.
struct GridPoint {
    static constexpr int64_t limit = int64_t{1} << 40;
    int64_t x = 0, y = 0;
    bool operator==(const GridPoint&) const = default;
};

/// Steps of 1e-7 around the first point, doubled until all points fit. Far coarser ones would bend cross-sections so
/// much that triangles pass over their steps. Points that measure nothing on the ground do not count.
class PlanGrid {
public:
    explicit PlanGrid(std::span<const CxGePoint3d> points);

    GridPoint at(const CxGePoint2d& place) const;
    CxGePoint2d placeOf(GridPoint point) const { return {origin_.x + point.x * step_, origin_.y + point.y * step_}; }
    double step() const { return step_; }
    /// The box of the points with a margin of a few steps: what lies on its edge lies outside every triangle.
    const PlanBox& reach() const { return reach_; }

private:
    CxGePoint2d origin_;
    double step_ = 1e-7;
    PlanBox reach_;
};
