#include "platform/geometry/strip.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

CxGePoint3d onCircle(double radius, double angle, double z = 0) {
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

TEST(StripEdge, CutsOffTheLoopInsideATightBend) {
    // The road runs east and turns south about the origin; its inner edge lies 2 behind that.
    constexpr double south = -std::numbers::pi / 2;
    StripEdge edge(false);
    for (const auto& [point, heading] : {std::pair(CxGePoint3d{-9, -2, 1}, 0.0),
                                         {{-5, -2, 1}, 0},
                                         {{0, -2, 1}, 0},
                                         {{-1.4, -1.4, 1}, south / 2},
                                         {{-2, 0, 1}, south}})
        edge.add(point, heading);
    EXPECT_EQ(edge.points().size(), 5u);
    edge.add({-2, -8, 3}, south);
    EXPECT_EQ(edge.points(), (CxGePoint3dArray{{-9, -2, 1}, {-5, -2, 1}, {-2, -2, 1.25}, {-2, -8, 3}}));
    edge.add({-2, -8, 3}, south);
    EXPECT_EQ(edge.points().size(), 4u);
}

TEST(StripEdge, KeepsARampThatPassesOverItself) {
    StripEdge edge(false);
    for (int i = 0; i <= 100; ++i)
        edge.add(onCircle(50 - 0.1 * i, 0.1 * i, 0.05 * i) + CxGeVector3d{0.9 * i, 0, 0},
                 0.1 * i + std::numbers::pi / 2);
    EXPECT_EQ(edge.points().size(), 101u);

    // Around a sharp corner an edge turns back, but not against the road. This one crosses itself on the way to the
    // last one.
    StripEdge sharp(false);
    for (const auto& [point, heading] :
         {std::pair(CxGePoint3d{0, 0, 0}, 0.0), {{50, 0, 0}, 2.2}, {{20, 40, 3}, 4.7}, {{20, -20, 6}, 2.5}})
        sharp.add(point, heading);
    EXPECT_EQ(sharp.points().size(), 4u);

    // Behind a hairpin the road bends back over where it came from, and has turned by less than half a circle since.
    StripEdge hairpin(false);
    for (const auto& [point, heading] : {std::pair(CxGePoint3d{0, 0, 0}, -0.2),
                                         {{60, 10, 0}, 0.4},
                                         {{59.9, 10, 0}, -1.5},
                                         {{60, 12, 0}, -2.9},
                                         {{0, -5, 0}, -2.9}})
        hairpin.add(point, heading);
    EXPECT_EQ(hairpin.points().size(), 5u);
}

TEST(StripEdge, HasNoLoopWhereSectionsOfACornerMeet) {
    // They lie at different elevations, and rounding lets the edge run back there.
    StripEdge edge(false);
    for (const auto& [point, heading] : {std::pair(CxGePoint3d{0, 10, 0}, 0.0),
                                         {{7, 9, 0.1}, 0.2},
                                         {{7 - 1e-12, 9 - 1e-12, 0.2}, 1.5},
                                         {{7 - 2e-12, 9 - 2e-12, 0.3}, 1.5},
                                         {{8, 20, 0.4}, 1.5}})
        edge.add(point, heading);
    EXPECT_EQ(edge.points().size(), 5u);

    // Behind a hairpin the legs come together, and cross each other.
    StripEdge hairpin(true);
    for (const auto& [point, heading] : {std::pair(CxGePoint3d{0, 8, 0}, 0.0),
                                         {{40, 10, 0}, 0},
                                         {{50, 7, 0.1}, 0},
                                         {{50 - 1e-9, 7, 0.2}, 3.1},
                                         {{40, 4, 0.3}, 3.1},
                                         {{0, 9, 0.4}, 3.1}})
        hairpin.add(point, heading);
    EXPECT_EQ(hairpin.points().size(), 6u);
}

TEST(StripEdge, FindsEveryFoldOfALongOne) {
    // Bends that fold back by 3 after every 10
    StripEdge edge(false);
    for (int i = 0; i < 500; ++i)
        for (const CxGePoint3d& point :
             {CxGePoint3d{0, 0, 0}, {9, 0, 0}, {9.5, 1, 0}, {6, 1, 0}, {6.5, -1, 0}, {7, -1, 0}})
            edge.add(point + CxGeVector3d{10.0 * i, 0, 0}, 0);
    EXPECT_EQ(edge.points().size(), 4u * 500);
}

constexpr PlanVector east{1, 0};

TEST(Strip, HasTheAreaOfTheSurfaceOnAStraightAndInABend) {
    Strip straight;
    for (const auto& [left, right] : {std::pair(0, 0), {0, 4}, {10, 10}})
        straight.add({double(left), 3, 4}, {double(right), 0, 0}, east);
    EXPECT_NEAR(straight.area(false), 50, 1e-12);
    EXPECT_NEAR(straight.area(true), 30, 1e-12);
    // The left edge runs back at a corner, along the cross-section that stands there.
    Strip corner;
    corner.add({0, 6, 0}, {0, 0, 0}, east);
    corner.add({-1, 7.2, 0}, {5, 0, 0}, east);
    for (const bool inPlan : {true, false})
        EXPECT_NEAR(corner.area(inPlan), 15, 1e-12);
    // A wall 2 high around half a circle: the straight way from end to end does not count.
    Strip wall;
    for (int i = 0; i <= 1000; ++i) {
        const double angle = std::numbers::pi * i / 1000;
        wall.add(onCircle(10, angle), onCircle(10, angle, 2), {-std::sin(angle), std::cos(angle)});
    }
    EXPECT_NEAR(wall.area(false), 20 * std::numbers::pi, 1e-4);
    EXPECT_NEAR(wall.area(true), 0, 1e-9);
}

TEST(Strip, LosesTheLoopsOfBothEdgesOrNone) {
    // A path runs 6 to 8 beside a road, on the inner side of its corner. The edge nearer to the road crosses itself
    // first.
    Strip path;
    constexpr PlanVector north{0, 1};
    for (const double x : {-20, -10, 0})
        path.add({x, 8, 0}, {x, 6, 0}, east);
    for (const double y : {0, 7, 20})
        path.add({-8, y, 0}, {-6, y, 0}, north);
    EXPECT_NEAR(path.area(true), 2 * 13 * 2, 1e-9);

    // The slopes of two legs that run back side by side: only where they begin they come to lie over each other.
    Strip slopes;
    for (const double x : {0, 20, 40})
        slopes.add({x, 10, 0}, {x, 8, 0}, east);
    const PlanVector back{std::cos(3.1), std::sin(3.1)};
    for (const double x : {50.0, 49.9})
        slopes.add({x, 7, 0}, {x, 7, 0}, x == 50 ? east : back);
    slopes.add({40, 3, 0}, {40, 6, 0}, back);
    slopes.add({0, 5, 0}, {0, 8.2, 0}, back);
    EXPECT_NEAR(slopes.area(true), 2 * 45 + 3 * 4.95 + 3.1 * 40, 0.1);
}

TEST(Strip, IsFoldedAlongItsCrossSections) {
    // A bank that rises by 1 : 1 around the outside of a sharp corner
    Strip bank;
    bank.add({10, 0, 0}, {10, -10, 10}, east);
    bank.add({20, 0, 0}, {40, -10, 10}, east);
    bank.add({17, 4, 0}, {25, 10, 10}, {-0.6, 0.8});
    EXPECT_NEAR(bank.area(false), std::numbers::sqrt2 * bank.area(true), 1e-9);
}

} // namespace
