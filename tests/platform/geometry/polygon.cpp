#include "platform/geometry/polygon.h"

#include <gtest/gtest.h>

using namespace RvcGeUtils;

TEST(Polygon, AreaIsSignedInPlanAndTrueInItsOwnPlane) {
    const CxGePoint3dArray clockwise{{1e6, 0, 0},     {1e6, 4, 4},     {1e6 + 3, 4, 4},
                                     {1e6 + 3, 4, 4}, {1e6 + 3, 0, 0}, {1e6, 0, 0}};
    EXPECT_DOUBLE_EQ(polygonArea(clockwise, false), -12);
    EXPECT_DOUBLE_EQ(polygonArea(clockwise, true), 12 * std::sqrt(2));
    EXPECT_EQ(polygonArea(std::span(clockwise).first(2), true), 0);
    const CxGePoint3dArray twisted{{7, 0, 0}, {7, 2, 2}, {7, 2, 0}, {7, 0, 2}};
    EXPECT_NEAR(polygonArea(twisted, true), 2, 1e-12) << "a user has moved two corners past each other";
}

TEST(Polygon, CentroidOfAFlatPolygonLiesOnItsLine) {
    const CxGePoint2dArray angle{{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 1}, {1, 4}, {0, 4}, {0, 0}};
    EXPECT_TRUE(polygonCentroid(angle).isEqualTo({(4 * 2 + 3 * 0.5) / 7, (4 * 0.5 + 3 * 2.5) / 7}, 1e-12));
    EXPECT_TRUE(polygonCentroid(CxGePoint2dArray{{1, 1}, {3, 3}, {2, 2}}).isEqualTo({2, 2}, 1e-12));
    EXPECT_EQ(polygonCentroid(CxGePoint2dArray{{7, 8}}), (CxGePoint2d{7, 8}));
}

TEST(Polygon, SimpleUnlessItCrossesItself) {
    const struct {
        const char* name;
        CxGePoint2dArray points;
        std::optional<CxGePoint2d> crossing;
    } cases[] = {
        {"triangle", {{0, 0}, {4, 0}, {0, 4}, {0, 0}}, {}},
        {"bow tie", {{0, 0}, {4, 4}, {4, 0}, {0, 4}}, CxGePoint2d{2, 2}},
        {"bow tie knotted at a vertex", {{0, 0}, {2, 2}, {4, 4}, {4, 0}, {2, 2}, {0, 4}}, CxGePoint2d{2, 2}},
        {"two squares that touch at a corner", {{0, 0}, {2, 0}, {2, 2}, {4, 2}, {4, 4}, {2, 4}, {2, 2}, {0, 2}}, {}},
        {"corner on an edge", {{0, 0}, {4, 0}, {4, 4}, {2, 0}, {0, 4}}, {}},
        {"edge through a corner", {{0, 0}, {4, 0}, {4, 4}, {2, -1}, {0, 4}}, CxGePoint2d{2.4, 0}},
        {"spike", {{0, 0}, {4, 0}, {6, 0}, {4, 0}, {4, 4}}, {}},
        {"both sides run together", {{0, 1}, {2, 0}, {4, 0}, {6, 1}, {6, -1}, {4, 0}, {2, 0}, {0, -1}}, {}},
        {"they change sides there",
         {{0, 1}, {2, 0}, {4, 0}, {6, -1}, {6, 1}, {3, 0}, {2, 0}, {0, -1}},
         CxGePoint2d{2, 0}},
    };
    for (const auto& [name, points, crossing] : cases) {
        SCOPED_TRACE(name);
        CxGePoint2d at;
        EXPECT_EQ(isSimplePolygon(points, &at), !crossing);
        EXPECT_TRUE(at.isEqualTo(crossing.value_or(CxGePoint2d{}))) << at.x << ", " << at.y;
    }
}

TEST(Polygon, TheEdgeIsInside) {
    const CxGePoint2dArray notched{{0, 0}, {10, 0}, {10, 10}, {5, 5}, {0, 10}};
    for (const CxGePoint2d inside : {CxGePoint2d{1, 1}, {10, 3}, {7.5, 7.5}, {0, 10}, {5, 5}})
        EXPECT_TRUE(isInPolygon(inside, notched)) << inside.x << ", " << inside.y;
    for (const CxGePoint2d outside : {CxGePoint2d{5, 5.1}, {-1, 5}, {11, 0}, {5, 10}, {-1, 10}})
        EXPECT_FALSE(isInPolygon(outside, notched)) << outside.x << ", " << outside.y;
    EXPECT_FALSE(isInPolygon({0, 0}, {}));
}

TEST(Polygon, ClippingKeepsDirectionAndElevations) {
    const CxGePoint2dArray notched{{0, 0}, {10, 0}, {10, 10}, {5, 5}, {0, 10}};
    const auto same = [](const CxGePoint3dArray& a, const CxGePoint3dArray& b) {
        return std::ranges::equal(a, b, [](auto& p, auto& q) { return p.isEqualTo(q, 1e-9); });
    };
    const auto across = clipPolyline(notched, CxGePoint3dArray{{12, 7.5, 0}, {-8, 7.5, 20}});
    ASSERT_EQ(across.size(), 2u);
    EXPECT_TRUE(same(across[0], {{10, 7.5, 2}, {7.5, 7.5, 4.5}}));
    EXPECT_TRUE(same(across[1], {{2.5, 7.5, 9.5}, {0, 7.5, 12}}));
    // Touching the notch from within and running along an edge splits nothing.
    const auto within =
        clipPolyline(notched, CxGePoint3dArray{{0, 5, 1}, {10, 5, 1}, {10, 5, 3}, {10, 0, 1}, {10, -5, 1}});
    ASSERT_EQ(within.size(), 1u);
    EXPECT_TRUE(same(within[0], {{0, 5, 1}, {10, 5, 1}, {10, 5, 3}, {10, 0, 1}}));
    EXPECT_TRUE(clipPolyline(notched, CxGePoint3dArray{{4, 8, 0}, {6, 8, 0}}).empty());
}
