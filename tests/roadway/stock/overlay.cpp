/*
 * Lays overlays on old pavements of known shape and checks their heights, course areas and
 * reported results. A new surface has its own slope, so one point of the old pavement decides how
 * high it lies: the one that needs the most filling, or, where it is only milled, the one that
 * allows the least height. The tests choose the slopes so that this point is the crown, the edge
 * or a place between them, and then work out the heights from it. Heights count from the elevation
 * given to beside().
 */
#include "roadway/assembly/structure/assembly_data.h"
#include "roadway/rehab/recognition.h"
#include "tests/roadway/stock/on_ground.h"

using Overlay = OnGround;

// The old pavement is the ground: it rises by 0.1 to the right of the road, which should fall by 0.02

TEST_F(Overlay, LevelCoursesFillUpToTheRightSlope) {
    const auto lane =
        beside("Subassembly.Overlay_Level_1Lane_1Side", 0, 100,
               {{"Existing Pavement", ground}, {"Width", 4.0}, {"OverlayDepth", 0.1}, {"LevelDepth", 0.05}});
    // The old pavement lies at 0.5 and 0.9. The outer edge controls: 0.9 + 0.05 + 0.1, and 4 x 0.02 more at the crown
    EXPECT_TRUE(liesAt(lane, "ETW", 4, 1.05));
    EXPECT_TRUE(liesAt(lane, "Crown", 0, 1.13));
    // Below the 0.1 of overlay, the level course reaches from 0.5 to 1.03 at the crown and from
    // 0.9 to 0.95 at the edge: 0.53 and 0.05 thick.
    EXPECT_NEAR(lane.shapeArea(lane.getShapesWithCode("Level")[0]), 4 * (0.53 + 0.05) / 2, 1e-7);
    EXPECT_EQ(lane.findParam("Control Point Index", ParamKind::integer).value->get<int32_t>(), 1);
    EXPECT_NEAR(*lane.findParam("EG Slope", ParamKind::real).value->get<double>(), 0.1, 1e-7);
    EXPECT_NEAR(*lane.findParam("Minimum Clearance", ParamKind::real).value->get<double>(), 0.05, 1e-7);
}

TEST_F(Overlay, MillingAloneCutsDownToTheRightSlope) {
    const auto lane =
        beside("Subassembly.Overlay_Mill_1Lane_1Side", 0, 100,
               {{"Existing Pavement", ground}, {"Width", 4.0}, {"OverlayDepth", 0.1}, {"MillDepth", 0.04}});
    // The crown controls: 0.5 - 0.04 + 0.1
    EXPECT_TRUE(liesAt(lane, "Crown", 0, 0.56));
    // The milled surface falls from 0.46 to 0.38 while the old one rises from 0.5 to 0.9, which
    // leaves 0.04 and 0.52 to take away.
    EXPECT_NEAR(lane.shapeArea(lane.getShapesWithCode("Mill")[0]), 4 * (0.04 + 0.52) / 2, 1e-7);
}

// Both edges of the old pavement lie higher than the crown would have them, the right one most.
TEST_F(Overlay, OnePointHoldsBothLanes) {
    // On each unit of width the old left side lies 0.2 - 0.1 = 0.1 above the wanted slope and the
    // right side 0.1 + 0.02 = 0.12. The right edge therefore lifts the shared crown higher than
    // the left lane needs, and the left lane reports the crown, 0, as its control.
    const auto crown =
        beside("Subassembly.Overlay_Level_Crown", 0, 100, {{"Existing Pavement", ground}, {"LeftDefaultSlope", -0.2}});
    const auto control = [&](std::string_view name) {
        return crown.findParam(name, ParamKind::integer).value->get<int32_t>();
    };
    EXPECT_EQ(control("Left Control Point Index"), 0);
    EXPECT_EQ(control("Right Control Point Index"), 1);
}

TEST_F(Overlay, SuperelevatedBendsKeepTheirSlope) {
    // These are the slopes of the old pavement itself, down to the left and up to the right, so
    // there is nothing to correct.
    open<RvcDbAlignment>(alignment, Access::write)
        ->setSuperelevation({.stations = {{0, 0, {.outsideLane = -0.1}, {.outsideLane = 0.1}}}});
    const auto crown = beside("Subassembly.Overlay_Mill_Level_Crown", 0, 100, {{"Existing Pavement", ground}});
    EXPECT_NEAR(*crown.findParam("Right Corrected Cross Slope", ParamKind::real).value->get<double>(), 0.1, 1e-7);
    EXPECT_NEAR(*crown.findParam("Left Corrected Cross Slope", ParamKind::real).value->get<double>(), -0.1, 1e-7);
    EXPECT_TRUE(getSlopeCorrections(crown).empty()) << "the marker has nothing to warn of";
}

TEST_F(Overlay, IsLevelledAboveACrownBesideItsOwn) {
    const auto old = RvcDbSurfaceTin::create(drawing, "Old road"); // its crown lies 6 right of the alignment
    const std::vector<CxGePoint3d> roof{{0, -50, 99},   {100, -50, 99}, {0, -6, 100},
                                        {100, -6, 100}, {0, 50, 98.88}, {100, 50, 98.88}};
    open<RvcDbSurfaceTin>(old, Access::write)->editSurface().addPointArray(roof);
    // The hinge lies 5 right of the alignment and the old crown 6, so the highest place is inside
    // the lane. Looking at the lane's ends alone would give -0.02 + 0.12 = 0.10 at the crown, and
    // the courses would be too thin 1 further out.
    const auto lane =
        beside("Subassembly.Overlay_Level_1Lane_1Side", 0, 100,
               {{"Existing Pavement", old}, {"SlopeTolerance", 0.0}, {"LevelDepth", 0.02}, {"OverlayDepth", 0.1}});
    // 1 out lies the old crown at 0; there the overlay is 0.02 + 0.1 higher, and 0.02 more at its own crown
    EXPECT_TRUE(liesAt(lane, "Crown", 0, 0.14));
    EXPECT_EQ(lane.getLinksWithCode("Datum").size(), 1u) << "the road is built on the old one";
}

TEST_F(Overlay, FillsRuts) {
    const auto old =
        RvcDbSurfaceTin::create(drawing, "Old road"); // level, with a rut 0.04 deep 7 right of the alignment
    std::vector<CxGePoint3d> rutted;
    // The same profile at both ends of the road makes the rut run along it, so it crosses the
    // section at any station.
    for (const double x : {0, 100})
        for (const auto& [y, z] : {std::pair{-50, 100.0}, {-8, 100.0}, {-7, 99.96}, {-6, 100.0}, {50, 100.0}})
            rutted.push_back({double(x), double(y), z});
    open<RvcDbSurfaceTin>(old, Access::write)->editSurface().addPointArray(rutted);
    const auto courses = [&](std::string_view className) {
        return beside(className, 0, 100,
                      {{"Existing Pavement", old}, {"Width", 4.0}, {"DefaultSlope", 0.0}, {"LevelDepth", 0.02}});
    };
    const auto area = [](const RvcSubassemblyData& lane, const char* code) {
        return lane.shapeArea(lane.getShapesWithCode(code)[0]);
    };
    const RvcSubassemblyData lane = courses("Subassembly.Overlay_Level_1Lane_1Side");
    // The rut is a triangle 2 wide and 0.04 deep, which adds 0.04 to the even course.
    EXPECT_NEAR(area(lane, "Level"), 4 * 0.02 + 0.04, 1e-7);
    EXPECT_TRUE(lane.attachmentPoint(RvcAssemblyReferencePair::lastPoint)->y == 4)
        << "what follows hangs from the edge";
    const RvcSubassemblyData even =
        beside("Subassembly.Overlay_Level_1Lane_1Side", 0, 100, {{"Existing Pavement", ground}});
    EXPECT_EQ(lane.pointCount(), even.pointCount()) << "solids join neighbouring sections corner by corner";
    const RvcSubassemblyData milled = courses("Subassembly.Overlay_Mill_Level_1Lane_1Side");
    // Milling follows the old surface, so the rut is still there afterwards and the level course
    // has to fill it again.
    EXPECT_NEAR(area(milled, "Mill"), 4 * 0.04, 1e-7) << "as much everywhere";
    EXPECT_NEAR(area(milled, "Level"), 4 * 0.02 + 0.04, 1e-7);
}

TEST_F(Overlay, GoodSlopesStay) {
    const auto crown =
        beside("Subassembly.Overlay_Mill_Level_Crown", 0, 100,
               {{"Existing Pavement", ground}, {"LeftDefaultSlope", -0.1}, {"RightDefaultSlope", 0.102}});
    EXPECT_NEAR(*crown.findParam("Right Corrected Cross Slope", ParamKind::real).value->get<double>(), 0.1, 1e-7);
    EXPECT_NEAR(*crown.findParam("Left Corrected Cross Slope", ParamKind::real).value->get<double>(), -0.1, 1e-7);
    EXPECT_EQ(crown.getShapesWithCode("Mill").size(), 2u);

    // Old and new slopes are equal, so crown and edge need the same height. Such a tie must go to
    // the crown, whatever the last digits of the edge say.
    const auto lane = beside("Subassembly.Overlay_Level_1Lane_1Side", 0, 100.3, // where rounding lifts the edge
                             {{"Existing Pavement", ground}, {"DefaultSlope", 0.1}});
    EXPECT_EQ(lane.findParam("Control Point Index", ParamKind::integer).value->get<int32_t>(), 0)
        << "the crown holds it";
}
