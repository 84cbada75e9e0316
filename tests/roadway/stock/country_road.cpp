// The stock subassemblies together, as an assembly applies them.
#include "platform/alignments/alignment.h"
#include "platform/files/environment.h"
#include "platform/files/library_folder.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "platform/surfaces/surface_entity.h"
#include "tests/roadway/assembly/assembly_fixture.h"
#include "tests/support/road_lines.h"

namespace {

/// A crowned road with shoulders, ditches and slopes; flat ground 2 above its profile, which lies level at 10.
struct CountryRoad : AssemblyTest {
    // The member initialisers below have already put the alignment, the profile and the ground
    // into the drawing when this body runs. It chains shoulder, ditch and slope to each edge of
    // the lane and hands the whole structure to the assembly at once.
    CountryRoad() {
        RvcWin32Utils::setEnvironment("INSTALL_DIR", libraryFolder().string());
        RvcAssemblyData structure;
        structure.addGroup("Road");
        lane = add("CrownedLane");
        structure.addSubassembly(lane, "Road");
        // Side 0 is the right, where y grows, and side 1 the left.
        for (const int side : {0, 1}) {
            const CxDbObjectId shoulder = add("ShoulderWidening", side), ditch = add("Ditch", side),
                               slope = slopes[side] = add("DaylightSlope", side);
            using enum RvcAssemblyData::AttachTo;
            // Point 2 of the lane is its right edge and point 1 its left, so the side picks the
            // point.
            structure.attachSubassembly(shoulder, lane, givenPoint, side ? 1 : 2);
            structure.attachSubassembly(ditch, shoulder, givenPoint, 2);
            // The slope hangs on whichever point ends the ditch, so it takes no point number.
            structure.attachSubassembly(slope, ditch, lastPoint);
            for (const CxDbObjectId id : {ditch, slope})
                targets[id].addParam("Ground", ParamKind::surface)->set(ground);
        }
        open<RvcDbAssembly>(assemblyId, Access::write)->setAssemblyData(structure);
    }
    // Only creates the subassembly in the drawing; it joins a section once its id is added or
    // attached to the assembly.
    CxDbObjectId add(const std::string& className, int side = 0) {
        const std::string library = (libraryFolder() / "VTRStockSubassemblies.dll").string();
        const CxDbObjectId id =
            RvcDbSubassembly::createInDatabase("Subassembly." + className, library, "", "", &drawing);
        open<RvcDbSubassembly>(id, Access::write)->setSide(SubassemblySide(side));
        return id;
    }
    /// The section that the assembly gives along one of its baselines, in the coordinates of the assembly.
    RvcRoadwayStateData applied(const std::string& baseline = "") {
        RvcImpRoadwayState& state = prepareState();
        state.context.alignmentId = state.context.baselineAlignmentId = alignment;
        state.context.profileId = profile;
        state.context.station = 100;
        RvcSubassemblyRunStatus status;
        open<RvcDbAssembly>(assemblyId, Access::read)
            ->applyAtStation({.station = 100,
                              .alignmentId = alignment,
                              .profileId = profile,
                              .targets = targets,
                              .baselineName = baseline},
                             status);
        // A copy, so the transformation leaves the state as the run filled it, and a section that
        // a test holds is kept apart from the next run.
        RvcRoadwayStateData result = state.data;
        EXPECT_TRUE(result.transformAllSubassemblies());
        return result;
    }

    /// Adds a level surface, named after its height.
    CxDbObjectId addSurface(double height) {
        const CxDbObjectId surface = RvcDbSurfaceTin::create(drawing, std::to_string(height));
        const std::vector<CxGePoint3d> corners{
            {0, -50, height}, {200, -50, height}, {200, 50, height}, {0, 50, height}};
        open<RvcDbSurfaceTin>(surface, Access::write)->editSurface().addPointArray(corners);
        return surface;
    }

    // The order of these members matters: they are initialised as declared, and the profile needs
    // the id of the alignment.
    CxDbObjectId alignment = addStraight(drawing, {0, 0}, 200);
    CxDbObjectId profile = addProfile(drawing, alignment, {{0, 10}, {200, 10}});
    CxDbObjectId ground = addSurface(12);
    CxDbObjectId lane, slopes[2];
    // Keyed by subassembly. They are passed on as they stand when applied() is called, so a test
    // changes them before that.
    ApplyRequest::Targets targets;
};

} // namespace

TEST_F(CountryRoad, ReachesTheGroundOnBothSides) {
    const RvcRoadwayStateData road = applied();
    EXPECT_TRUE(eventLog(&drawing).empty());
    for (const int side : {0, 1}) {
        const RvcSubassemblyData& slope = *road.getSubassemblyData(slopes[side]);
        ASSERT_EQ(slope.pointCount(), 2u);
        EXPECT_NEAR(slope.point(1)->z, 2, 1e-6) << "the ground";
        // The slope runs 2 out for each 1 it climbs, towards positive y on the right and negative
        // y on the left. From a start at -0.5 it would climb 2.5 and end 5 further out.
        EXPECT_NEAR(slope.point(1)->y - slope.point(0)->y, (side ? -2 : 2) * (2 - slope.point(0)->z), 1e-6);
    }
}

TEST_F(CountryRoad, IsBuiltInItsOwnDrawingWhicheverIsTheWorkingOne) {
    const RvcRoadwayStateData road = applied();
    CxDbDatabase other;
    // Declared after the drawing it points to, so that it is destroyed before it. The section to
    // compare with was taken before this switch.
    const WorkingDatabase elsewhere(&other);
    std::string before, after;
    other.writeBytes(before);
    EXPECT_EQ(applied().getExtents(), road.getExtents());
    other.writeBytes(after);
    // Compared outside the macro, so that a failure does not print two whole drawings.
    EXPECT_TRUE(after == before);
    EXPECT_TRUE(RvcDbRoadwayState::getRoadwayState(&other)->imp().data.records().empty());
    EXPECT_TRUE(eventLog(&other).empty());
}

TEST_F(CountryRoad, TurnsAboutItsRightEdge) {
    // The left lane rises outwards by 0.04 and the right one falls by as much, so both lie in one
    // plane.
    open<RvcDbAlignment>(alignment, Access::write)
        ->setSuperelevation({.stations = {{0, 1, {.outsideLane = 0.04}, {.outsideLane = -0.04}}},
                             .mode = AxisOfRotation::rightEdge,
                             .road = AxisOfRotation::undivided,
                             .shape = AxisOfRotation::plane});
    const RvcRoadwayStateData road = applied();
    const RvcSubassemblyData& section = *road.getSubassemblyData(lane);
    EXPECT_NEAR(section.point(2)->z, 0, 1e-9) << "the right edge lies on the profile";
    // The two lanes are 7 wide together, and 7 * 0.04 = 0.28 from edge to edge.
    EXPECT_NEAR(section.point(1)->z, 0.28, 1e-9);
}

TEST_F(CountryRoad, LiesAsHighAsItsEdgeWhateverItTurnsAbout) {
    const CxDbObjectId single = add("Lane"), edge = addProfile(drawing, alignment, {{0, 10.5}, {200, 10.5}});
    RvcAssemblyData structure;
    structure.addGroup("Road");
    structure.addSubassembly(single, "Road");
    // Replaces the structure from the fixture, so the section holds this one lane.
    open<RvcDbAssembly>(assemblyId, Access::write)->setAssemblyData(structure);
    targets[single]
        .addParam("Lane Edge Elevation", ParamKind::elevationTargets)
        ->set(std::vector<TesObjectReference>{edge});
    open<RvcDbAlignment>(alignment, Access::write)
        ->setSuperelevation(
            {.stations = {{0, 0, {.outsideLane = 0.04}, {.outsideLane = -0.04}}}, .mode = AxisOfRotation::rightEdge});
    // The edge profile lies at 10.5 and the baseline at 10, which leaves 0.5 whatever the slope of
    // 0.04 would give.
    EXPECT_NEAR(applied().getPoint(single, 1)->z, 0.5, 1e-9);
    EXPECT_TRUE(eventLog(&drawing).empty()) << "it does not lack an axis";
}

TEST_F(CountryRoad, RoadwayOfADividedRoadTurnsAboutItsCrown) {
    open<RvcDbAlignment>(alignment, Access::write)
        ->setSuperelevation({.stations = {{0, 0, {.outsideLane = 0.05}, {.outsideLane = -0.05}}},
                             .mode = AxisOfRotation::centreOfEachRoadway,
                             .road = AxisOfRotation::divided});
    // Unequal lanes move the middle of the section away from the crown, so a crown at 0 shows
    // which of the two is the axis.
    open<RvcDbSubassembly>(lane, Access::write)->setDoubleParam("RightLaneWidth", 7);
    open<RvcDbAssembly>(assemblyId, Access::write)->addGroup("Other roadway");
    EXPECT_NEAR(applied().getSubassemblyData(lane)->point(0)->z, 0, 1e-9);
}

TEST_F(CountryRoad, RoadwayBesideItHasACrownOfItsOwn) {
    const CxDbObjectId beside = add("Lane");
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
    assembly->addOffsetBaseline("Beside", 20, 0);
    assembly->addSubassembly(beside, assembly->addGroup("Right", "Beside"), "Beside");
    // The whole list is compared, so a further code on this point would fail too.
    EXPECT_EQ(applied("Beside").getPoint(beside, 0)->codes, CodeList{"Crown"});
}

// A cut through rock has more points before its end than a plain one, and a fill has fewer.
TEST_F(CountryRoad, PathBeginsAtTheEndOfTheSlopeHoweverThatRuns) {
    const CxDbObjectId slope = add("DaylightRockCut"), path = add("Sidewalk");
    {
        const auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
        assembly->addSubassembly(slope, assembly->addGroup("Slope"));
        // The 4 below is a point number in the layout of the slope, so the slope is laid out
        // before the path is attached.
        assembly->updateSubassemblyLayouts();
        assembly->attachSubassembly(path, slope, RvcDbAssembly::AttachTo::givenPoint, 4);
    }
    // Applies the road over a new ground and a new rock surface, checks that the path starts at
    // the daylight point, and returns the number of points in the slope.
    const auto pathAt = [&](double groundHeight, double rockHeight) {
        targets[slope].addParam("Ground", ParamKind::surface)->set(addSurface(groundHeight));
        targets[slope].addParam("Rock", ParamKind::surface)->set(addSurface(rockHeight));
        const RvcRoadwayStateData road = applied();
        const RvcSubassemblyData& section = *road.getSubassemblyData(slope);
        EXPECT_EQ(road.getPoint(path, 0)->position(),
                  section.point(section.getPointsWithCode("Daylight").at(0))->position());
        return section.pointCount();
    };
    // Ground 3 above the profile and rock 5 below it: a cut through soil alone.
    EXPECT_EQ(pathAt(13, 5), 6u);
    // Rock 1 above the profile adds two points to the cut.
    EXPECT_EQ(pathAt(15, 11), 8u);
    // Ground 2 below the profile gives a fill. With 3 points it has no point 4, so the path cannot
    // be following the bare number.
    EXPECT_EQ(pathAt(8, 4), 3u);
}

TEST_F(CountryRoad, DrainStaysUnderTheEdgeOfTheLaneWhenALayerGoes) {
    const CxDbObjectId road = add("Lane"), drain = add("TrenchPipe2");
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
    assembly->addSubassembly(road, assembly->addGroup("Lane"));
    assembly->updateSubassemblyLayouts();
    // Read after the layouts are updated, because the number of the bottom edge point is looked up
    // in it.
    const RvcSubassemblyData layout = open<RvcDbSubassembly>(road, Access::read)->subassemblyData();
    assembly->attachSubassembly(drain, road, RvcDbAssembly::AttachTo::givenPoint,
                                layout.getPointsWithCode("ETW_Sub").at(0));
    assembly->updateSubassemblyLayouts();
    // The four layers at their initial thicknesses, 0.62 in all.
    const double depth = 0.04 + 0.08 + 0.2 + 0.3;
    const auto expectDepth = [&](const char* layer, double thickness, double expected) {
        open<RvcDbSubassembly>(road, Access::write)->setDoubleParam(layer, thickness);
        // The drain moves only with a new layout, so this comes before its location is read.
        assembly->updateSubassemblyLayouts();
        const CxGePoint3d place = open<RvcDbSubassembly>(drain, Access::read)->location();
        // The edge lies 3.5 out and 0.07 down, a fall of 0.02 on each unit; the layers come below
        // that.
        EXPECT_TRUE(place.isEqualTo(assembly->location() + CxGeVector3d{3.5, -0.07 - expected, 0}))
            << layer << thickness;
    };
    expectDepth("Pave2Depth", 0, depth - 0.08);
    // The changes add up: the second pavement layer is still at 0, so 0.62 - 0.08 - 0.3 = 0.24
    // remains.
    expectDepth("SubBaseDepth", 0, depth - 0.08 - 0.3);
    // With the layer back, the drain must return to 0.54, so losing a layer has not cost it its
    // point.
    expectDepth("SubBaseDepth", 0.3, depth - 0.08);
}
