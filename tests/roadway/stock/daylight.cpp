/*
 * Draws daylight slopes, ditches and the cut-or-fill condition on ground of known slope, and
 * checks where their points land. Offsets and heights in the checks count from the hinge, and
 * whether the hinge lies above or below the ground decides between fill and cut. Calls of beside()
 * put the hinge 5 from the alignment, while drawn() is called directly for a section without
 * ground or at another place.
 */
#include "tests/roadway/stock/on_ground.h"

TEST_F(OnGround, DaylightSlopesMeetTheGroundInCutAndFill) {
    // The ground at the hinge lies at 100.5 on the right and at 99.5 on the left
    const auto cut = beside("Subassembly.DaylightSlope", 0, 98.5);
    EXPECT_TRUE(liesAt(cut, "Daylight_Cut", 5, 2.5)) << "2 below, and 0.5 - 0.1 nearer on each unit";
    const auto fill = beside("Subassembly.DaylightSlope", 0, 103.5);
    // The hinge lies 3 above the ground. The slope falls by 0.5 and the ground rises by 0.1 on
    // each unit, so they meet after 3 / 0.6 = 5.
    EXPECT_TRUE(liesAt(fill, "Daylight_Fill", 5, -2.5));
    const auto leftFill = beside("Subassembly.DaylightSlope", 1, 103.5);
    // From 4 above, the two close by only 0.5 - 0.1 on each unit: 4 / 0.4 = 10.
    EXPECT_TRUE(liesAt(leftFill, "Daylight_Fill", -10, -5)) << "the ground falls away";
    EXPECT_THROW(drawn("Subassembly.DaylightSlope", {}, {.alignment = alignment, .station = 40}), std::runtime_error);
}

TEST_F(OnGround, DitchesAreDugInCutsOnly) {
    const auto cut = beside("Subassembly.Ditch", 0, 98.5);
    EXPECT_TRUE(liesAt(cut, "Ditch_In", 1, -0.5));
    EXPECT_TRUE(liesAt(cut, "Ditch_Out", 1.5, -0.5));
    EXPECT_EQ(cut.attachmentPoint(-1), cut.point(3)) << "what follows begins behind the ditch";
    EXPECT_EQ(cut.attachmentPoint(2), cut.point(2)) << "but a drain lies on its bottom";
    const auto fill = beside("Subassembly.Ditch", 1, 103.5);
    EXPECT_EQ(fill.linkCount(), 0u);
    EXPECT_EQ(fill.attachmentPoint(-1), fill.point(0));
    EXPECT_TRUE(fill.getAllPointCodes().empty());
}

TEST_F(OnGround, NothingIsCutWhereTheGroundIsAsHighAsTheRoad) {
    EXPECT_EQ(beside("Subassembly.Ditch", 0, 100.5).linkCount(), 0u);
    EXPECT_TRUE(liesAt(beside("Subassembly.DaylightSlope", 0, 100.5), "Daylight_Fill", 0, 0));
    {
        // A gap of 5e-7 lies within this tolerance and counts as none, so the section stays a fill
        // that ends at its hinge.
        const ToleranceScope whileRebuilding(1e-6);
        EXPECT_TRUE(liesAt(beside("Subassembly.DaylightSlope", 0, 100.5 - 5e-7), "Daylight_Fill", 0, 0));
    }
    EXPECT_TRUE(liesAt(beside("Subassembly.DaylightRockCut", 0, 100.5), "Daylight_Fill", 0, 0));
    const auto branch = [&](int type) {
        return beside("Subassembly.ConditionalCutOrFill", 0, 100.5, {{"Type", type}}).getRunStatus();
    };
    EXPECT_TRUE(branch(0).stopsDependents());
    EXPECT_FALSE(branch(1).stopsDependents());
}

TEST_F(OnGround, SlopesSayWhyTheyDoNotEnd) {
    const auto reason = [&](std::vector<GivenInput> inputs) -> std::string {
        try {
            drawn("Subassembly.DaylightSlope", inputs, {.alignment = alignment, .station = 40, .elevation = 110});
            return "";
        } catch (const std::runtime_error& error) {
            return error.what();
        }
    };
    EXPECT_EQ(reason({}), "No surface is chosen for \"Ground\".");
    // Slope and ground close by 0.11 on each unit, so from 10 above they would meet about 91 out,
    // but the ground ends 50 from the alignment.
    EXPECT_EQ(reason({{"Ground", ground}, {"FillSlope", 0.01}}),
              "The slope does not reach the surface that is chosen for \"Ground\".");
}

TEST(DaylightSlope, ShowsItsSlopeWithoutGround) {
    const auto layout = drawn("Subassembly.DaylightSlope", {{"LayoutWidth", 4.0}});
    EXPECT_TRUE(liesAt(layout, "Daylight_Fill", 4, -2));
}
