// Strips of ground between two edges that run side by side, as roads have them.
#pragma once

#include "platform/geometry/plan_box.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

/// An edge that grows point by point.
///
/// In a tight bend the inner edge of a road folds back over itself: there the loop is cut off. An edge that passes over
/// itself without ever turning back, like that of a ramp, stays whole.
class StripEdge {
public:
    /// Adds a point, unless it repeats the last one. Where a loop is cut off the elevation lies halfway between the
    /// point and the line. Logarithmic.
    void add(const CxGePoint3d& point);
    const CxGePoint3dArray& points() const { return points_; }

private:
    void addBoxes(size_t segment);
    void cutBehind(size_t segment);
    struct Fold {
        size_t segment; // that is crossed
        CxGePoint2d at;
    };
    std::optional<Fold> findFold(const CxGePoint2d& to);

    CxGePoint3dArray points_;
    std::vector<size_t> turns_; // where it turns back
    // Boxes around each segment, around two, around four and so on. Most edges never turn back and need none.
    std::vector<std::vector<PlanBox>> levels_;
};

/// The surface between two edges, each triangle with the shorter of the two ways across. Corners count the points of
/// the left edge, then those of the right one.
std::vector<std::array<int32_t, 3>> stripTriangles(std::span<const CxGePoint3d> left,
                                                   std::span<const CxGePoint3d> right);
/// The area of the surface between two edges, or of what that covers in plan. What an edge covers twice, because it
/// runs back, counts once.
double stripArea(std::span<const CxGePoint3d> left, std::span<const CxGePoint3d> right, bool inPlan);
