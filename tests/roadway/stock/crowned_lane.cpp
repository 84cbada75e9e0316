/*
 * Draws the crowned lane by itself and checks its points, links and shapes against values worked
 * out by hand. The first test gives the widths, slopes and layer depths as inputs; the second
 * takes the right slope from the superelevation of an alignment instead. Point 0 is the crown,
 * point 1 the left edge and point 2 the right edge, with y growing to the right.
 */
#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "tests/roadway/stock/drawn.h"

TEST(CrownedLane, FallsFromTheCrownToBothSides) {
    const auto lane = drawn("Subassembly.CrownedLane", {{"LeftLaneWidth", 3.0},
                                                        {"RightLaneWidth", 4.0},
                                                        {"DefaultRightSlope", -0.03},
                                                        {"BaseRightSlope", -0.04},
                                                        {"Pave1Depth", 0.1},
                                                        {"Pave2Depth", 0.0},
                                                        {"BaseDepth", 0.2},
                                                        {"SubBaseDepth", 0.3}});
    EXPECT_TRUE(liesAt(lane, "Crown", 0, 0));
    EXPECT_EQ(lane.point(1)->position(), CxGePoint3d(0, -3, -0.06));
    EXPECT_EQ(lane.point(2)->position(), CxGePoint3d(0, 4, -0.12));
    EXPECT_TRUE(liesAt(lane, "Crown_Sub", 0, -0.6));
    const auto bottoms = lane.getPointsWithCode("ETW_Sub");
    ASSERT_EQ(bottoms.size(), 2u);
    // The layers are 0.6 deep at the crown, and the base falls 4 * 0.04 = 0.16 from there.
    EXPECT_NEAR(lane.point(bottoms[1])->z, -0.76, 1e-9) << "the base falls by its own slope";

    // One layer has no depth
    EXPECT_EQ(lane.getAllShapeCodes(), (std::vector<std::string>{"Pave1", "Base", "SubBase"}));
    EXPECT_NEAR(lane.shapeArea(lane.getShapesWithCode("Pave1")[1]), 0.4, 1e-9);
    EXPECT_EQ(lane.getLinksWithCode("Datum"), lane.getLinksWithCode("SubBase"));
}

TEST(CrownedLane, LeansWithTheAlignment) {
    CxDbDatabase drawing;
    const auto alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{100}}}));
    alignment->setSuperelevation(
        {.stations = {{0, 0, {}, {.outsideLane = -0.02}}, {100, 0, {}, {.outsideLane = 0.06}}}});
    const auto lane = drawn("Subassembly.CrownedLane", {{"RightLaneWidth", 4.0}},
                            {.alignment = alignment->objectId(), .station = 50});
    // Station 50 is halfway between -0.02 and 0.06, so the slope is 0.02 and the edge rises 4 *
    // 0.02 = 0.08.
    EXPECT_NEAR(lane.point(2)->z, 0.08, 1e-9);
    EXPECT_NEAR(*lane.findParam("Right Lane Slope", ParamKind::real).value->get<double>(), 0.02, 1e-9);
}
