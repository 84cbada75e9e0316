#include "platform/alignments/superelevation.h"

#include <gtest/gtest.h>

TEST(Superelevation, RunsStraightBetweenCriticalStations) {
    Superelevation leaning;
    EXPECT_FALSE(leaning.slopesAt(0, AlignmentSide::left));
    EXPECT_FALSE(leaning.axisOfRotationAt(0));
    EXPECT_EQ(leaning.elevationAdjustment(0, -3, 3), 0);

    leaning.stations = {{100, 1, {0, 0, -0.02, -0.04}, {0, 0, -0.02, -0.04}},
                        {150, 2, {0, 0, 0.04, 0.04}, {0, 0, -0.04, -0.04}}};
    EXPECT_DOUBLE_EQ(leaning.slopesAt(50, AlignmentSide::left)->outsideShoulder, -0.04);
    EXPECT_DOUBLE_EQ(leaning.slopesAt(125, AlignmentSide::left)->outsideLane, 0.01);
    EXPECT_DOUBLE_EQ(leaning.slopesAt(999, AlignmentSide::right)->outsideLane, -0.04);

    const auto axis = *leaning.axisOfRotationAt(125);
    EXPECT_EQ(axis.around.size(), 2);
    EXPECT_DOUBLE_EQ(axis.rightSlope, -0.03);
    EXPECT_EQ(leaning.axisOfRotationAt(150)->around.size(), 1);
    // The left edge, 3 away, rises by 0.12, and the right one falls by 0.12
    EXPECT_DOUBLE_EQ(leaning.elevationAdjustment(150, -3, 3), 0.24);
}

// A level road turns about the edge about which the nearest bend will turn it, or has: so its crown has no step there.
TEST(Superelevation, KnowsTheNearestBendWhereItIsLevel) {
    const CrossSlopes down{0, 0, -0.02, -0.02}, up{0, 0, 0.02, 0.02};
    const Superelevation road{.stations = {{100, 0, down, down},
                                           {120, 0, down, up},
                                           {200, 0, down, up},
                                           {220, 0, down, down},
                                           {300, 0, down, down},
                                           {320, 0, up, down}}};
    for (const double station : {50, 99, 101, 230})
        EXPECT_LT(road.axisOfRotationAt(station)->lean, 0) << station;
    for (const double station : {290, 301, 400})
        EXPECT_GT(road.axisOfRotationAt(station)->lean, 0) << station;
}
