#include "tests/roadway/stock/drawn.h"

namespace {

const std::vector<GivenInput> shoulder{
    {"ShoulderWidth", 2.0}, {"ShoulderSlope", -0.05}, {"DaylightSlope", 0.25}, {"Pave1Depth", 0.1},
    {"Pave2Depth", 0.0},    {"BaseDepth", 0.3},       {"SubbaseDepth", 0.4},   {"Side", 1}};

} // namespace

TEST(ShoulderWidening, SlopesDownToTheBottomOfTheSubBase) {
    const auto left = drawn("Subassembly.ShoulderWidening", shoulder);
    EXPECT_TRUE(liesAt(left, "ETW", 0, 0));
    EXPECT_TRUE(liesAt(left, "EPS", -2, -0.1));
    // The edge lies 0.8 above the bottom, which the slope approaches by 0.2 on each unit
    EXPECT_TRUE(liesAt(left, "Daylight_Sub", -6, -1.1));
    EXPECT_NEAR(*left.findParam("Daylight Slope", ParamKind::real).value->get<double>(), -0.25, 1e-9);

    // The sub-base has 2 x 0.4 below the shoulder, and the triangle beside it: 4 x 0.8 / 2
    EXPECT_NEAR(left.shapeArea(left.getShapesWithCode("SubBase")[0]), 2.4, 1e-9);
}
