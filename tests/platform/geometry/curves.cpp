#include "platform/geometry/curves.h"

#include <gtest/gtest.h>

#include <numbers>

constexpr double half = std::numbers::pi;

TEST(Curves, ArcsKnowTheirPlacesAndLengths) {
    const auto arc = CxGeCircArc3d::through({5, 0, 2}, {0, -5, 2}, {-5, 0, 2});
    ASSERT_TRUE(arc);
    EXPECT_TRUE(arc->centre.isEqualTo({0, 0, 2}));
    EXPECT_TRUE(arc->normal.isParallelTo({0, 0, 1}) && arc->normal.z < 0);
    EXPECT_NEAR(lengthOf(*arc), 5 * half, 1e-12);
    EXPECT_TRUE(pointAt(*arc, 0.5).isEqualTo({0, -5, 2}));
    EXPECT_TRUE(derivativeAt(*arc, 0).hasDirectionOf({0, -1, 0}));
    EXPECT_NEAR(shareOf(*arc, {0, -5, 2}, 1e-9).value(), 0.5, 1e-12);
    EXPECT_FALSE(arc->isOn({0, 5, 2}, 1e-9));
    EXPECT_FALSE(CxGeCircArc3d::through({0, 0, 0}, {1, 1, 1}, {3, 3, 3}));

    const auto right = CxGeCircArc3d::withBulge({0, 0, 1}, {10, 0, 1}, -0.5);
    EXPECT_TRUE(pointAt(right, 0.5).isEqualTo({5, 2.5, 1}));
    EXPECT_TRUE(pointAt(right, 1).isEqualTo({10, 0, 1}));
    EXPECT_TRUE(pointAt(reversed(right), 0.25).isEqualTo(pointAt(right, 0.75)));
    EXPECT_TRUE(CxGeCircArc3d::circle({}, 1, {1, 0, 0}).isClosed());
}

TEST(Curves, EllipseLengthAndNearestPoint) {
    const EllipseArc whole{{}, {5, 0, 0}, {0, 3, 0}, 0, 2 * half};
    EXPECT_NEAR(lengthOf(whole), 25.526998863398124, 1e-11);
    // From inside, near the long axis, two places are almost equally near, and one between them is not.
    const double share = nearestShare(whole, {3, 1e-3, 0});
    const CxGePoint3d near = pointAt(whole, share);
    EXPECT_GT(near.y, 1);
    EXPECT_NEAR((near - CxGePoint3d{3, 1e-3, 0}).dot(derivativeAt(whole, share)), 0, 1e-11);
    const EllipseArc thin{{}, {100, 0, 0}, {0, 1e-3, 0}, -0.5, 0.5};
    EXPECT_NEAR(nearest({thin}, {99.9, 0, 0})->distance, 0, 1e-3);
}

TEST(Curves, PlanTurnsTiltedArcsIntoEllipsesAndUprightOnesIntoLines) {
    CxGeCircArc3d tilted = CxGeCircArc3d::circle({1, 2, 3}, 2, {0, 1, 1});
    const auto seen = inPlan({tilted});
    ASSERT_EQ(seen.size(), 1u);
    const auto& ellipse = std::get<EllipseArc>(seen[0]);
    EXPECT_NEAR(ellipse.major.length(), 2, 1e-12);
    EXPECT_NEAR(ellipse.minor.length(), std::sqrt(2), 1e-12);
    for (const double share : {0.1, 0.4, 0.8}) {
        const CxGePoint3d above = pointAt(tilted, share);
        EXPECT_TRUE(pointAt(seen[0], share).isEqualTo({above.x, above.y, 0}));
    }
    const auto edgeOn =
        inPlan({*CxGeCircArc3d::through({3, 0, 4}, {5, 0, 0}, {3, 0, -4}), LineSegment{{3, 0, -4}, {3, 0, 9}}});
    ASSERT_EQ(edgeOn.size(), 2u);
    EXPECT_TRUE(pointAt(edgeOn[0], 1).isEqualTo({5, 0, 0}));
    EXPECT_TRUE(pointAt(edgeOn[1], 1).isEqualTo({3, 0, 0}));
}

TEST(Curves, ExtentsReachTheBulgeOfAnArc) {
    const auto box = extentsOf(CxGeCircArc3d::withBulge({0, 0, 1}, {10, 0, 1}, 1));
    EXPECT_TRUE(box.minPoint().isEqualTo({0, -5, 1}) && box.maxPoint().isEqualTo({10, 0, 1}));
}

TEST(Curves, NearestPlacesOfTwoPaths) {
    const CurvePath line{LineSegment{{0, 0, 0}, {10, 0, 0}}, LineSegment{{10, 0, 0}, {10, -10, 0}}};
    const struct {
        const char* name;
        CurvePath other;
        Nearest expected;
    } cases[] = {
        {"line beside an end", {LineSegment{{12, 2, 0}, {20, 2, 0}}}, {{10, 0, 0}, {12, 2, 0}, std::sqrt(8)}},
        {"line above", {LineSegment{{3, -5, 4}, {3, 5, 4}}}, {{3, 0, 0}, {3, 0, 4}, 4}},
        {"circle", {CxGeCircArc3d::circle({5, 4, 0}, 1)}, {{5, 0, 0}, {5, 3, 0}, 3}},
        {"arc that crosses", {CxGeCircArc3d::withBulge({4, -1, 0}, {4, 1, 0}, 1)}, {{5, 0, 0}, {5, 0, 0}, 0}},
        {"ellipse", {EllipseArc{{5, 6, 0}, {4, 0, 0}, {0, 2, 0}, 0, 2 * half}}, {{5, 0, 0}, {5, 4, 0}, 4}},
    };
    for (const auto& [name, other, expected] : cases) {
        SCOPED_TRACE(name);
        const auto found = nearest(line, other);
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->distance, expected.distance, 1e-9);
        EXPECT_TRUE(found->onFirst.isEqualTo(expected.onFirst, 1e-6)) << found->onFirst.x << ", " << found->onFirst.y;
        EXPECT_TRUE(found->onSecond.isEqualTo(expected.onSecond, 1e-6))
            << found->onSecond.x << ", " << found->onSecond.y;
    }
    EXPECT_FALSE(nearest(line, CurvePath{}));

    // A line that cuts off a little at the end of the arc, just above it.
    const CxGeCircArc3d arc{.radius = 16.17, .startAngle = 5.96, .endAngle = 9.38};
    const CurvePath above{LineSegment{{12.95, -14.41, 0.001}, {28.68, 48.38, 0.001}}};
    EXPECT_NEAR(nearest(above, CurvePath{arc})->distance, 0.001, 1e-9);
}

TEST(Curves, CrossingsOfSegments) {
    const struct {
        const char* name;
        CxGePoint2d c, d;
        std::optional<CxGePoint2d> expected;
    } cases[] = {
        {"cross", {5, -1}, {5, 1}, CxGePoint2d{5, 0}},
        {"touch", {5, 0}, {5, 1}, CxGePoint2d{5, 0}},
        {"short of it", {5, 0.01}, {5, 1}, {}},
        {"end to end", {10, 0}, {12, 5}, CxGePoint2d{10, 0}},
        {"common stretch", {12, 0}, {3, 0}, CxGePoint2d{3, 0}},
        {"one behind the other", {11, 0}, {12, 0}, {}},
        {"beside", {0, 1}, {10, 1}, {}},
        {"point", {4, 0}, {4, 0}, CxGePoint2d{4, 0}},
    };
    for (const auto& [name, c, d, expected] : cases) {
        SCOPED_TRACE(name);
        const auto found = segmentCrossing({0, 0}, {10, 0}, c, d, 1e-9);
        ASSERT_EQ(found.has_value(), expected.has_value());
        EXPECT_TRUE(!found || found->isEqualTo(*expected, 1e-9));
    }
    EXPECT_TRUE(lineCrossing({0, 0}, {1, 0}, {5, 5}, {6, 6}, 1e-10)->isEqualTo({0, 0}));
    EXPECT_FALSE(lineCrossing({0, 0}, {1, 0}, {5, 5}, {6, 5}, 1e-10));
}
