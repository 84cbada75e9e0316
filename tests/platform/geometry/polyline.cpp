#include "platform/geometry/polyline.h"

#include "platform/geometry/line_combine.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace RvcGeUtils;

TEST(Polyline, PicksWorkInPlan) {
    // The second stretch is upright: only the elevation tells it from its neighbours.
    const CxGePoint3dArray kerb{{0, 0, 100}, {10, 0, 100}, {10, 0, 101}, {20, 0, 100}};
    EXPECT_EQ(getClosestSegment(kerb, {14, 3, 0}), 2u);
    EXPECT_EQ(getClosestSegment(kerb, {10, 1, 100.5}), 1u);
    EXPECT_FALSE(getClosestSegment(std::span(kerb).first(1), {}));

    EXPECT_TRUE(getPerpendicular(kerb, {14, 3, 0}, {15, -7, 0})->isEqualTo({15, 0, 100.5}));
    EXPECT_TRUE(getPerpendicular(kerb, {14, 3, 0}, {20, -7, 0}));
    EXPECT_FALSE(getPerpendicular(kerb, {14, 3, 0}, {21, -7, 0}));
}

TEST(Polyline, PositionIsAVertexASegmentOrNothing) {
    const CxGePoint3dArray line{{0, 0, 0}, {10, 0, 10}, {20, 0, 10}};
    EXPECT_EQ(getPositionOfPointOnPolyline(line, {10, 0.05, 10}, 0.1), (CxGePoint3dArray{line[1]}));
    EXPECT_EQ(getPositionOfPointOnPolyline(line, {5, 0, 5}, 0.1), (CxGePoint3dArray{line[0], line[1]}));
    EXPECT_TRUE(getPositionOfPointOnPolyline(line, {5, 0, 0}, 0.1).empty());
}

TEST(Polyline, ArcThroughThreePoints) {
    const auto left = curveThreePts({1, 0}, {0, 1}, {-1, 0}, 1e-10);
    ASSERT_TRUE(left);
    EXPECT_TRUE(left->centre.isEqualTo({0, 0}, 1e-12));
    EXPECT_NEAR(left->bulge, 1, 1e-12);
    // Three quarters of the circle, clockwise.
    const auto right = curveThreePts({0, 5}, {5, 0}, {-5, 0}, 1e-10);
    ASSERT_TRUE(right);
    EXPECT_NEAR(right->radius, 5, 1e-12);
    EXPECT_NEAR(right->bulge, -std::tan(3 * std::numbers::pi / 8), 1e-12);
    EXPECT_TRUE(right->isOn({0, -5}));
    EXPECT_FALSE(curveThreePts({0, 0}, {5, 0.001}, {10, 0}, 0.01));
    EXPECT_FALSE(curveThreePts({0, 0}, {0, 0}, {10, 0}, 0));
}

TEST(Polyline, TurnAngleCountsToTheLeft) {
    EXPECT_NEAR(turnAngle({0, 0}, {1, 0}, {1, 1}), std::numbers::pi / 2, 1e-15);
    EXPECT_NEAR(turnAngle({0, 0}, {1, 0}, {1, -1}), 3 * std::numbers::pi / 2, 1e-15);
    EXPECT_EQ(turnAngle({0, 0}, {1, 0}, {2, 0}), 0);
}

TEST(LineCombine, JoinsSegmentsWhicheverWayTheyRun) {
    RvcLineCombine lines;
    const CxGePoint3d a{0, 0, 0}, b{1, 0, 0}, c{2, 0, 1}, d{3, 0, 1}, lone{9, 9, 9}, end{9, 8, 9};
    lines.go(b, c);
    lines.go(lone, end);
    lines.go(d, c);
    lines.go(a, a);
    lines.go(b, {1e-12, 0, 0});
    const auto joined = lines.flush();
    ASSERT_EQ(joined.size(), 2u);
    ASSERT_EQ(joined[0].size(), 4u);
    EXPECT_TRUE(joined[0].front().isEqualTo(a) && joined[0].back().isEqualTo(d));
    EXPECT_EQ(joined[1], (CxGePoint3dArray{lone, end}));
    EXPECT_TRUE(lines.flush().empty());

    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}})
        lines.go(from, to);
    EXPECT_EQ(lines.flush(), (std::vector<CxGePoint3dArray>{{a, b, c, a}}));
}
