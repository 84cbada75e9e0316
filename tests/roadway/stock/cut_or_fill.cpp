#include "tests/roadway/stock/on_ground.h"

using CutOrFill = OnGround;

TEST_F(CutOrFill, BranchesFollowTheGround) {
    const auto following = [&](double elevation, std::vector<GivenInput> inputs) {
        const auto branch = beside("Subassembly.ConditionalCutOrFill", 0, elevation, std::move(inputs));
        return !branch.getRunStatus().stopsDependents();
    };
    // The ground lies at 100.5
    EXPECT_TRUE(following(99, {{"Type", 0}}));
    EXPECT_FALSE(following(99, {{"Type", 1}}));
    EXPECT_TRUE(following(102, {{"Type", 1}}));
    EXPECT_FALSE(following(102, {{"Type", 1}, {"MaximumDistance", 1.0}}));
    EXPECT_FALSE(following(99, {{"Type", 0}, {"MinimumDistance", 2.0}}));
}

TEST(ConditionalCutOrFill, SaysInALayoutWhenItsBranchIsDrawn) {
    const auto layout = drawn("Subassembly.ConditionalCutOrFill", {});
    EXPECT_EQ(layout.getRunStatus().code, RvcSubassemblyRunStatus::layoutScheme);
    EXPECT_EQ(layout.layoutKind(), 4u);
}

TEST_F(CutOrFill, RockIsCutSteeperThanSoil) {
    const auto rock = RvcDbSurfaceTin::create(drawing, "Rock");
    const std::vector<CxGePoint3d> corners{{0, -50, 98}, {100, -50, 98}, {100, 50, 98}, {0, 50, 98}};
    open<RvcDbSurfaceTin>(rock, Access::write)->editSurface().addPointArray(corners);

    // The ditch ends 4 out (2 + 1 + 1) at the level of the road; the rock rises 2 above that, by 4 on each unit
    const auto cut = beside("Subassembly.DaylightRockCut", 0, 96, {{"Rock", rock}});
    EXPECT_TRUE(liesAt(cut, "Ditch_In", 2, -0.5));
    EXPECT_TRUE(liesAt(cut, "Bench_In", 4.5, 2));
    EXPECT_TRUE(liesAt(cut, "Bench_Out", 5.5, 2));
    // The ground lies at 100.5 + 0.55 above the bench at 98, and the soil gains 0.4 on it on each unit
    EXPECT_TRUE(liesAt(cut, "Daylight_Cut", 5.5 + 3.05 / 0.4, 2 + 3.05 / 0.8));

    const auto fill = beside("Subassembly.DaylightRockCut", 0, 103.5, {{"PlaceMaterial", 2}});
    EXPECT_TRUE(liesAt(fill, "Daylight_Fill", 5, -2.5));
    ASSERT_EQ(fill.getAllShapeCodes(), std::vector<std::string>{"Lining_Material"});
    EXPECT_NEAR(fill.shapeArea(0), 5 * 0.2, 1e-7) << "a slope of 1 : 2 takes the second lining";
}

TEST_F(CutOrFill, TrenchesReachTheGround) {
    // The trench has upright walls in all but name: 100 on each unit; bottom 1 + 2 between the pipes
    const auto trench = beside("Subassembly.TrenchPipe2", 0, 98.5, {{"PipeNetworkOffset2", 2.0}, {"Sideslope", 1e6}});
    EXPECT_EQ(trench.getPointsWithCode("Trench_Daylight").size(), 2u);
    EXPECT_NEAR(trench.shapeArea(trench.getShapesWithCode("Trench_Bedding")[0]), 3 * 0.55, 1e-3);
    // The backfill reaches from 0.7 above the pipes to the ground, in the middle 2.1 above them
    EXPECT_NEAR(trench.shapeArea(trench.getShapesWithCode("Trench_Backfill")[0]), 3 * 1.4, 1e-3);

    const auto inRock = beside("Subassembly.TrenchPipe3", 1, 98, {{"Rock", ground}, {"SideslopeRock", 1e6}});
    EXPECT_EQ(inRock.getPointsWithCode("Trench_Bottom").size(), 2u);

    // Rock up to 0.35 above the bottom is cut upright, the soil above it by 1 : 1, beside the pipes too
    const auto rock = RvcDbSurfaceTin::create(drawing, "Rock");
    const std::vector<CxGePoint3d> level{{0, -50, 98.2}, {100, -50, 98.2}, {100, 50, 98.2}, {0, 50, 98.2}};
    open<RvcDbSurfaceTin>(rock, Access::write)->editSurface().addPointArray(level);
    const auto shallow =
        beside("Subassembly.TrenchPipe3", 0, 98, {{"Rock", rock}, {"SideslopeRock", 1e6}, {"Sideslope", 1.0}});
    // 0.55 high and 1 wide, and two triangles of 0.2 by 0.2
    EXPECT_NEAR(shallow.shapeArea(shallow.getShapesWithCode("Trench_Bedding")[0]), 0.55 + 0.04, 1e-3);
}

TEST_F(CutOrFill, ADitchAboveFallingGroundEndsInAFill) {
    // The road lies 0.1 below the ground, which falls by 1 : 10 to the left: behind the ditch it lies 0.3 below the
    // road
    const auto left = beside("Subassembly.DaylightRockCut", 1, 99.4, {{"BackSlopeSlope", 1.0}});
    EXPECT_TRUE(liesAt(left, "Ditch_In", -2, -0.5));
    EXPECT_EQ(left.getPointsWithCode("Daylight_Fill").size(), 1u);
}
