#include "platform/geometry/section_area.h"

#include <gtest/gtest.h>

TEST(SectionArea, LiesBetweenLinesWithStepsAndCrossings) {
    using Lines = std::vector<CxGePoint2dArray>;
    const Lines step{{{0, 0}, {2, 0}, {2, 1}, {4, 1}}}, level{{{0, 0.5}, {4, 0.5}}}, high{{{-1, 9}, {3, 9}}};
    const auto areaBetween = [](const std::vector<Lines>& under, const std::vector<Lines>& over) {
        return areaIn({.bounded = {{under, over}}});
    };
    EXPECT_NEAR(areaBetween({step}, {level}).area, 1, 1e-12);
    EXPECT_NEAR(areaBetween({level}, {step}).area, 1, 1e-12);
    EXPECT_NEAR(areaBetween({level, high}, {step}).area, 1, 1e-12) << "under both";
    EXPECT_NEAR(areaBetween({high}, {step, level}).area, 3 * 8.5 - 0.5, 1e-12) << "over both, as far as all are known";
    EXPECT_EQ(areaBetween({step}, {}).area, 0);
    EXPECT_NEAR(areaBetween({{{{0, 0}, {3, 3}}}}, {{{{0, 0}, {3, 0}}}}).moment, 4.5 * 2, 1e-12) << "of a triangle";
    EXPECT_NEAR(areaBetween({{{{0, 0.9 + 1e-14}, {1, 85.4 - 1e-14}}}}, {{{{0, 0.9}, {1, 85.4}}}}).moment, 0, 1e-12)
        << "of what rounding leaves between two that touch";

    const LinesAround low{{{{{0, 3}, {4, 3}}}}, {{{{0, 0}, {4, 0}}}}},
        crossing{{{{{2, 1}, {6, 5}}}}, {{{{2, 1}, {6, 1}}}}}, above{{{{{0, 9}, {1, 9}}}}, {{{{0, 4}, {1, 4}}}}};
    EXPECT_NEAR(areaIn({.bounded = {low, crossing, above, low}}).area, 4 * 3 + 2 * 3 + 5, 1e-12)
        << "what several areas have counts once";
    const CxGePoint2dArray shape{{1, 2}, {5, 2}, {5, 4}, {1, 4}}; // half of it lies higher, a fourth farther out
    EXPECT_NEAR(areaIn({{low}, {{shape}}, {}}).area, 4 * 3 + 4 * 2 - 3 * 1, 1e-12);
    EXPECT_NEAR(areaIn({{low}, {}, {{shape}, {shape}}}).area, 4 * 3 - 3 * 1, 1e-12) << "taken away";
    const CxGePoint2dArray twisted{{0, 0}, {2, 2}, {2, 0}, {0, 2}}, hole{{2, 2.5}, {3, 2.5}, {3, 3.5}, {2, 3.5}};
    EXPECT_NEAR(areaIn({{}, {{twisted}}, {}}).area, 2, 1e-12) << "a user has moved two corners past each other";
    EXPECT_NEAR(areaIn({{}, {{shape, hole}}, {}}).area, 4 * 2 - 1, 1e-12);
}
