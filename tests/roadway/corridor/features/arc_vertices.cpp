#include "roadway/corridor/features/arc_vertices.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr double tolerance = 0.01;

/// A line east for 30, then a quarter circle to the left with radius 50, then north for 30; it climbs by 1 in 10.
std::vector<CxGePoint3d> bend(double step) {
    constexpr double radius = 50, length = radius * std::numbers::pi / 2;
    std::vector<CxGePoint3d> points;
    for (double way = 0; way < 60 + length + 1e-9; way += way < 30 || way >= 30 + length - 1e-9 ? 10 : length / step) {
        const double turn = std::clamp(way - 30, 0.0, length) / radius;
        points.push_back({std::min(way, 30.0) + radius * std::sin(turn),
                          radius * (1 - std::cos(turn)) + std::max(way - 30 - length, 0.0), way / 10});
    }
    return points;
}

} // namespace

TEST(ArcVertices, ABendBecomesOneArc) {
    const auto vertices = joinIntoArcs(bend(10), tolerance);
    ASSERT_EQ(vertices.size(), 8u) << "four along each tangent";
    EXPECT_NEAR(vertices[3].bulge, std::tan(std::numbers::pi / 8), 1e-9);
    EXPECT_NEAR(vertices[4].point.x, 80, 1e-9);
    for (const size_t straight : {0, 1, 2, 4, 5, 6, 7})
        EXPECT_EQ(vertices[straight].bulge, 0) << straight;
}

// Where two regions meet a line has the same point twice.
TEST(ArcVertices, RepeatedPointsMakeNoDifference) {
    auto points = bend(10);
    const auto once = joinIntoArcs(points, tolerance);
    for (const size_t place : {8, 5, 2, 0})
        points.insert(points.begin() + place, points[place]);
    points.push_back(points.back());
    EXPECT_EQ(joinIntoArcs(points, tolerance), once);
}

TEST(ArcVertices, WhatIsNoEvenArcKeepsItsPoints) {
    const auto dented = [](auto change) {
        auto points = bend(10);
        change(points[8]);
        return joinIntoArcs(points, tolerance).size();
    };
    EXPECT_EQ(dented([](auto&) {}), 8u);
    EXPECT_GT(dented([](auto& point) { point.z += 0.1; }), 8u);
    EXPECT_GT(dented([](auto& point) { point.x += 0.1; }), 8u);
    EXPECT_EQ(joinIntoArcs(bend(2), tolerance).size(), 9u) << "three points are no bend";
    EXPECT_TRUE(joinIntoArcs({}, tolerance).empty());
}

TEST(ArcVertices, InPlanElevationsMakeNoDifference) {
    auto points = bend(10);
    points[8].z += 5;
    const auto line = planPolyline(points, true);
    ASSERT_EQ(line->vertices.size(), 4u) << "tangent, arc, tangent";
    EXPECT_NEAR(line->vertices[1].bulge, std::tan(std::numbers::pi / 8), 1e-9);
    EXPECT_EQ(line->vertices[2].bulge, 0);
    EXPECT_EQ(planPolyline(points, false)->vertices.size(), 13u) << "every corner of the bend";
    EXPECT_FALSE(planPolyline(std::span(points).first(1), true));
}

TEST(ArcVertices, AStraightStretchIsOneSegmentAlsoInANationalGrid) {
    std::vector<CxGePoint3d> points;
    for (double way = 0; way < 2000; way += 10.7)
        points.push_back({3512345.678 + way * 0.8, 5412345.678 + way * 0.6, 400});
    EXPECT_EQ(planPolyline(points, true)->vertices.size(), 2u);
}
