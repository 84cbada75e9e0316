/*
 * Checks crossings seen from above, with lines at different heights.
 */
#include "platform/framework/marker_geometry.h"

#include "platform/host/db/curve.h"

#include <gtest/gtest.h>

TEST(MarkerGeometry, ALineFindsWhereItCrossesItself) {
    const CxGePoint3dArray loop{{0, 0, 1}, {10, 0, 2}, {10, 10, 3}, {5, 10, 4}, {5, -5, 5}, {2, -5, 5}, {2, 5, 5}};
    // The results lie at height 0 and follow the later segments: the one at x = 5 is reached
    // before the one at x = 2.
    EXPECT_EQ(selfCrossings(loop), (CxGePoint3dArray{{5, 0, 0}, {2, 0, 0}}));
    // Neither the doubled point nor the corners shared by neighbours count as crossings.
    const CxGePoint3dArray square{{0, 0, 0}, {4, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
    EXPECT_TRUE(selfCrossings(square).empty());
}

TEST(MarkerGeometry, EveryLineMeetsTheOtherEntity) {
    const CxGePoint3dArray lines[]{{{0, 0, 1}, {0, 10, 1}}, {{5, 0, 2}, {5, 10, 2}}, {{20, 0, 3}, {20, 10, 3}}};
    const auto seenFromAbove = crossingsOf(lines, CxDbLine({-1, 5, 0}, {10, 5, 0}), Extend::none, Plane{});
    EXPECT_EQ(seenFromAbove.points, (CxGePoint3dArray{{0, 5, 1}, {5, 5, 2}}));
    // Without the plane, heights count, and the lines at 1 to 3 miss the one at 0.
    EXPECT_TRUE(crossingsOf(lines, CxDbLine({-1, 5, 0}, {10, 5, 0})).points.empty());
}
