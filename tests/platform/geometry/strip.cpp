#include "platform/geometry/strip.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

StripEdge edgeThrough(const CxGePoint3dArray& points) {
    StripEdge edge;
    for (const CxGePoint3d& point : points)
        edge.add(point);
    return edge;
}

CxGePoint3d onCircle(double radius, double angle, double z = 0) {
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

TEST(StripEdge, CutsOffTheLoopInsideATightBend) {
    // The road runs east and turns south about the origin; its inner edge lies 2 behind that.
    StripEdge edge = edgeThrough({{-9, -2, 1}, {-5, -2, 1}, {0, -2, 1}, {-1.4, -1.4, 1}, {-2, 0, 1}});
    EXPECT_EQ(edge.points().size(), 5u);
    edge.add({-2, -9, 3});
    EXPECT_EQ(edge.points(), (CxGePoint3dArray{{-9, -2, 1}, {-5, -2, 1}, {-2, -2, 2}, {-2, -9, 3}}));
    edge.add({-2, -9, 3});
    EXPECT_EQ(edge.points().size(), 4u);
}

TEST(StripEdge, KeepsARampThatPassesOverItself) {
    StripEdge edge;
    for (int i = 0; i <= 100; ++i)
        edge.add(onCircle(50 - 0.1 * i, 0.1 * i, 0.05 * i) + CxGeVector3d{0.9 * i, 0, 0});
    EXPECT_EQ(edge.points().size(), 101u);
}

TEST(StripEdge, FindsEveryFoldOfALongOne) {
    // Bends that fold back by 3 after every 10
    StripEdge edge;
    for (int i = 0; i < 500; ++i)
        for (const CxGePoint3d& point :
             {CxGePoint3d{0, 0, 0}, {9, 0, 0}, {9.5, 1, 0}, {6, 1, 0}, {6.5, -1, 0}, {7, -1, 0}})
            edge.add(point + CxGeVector3d{10.0 * i, 0, 0});
    EXPECT_EQ(edge.points().size(), 4u * 500);
}

TEST(StripArea, FollowsTheSurfaceOnAStraightAndInABend) {
    EXPECT_NEAR(
        stripArea(CxGePoint3dArray{{0, 3, 4}, {10, 3, 4}}, CxGePoint3dArray{{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}, false),
        50, 1e-12);
    EXPECT_NEAR(stripArea(CxGePoint3dArray{{0, 3, 4}, {10, 3, 4}}, CxGePoint3dArray{{0, 0, 0}, {10, 0, 0}}, true), 30,
                1e-12);
    // The left edge runs back at a corner, along the cross-section that stands there.
    for (const bool inPlan : {true, false})
        EXPECT_NEAR(
            stripArea(CxGePoint3dArray{{0, 6, 0}, {-1, 7.2, 0}}, CxGePoint3dArray{{0, 0, 0}, {5, 0, 0}}, inPlan), 15,
            1e-12);
    // A wall 2 high around half a circle: the straight way from end to end does not count.
    CxGePoint3dArray foot, top;
    for (int i = 0; i <= 1000; ++i) {
        foot.push_back(onCircle(10, std::numbers::pi * i / 1000));
        top.push_back(onCircle(10, std::numbers::pi * i / 1000, 2));
    }
    EXPECT_NEAR(stripArea(foot, top, false), 20 * std::numbers::pi, 1e-4);
    EXPECT_NEAR(stripArea(foot, top, true), 0, 1e-9);
}

} // namespace
