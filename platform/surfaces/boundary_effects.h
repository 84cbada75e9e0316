// What the boundaries of a surface leave of it.
#pragma once

#include "platform/geometry/plan_box.h"
#include "platform/surfaces/tin.h"

#include <array>
#include <vector>

/// Says what the boundaries of a surface leave of it. Of thousands it looks only at the few that matter at a place.
class BoundaryEffects {
public:
    using Edge = std::array<CxGePoint2d, 2>;

    explicit BoundaryEffects(const RvcSurface::Boundaries& boundaries);

    bool areNone() const { return polygons_.empty(); }
    /// The edges of all boundaries, neighbours after each other.
    std::vector<Edge> edges() const {
        return edgesTouching({{-PlanBox::nowhere, -PlanBox::nowhere}, {PlanBox::nowhere, PlanBox::nowhere}});
    }
    /// Only those edges that may touch a box.
    std::vector<Edge> edgesTouching(const PlanBox& box) const;
    bool isVisible(const CxGePoint2d& place) const;
    /// Whether nothing is visible on the whole way between two places.
    bool isHidden(const CxGePoint2d& from, const CxGePoint2d& to) const;

private:
    bool hasRegions_;
    std::vector<CxGePoint2dArray> polygons_;
    std::vector<RvcSurface::RvcSurfaceBoundaryType> types_;
    std::vector<size_t> places_; // of the polygons among the boundaries
    PlanBoxTree boxes_;          // where each boundary shows or hides something
};
