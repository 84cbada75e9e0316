#include "tests/roadway/stock/on_ground.h"

TEST_F(OnGround, DaylightSlopesMeetTheGroundInCutAndFill) {
    // Ground at the hinge: 100.5 on the right, 99.5 on the left
    const auto cut = beside("Subassembly.DaylightSlope", 0, 98.5);
    EXPECT_TRUE(liesAt(cut, "Daylight_Cut", 5, 2.5)) << "2 below, and 0.5 - 0.1 nearer on each unit";
    const auto fill = beside("Subassembly.DaylightSlope", 0, 103.5);
    EXPECT_TRUE(liesAt(fill, "Daylight_Fill", 5, -2.5));
    const auto leftFill = beside("Subassembly.DaylightSlope", 1, 103.5);
    EXPECT_TRUE(liesAt(leftFill, "Daylight_Fill", -10, -5)) << "the ground falls away";
    EXPECT_THROW(drawn("Subassembly.DaylightSlope", {}, {.alignment = alignment, .station = 40}), std::runtime_error);
}

TEST_F(OnGround, DitchesAreDugInCutsOnly) {
    const auto cut = beside("Subassembly.Ditch", 0, 98.5);
    EXPECT_TRUE(liesAt(cut, "Ditch_In", 1, -0.5));
    EXPECT_TRUE(liesAt(cut, "Ditch_Out", 1.5, -0.5));
    EXPECT_EQ(cut.attachmentPoint(0), cut.point(3)) << "what follows begins behind the ditch";
    const auto fill = beside("Subassembly.Ditch", 1, 103.5);
    EXPECT_EQ(fill.linkCount(), 0u);
    EXPECT_EQ(fill.attachmentPoint(3), fill.point(0));
}

TEST(DaylightSlope, ShowsItsSlopeWithoutGround) {
    const auto layout = drawn("Subassembly.DaylightSlope", {{"LayoutWidth", 4.0}});
    EXPECT_TRUE(liesAt(layout, "Daylight_Fill", 4, -2));
}
