#include "platform/geometry/crossings.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr double half = std::numbers::pi;

CurvePath lines(std::initializer_list<CxGePoint3d> points) {
    CurvePath path;
    for (auto point = points.begin(); point + 1 != points.end(); ++point)
        path.push_back(LineSegment{point[0], point[1]});
    return path;
}

void expectCrossings(const char* name, const CxGePoint3dArray& found, const CxGePoint3dArray& expected) {
    SCOPED_TRACE(name);
    ASSERT_EQ(found.size(), expected.size());
    for (size_t i = 0; i < found.size(); ++i)
        EXPECT_TRUE(found[i].isEqualTo(expected[i], 1e-8))
            << i << ": " << found[i].x << ", " << found[i].y << ", " << found[i].z;
}

} // namespace

TEST(Crossings, ComeInOrderAlongTheArgument) {
    const CurvePath bent = lines({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}});
    const CurvePath square = lines({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
    const CurvePath circle{CxGeCircArc3d::circle({5, 0, 0}, 3)};
    const struct {
        const char* name;
        CurvePath subject, argument;
        CxGePoint3dArray expected;
    } cases[] = {
        {"two sides, from above", bent, lines({{5, 20, 0}, {5, -5, 0}}), {{5, 10, 0}, {5, 0, 0}}},
        {"through a joint of both", bent, lines({{15, -5, 0}, {10, 0, 0}, {5, 5, 0}}), {{10, 0, 0}}},
        {"common stretch over a joint",
         bent,
         lines({{12, 0, 0}, {7, 0, 0}, {5, 0, 0}, {5, 2, 0}}),
         {{10, 0, 0}, {5, 0, 0}}},
        {"ring met at its seam", lines({{-1, -1, 0}, {1, 1, 0}}), square, {{0, 0, 0}}},
        {"stretch over the seam", lines({{0, 3, 0}, {0, 0, 0}, {4, 0, 0}}), square, {{4, 0, 0}, {0, 3, 0}}},
        {"the same ring", square, square, {{0, 0, 0}}},
        {"circle", circle, lines({{0, 0, 0}, {10, 0, 0}}), {{2, 0, 0}, {8, 0, 0}}},
        {"tangent", circle, lines({{0, 3, 0}, {10, 3, 0}}), {{5, 3, 0}}},
        {"two circles", circle, {CxGeCircArc3d::circle({5, 4, 0}, 5)}, {{2, 0, 0}, {8, 0, 0}}},
        {"circles that touch", circle, {CxGeCircArc3d::circle({10, 0, 0}, 2)}, {{8, 0, 0}}},
        {"arcs with a common stretch",
         {CxGeCircArc3d{{}, {0, 0, 1}, {1, 0, 0}, 5, 0, half}},
         {CxGeCircArc3d{{}, {0, 0, 1}, {1, 0, 0}, 5, half / 2, 1.5 * half}},
         {{0, 5, 0}, {-5, 0, 0}}},
        {"arc and tangent",
         {CxGeCircArc3d{{}, {0, 0, 1}, {1, 0, 0}, 5, 0, half}},
         lines({{-5, 0, 0}, {-5, -9, 0}}),
         {{-5, 0, 0}}},
        {"ellipses",
         {EllipseArc{{}, {5, 0, 0}, {0, 3, 0}, 0, 2 * half}},
         {EllipseArc{{}, {0, 5, 0}, {-3, 0, 0}, 0, 2 * half}},
         {{-15 / std::sqrt(34), 15 / std::sqrt(34), 0},
          {-15 / std::sqrt(34), -15 / std::sqrt(34), 0},
          {15 / std::sqrt(34), -15 / std::sqrt(34), 0},
          {15 / std::sqrt(34), 15 / std::sqrt(34), 0}}},
        {"apart", circle, lines({{0, 4, 0}, {10, 4, 0}}), {}},
    };
    for (const auto& [name, subject, argument, expected] : cases)
        expectCrossings(name, crossings({subject}, {argument}), expected);
}

// Between long paths only pieces are compared whose boxes meet.
TEST(Crossings, AreFoundAmongManyPieces) {
    constexpr double far = 3e6; // where coordinates are rounded by more than in the middle
    CurvePath straight, zigzag;
    CxGePoint3dArray expected;
    for (int i = 0; i < 50; ++i) {
        const double x = far + i, y = i % 2 ? 0.5 : -0.5;
        straight.push_back(LineSegment{{x, far, 0}, {x + 1, far, 0}});
        zigzag.push_back(LineSegment{{x, far + y, 0}, {x + 1, far - y, 0}});
        expected.push_back({x + 0.5, far, 0});
    }
    expectCrossings("from one side", crossings({straight}, {zigzag}), expected);
    expectCrossings("from the other", crossings({zigzag}, {straight}), expected);
    const CurvePath above = transformed(zigzag, CxGeMatrix3d::translation({0, 0.75, 0}));
    const auto found = nearest(straight, above);
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->distance, 0.25, 1e-8);
    EXPECT_EQ(found->onFirst.x, far) << "the first of many";
}

TEST(Crossings, MeetInSpaceOrAlongTheProjection) {
    const CurvePath ramp = lines({{0, 0, 0}, {10, 0, 10}});
    const CurvePath below = lines({{5, -5, 0}, {5, 5, 0}}), through = lines({{5, -5, 0}, {5, 5, 10}});
    expectCrossings("below", crossings({ramp}, {below}), {});
    expectCrossings("through", crossings({ramp}, {through}), {{5, 0, 5}});
    expectCrossings("from above", crossings({ramp}, {below}, Plane{}), {{5, 0, 5}});
    // Seen along y the ramp crosses a level line at its elevation.
    expectCrossings("from the side", crossings({ramp}, {lines({{0, 7, 2}, {10, 7, 2}})}, Plane{{}, {0, 1, 0}}),
                    {{2, 0, 2}});

    const CurvePath hoop{CxGeCircArc3d::circle({0, 0, 0}, 5, {0, 1, 0})};
    expectCrossings("line through a hoop", crossings({hoop}, {lines({{3, -1, 4}, {3, 1, 4}})}), {{3, 0, 4}});
    expectCrossings("two hoops", crossings({hoop}, {{CxGeCircArc3d::circle({0, 0, 0}, 5)}}), {{5, 0, 0}, {-5, 0, 0}});
    const auto fromAbove = crossings({hoop}, {lines({{3, -1, 0}, {3, 1, 0}})}, Plane{});
    ASSERT_EQ(fromAbove.size(), 2u);
    for (const auto& point : fromAbove)
        EXPECT_TRUE(point.isEqualTo({3, 0, point.z > 0 ? 4.0 : -4.0}, 1e-9));
}

TEST(Crossings, OpenEndsReachOnAlongTheirTangents) {
    const CurvePath arc{CxGeCircArc3d{{}, {0, 0, 1}, {1, 0, 0}, 5, 0, half / 2}},
        line = lines({{4e6, 20, 0}, {4e6 + 1, 20, 0}});
    EXPECT_TRUE(crossings({arc}, {line}).empty());
    EXPECT_TRUE(crossings({arc, true, true}, {line}).empty());
    const CurvePath upright = lines({{-300, 9, 0}, {-300, 8, 0}}), level = lines({{7, -300, 0}, {8, -300, 0}});
    expectCrossings("beyond the end", crossings({arc, false, true}, {upright, false, true}), {{-300, 5, 0}});
    expectCrossings("before both starts", crossings({arc, true}, {level, true}), {{5, -300, 0}});
    // Crossings are precise also where the ends are far away
    const auto far = crossings({line}, {{LineSegment{{4e6 + 0.5, -1e6, 0}, {4e6 + 0.5, -1e6 + 1, 0}}}, false, true});
    ASSERT_EQ(far.size(), 1u);
    EXPECT_NEAR(far[0].x, 4e6 + 0.5, 1e-8);
}

TEST(Crossings, VeryFlatArcsAreFoundFromBothSides) {
    const CurvePath curve{CxGeCircArc3d{{-48.714673549687049, 29.642054596688048, 0},
                                        {0, 0, -1},
                                        {0.89173045076781843, 0.45256690463778204, 0},
                                        106.93994435114786,
                                        0,
                                        0.6}};
    const CurvePath flat{CxGeCircArc3d{{-4616.2125417971101, -11580.779869908765, 0},
                                       {0, 0, -1},
                                       {0.36882645308539119, 0.92949827730042067, 0},
                                       12545.874387307496,
                                       0,
                                       0.0062}};
    EXPECT_EQ(crossings({curve}, {flat}).size(), 1u);
    EXPECT_EQ(crossings({flat}, {curve}).size(), 1u);
}
