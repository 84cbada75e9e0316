// Strips of ground between two edges that run side by side, as roads have them.
#pragma once

#include "platform/geometry/plan_box.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

/// The direction in which a road runs at one place after the other.
struct RoadHeading {
    double angle = 0; // counts whole turns
    PlanVector way{1, 0};

    RoadHeading() = default;
    RoadHeading(double angle) : angle(angle), way{std::cos(angle), std::sin(angle)} {}
    void turnTo(const PlanVector& next) {
        if (next == way) return;
        angle += way.turnTo(next);
        way = next;
    }
};

/// An edge that grows point by point.
///
/// In a tight bend the inner edge of a road folds back over itself: there the loop is cut off, for the surface covers
/// it twice. Where the road has turned by half a circle in between, as on a ramp, it passes over itself and stays
/// whole.
class StripEdge {
public:
    explicit StripEdge(bool isLeft) : isLeft_(isLeft) {}

    /// Adds a point, unless it repeats the last one, and the direction in which the road leads on from there. Where a
    /// loop is cut off the elevation lies halfway between both lines. Gives how many of the points before are left.
    /// Logarithmic.
    size_t add(const CxGePoint3d& point, const RoadHeading& heading);
    /// Cuts off the loop that begins behind a point, if there is one, because the other edge has lost its own there.
    /// Compares all segments behind the point with each other.
    void cutOffWithOther(size_t point);
    const CxGePoint3dArray& points() const { return points_; }

private:
    void addBoxes(size_t segment);
    void cutBehind(size_t segment);
    struct Fold {
        size_t segment; // that is crossed
        CxGePoint2d at;
    };
    std::optional<Fold> findFold(const CxGePoint2d& to);
    bool isCoveredTwice(const Fold& loop) const;

    bool isLeft_;
    CxGePoint3dArray points_;
    std::vector<double> headings_; // angles of the road at each point
    PlanVector ahead_;             // the way in which the road leads on from the last one
    std::vector<size_t> turns_;    // where it begins or ends to run back against the road
    bool runsBack_ = false;
    // Boxes around each segment, around two, around four and so on. Most edges never turn back and need none.
    std::vector<std::vector<PlanBox>> levels_;
};

/// The surface between two edges, which grows from one cross-section of a road to the next.
class Strip {
public:
    /// Adds the ends of a cross-section, and the direction in which the road runs there.
    void add(const CxGePoint3d& left, const CxGePoint3d& right, const PlanVector& way);

    const CxGePoint3dArray& left() const { return left_.points(); }
    const CxGePoint3dArray& right() const { return right_.points(); }
    /// The closed line around the surface.
    CxGePoint3dArray outline() const;
    /// Triangles between the cross-sections, each with the shorter of the two ways across. Corners count the points of
    /// the left edge, then those of the right one.
    std::vector<std::array<int32_t, 3>> triangles() const;
    /// The area of the surface, or of what it covers in plan. What an edge covers twice, because it runs back, counts
    /// once.
    double area(bool inPlan) const;

private:
    /// A cross-section that is still whole, by its places in both edges.
    struct Across {
        size_t left, right;
    };

    StripEdge left_{true}, right_{false};
    std::vector<Across> across_;
    RoadHeading heading_;
};
