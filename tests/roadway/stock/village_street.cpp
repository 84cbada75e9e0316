/*
 * Checks the parts of a village street: curb and sidewalk by themselves, lanes that widen towards
 * a line, and a whole corridor whose lane may reach over to another part of the road. The single
 * sections come from drawn(). For the corridor tests, layAlong() builds the road first, aimAt()
 * then gives its lane a target, and reportsAt() rebuilds it and counts the warnings in the event
 * log. The road shapes are chosen so that a line beside one part of the road can also be reached
 * from another.
 */
#include "platform/alignments/alignment.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/database.h"
#include "platform/services/event_log.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/region_frequency.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "sample/assembly_builder.h"
#include "tests/roadway/stock/drawn.h"
#include "tests/support/road_lines.h"
#include "tests/support/sample_drawing.h"

#include <numbers>

TEST(CurbAndGutter, StandsBehindItsGutter) {
    // On side 1 the offsets turn negative and the heights stay as they are. The top lies 0.12
    // above the flowline: -0.018 + 0.12 = 0.102.
    const auto curb = drawn("Subassembly.CurbAndGutter", {{"Side", 1}});
    EXPECT_TRUE(liesAt(curb, "Flowline_Gutter", -0.3, -0.018));
    EXPECT_TRUE(liesAt(curb, "Top_Curb", -0.32, 0.102));
    EXPECT_TRUE(liesAt(curb, "Back_Curb", -0.47, 0.102));
    // The area is 0.47 x 0.3, less 0.3 x 0.018 / 2 of the gutter, and above: 0.02 x (0.102 - 0.018) / 2 + 0.15 x 0.102
    EXPECT_NEAR(curb.shapeArea(0), 0.141 - 0.0027 + 0.00084 + 0.0153, 1e-9);
}

TEST(Sidewalk, DrainsTowardsTheRoad) {
    const auto walk = drawn("Subassembly.Sidewalk", {{"Width", 1.5}});
    // The outer edge is the higher one, by 1.5 x 0.02, so water runs back to the road.
    EXPECT_TRUE(liesAt(walk, "Sidewalk_Out", 1.5, 0.03));
    EXPECT_NEAR(walk.shapeArea(0), 0.15, 1e-9);
}

TEST(OffsetTargets, WidenLanesWhereTheyReach) {
    CxDbDatabase drawing;
    const auto add = [&](auto object) { return drawing.add(std::move(object))->objectId(); };
    const auto alignment = add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{100}}}));
    // The street is 4 to 6 wide to the right between stations 0 and 50; to the left it is 3 wide everywhere
    const auto right = add(std::make_unique<RvcDbFeatureLine>(std::vector<CxGePoint3d>{{0, -4, 0}, {50, -6, 0}}));
    const auto left = add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 3}, 0, 0, {{100}}}));
    const auto aimingAt = [](CxDbObjectId id) { return std::vector{TesObjectReference(id)}; };

    const auto crowned = [&](double station) {
        return drawn("Subassembly.CrownedLane", {{"Left Edge", aimingAt(left)}, {"Right Edge", aimingAt(right)}},
                     {.alignment = alignment, .station = station});
    };
    EXPECT_NEAR(crowned(25).point(1)->y, -3, 1e-9);
    // Halfway along the line, between 4 and 6, the edge is 5 away. Offsets to the right are
    // positive here, although y in the drawing is negative there.
    EXPECT_NEAR(crowned(25).point(2)->y, 5, 1e-9);
    EXPECT_NEAR(crowned(75).point(2)->y, 3.5, 1e-9) << "beyond its end the lane has its own width";

    const auto turningLane = drawn("Subassembly.Lane", {{"Lane Edge", aimingAt(right)}},
                                   {.alignment = alignment, .station = 25, .offset = 3.5});
    // The target gives the place of the edge, not the width: the lane begins at 3.5 and the edge
    // lies at 5.
    EXPECT_NEAR(turningLane.point(1)->y, 1.5, 1e-9);

    // A lane does not swing across to a line on the other side
    for (const auto& [side, width] : {std::pair(0, 3.5), {1, -3.0}}) {
        const auto lane = drawn("Subassembly.Lane", {{"Side", side}, {"Lane Edge", aimingAt(left)}},
                                {.alignment = alignment, .station = 25});
        EXPECT_NEAR(lane.point(1)->y, width, 1e-9);
    }

    // The edge lies 5 away, inside of where these subassemblies begin
    for (const auto& [name, target] : {std::pair("Subassembly.Lane", "Lane Edge"),
                                       {"Subassembly.ShoulderWidening", "Shoulder Edge"},
                                       {"Subassembly.Sidewalk", "Sidewalk Edge"}}) {
        // The width stops at 0. With 5 - 7 = -2 the section would be turned inside out.
        const auto folded =
            drawn(name, {{target, aimingAt(right)}}, {.alignment = alignment, .station = 25, .offset = 7});
        EXPECT_EQ(folded.point(1)->y, 0) << name;
    }
}

namespace {

/// A road with a lane on its left, which aims at a line.
struct LaneAimingAtLine : testing::Test {
    // Must run before aimAt(), which needs the region and the lane made here. The one region
    // covers the whole length, so the lane is built on each leg of the road.
    void layAlong(const AlignmentPath& path) {
        const CxDbObjectId road = drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
        const double length = AlignmentCurve(path).length();
        corridor->addBaseline(road);
        corridor->setBaselineProfile(0, addProfile(drawing, road, {{0, 100}, {length, 100}}));
        AssemblyBuilder street(drawing, "Street", {});
        lane = street.addSide(AssemblyBuilder::left, std::array{AssemblyBuilder::Part{"Lane", 0}});
        corridor->insertRegionWithRange(0, street.finish(), {.tangentFrequency = 20, .curveFrequency = 2}, {0, length});
    }
    // Can be called again to give the lane another line; the earlier feature line stays in the
    // drawing.
    void aimAt(const std::vector<CxGePoint3d>& line) {
        const CxDbObjectId edge = drawing.add(std::make_unique<RvcDbFeatureLine>(line))->objectId();
        corridor->setRegionTarget({0, 0, lane, ParamKind::offsetTargets}, "Lane Edge", {edge});
    }
    /// Builds the road. Gives how often the event log says that it reaches over to another part.
    ptrdiff_t reportsAt(std::string_view station) {
        // Messages of earlier builds would be counted too if they stayed in the log.
        eventLog(&drawing).clear();
        corridor->rebuildAll(true);
        return std::ranges::count_if(eventLog(&drawing), [&](const RvcEvent& event) {
            // An empty station matches these messages wherever they were reported.
            return event.message.find("another part of the road at station " + std::string(station)) !=
                   std::string::npos;
        });
    }

    HostedDrawing host;
    CxDbDatabase& drawing = host.drawing;
    // Declared after the host, since it is created in the host's drawing, and therefore closed
    // before the host goes away.
    const Opened<RvcDbCorridor> corridor = drawing.add(std::make_unique<RvcDbCorridor>());
    CxDbObjectId lane;
};

} // namespace

TEST_F(LaneAimingAtLine, IsReportedWhereItMeetsThatThroughAHairpin) {
    constexpr double radius = 40, bend = std::numbers::pi * radius;
    // The road runs east along y = 0, turns left through a half circle and comes back west along y
    // = 80. Left of the first leg and left of the second are both the space between them.
    layAlong({{}, 0, 0, {{200}, {bend, 1 / radius, 1 / radius}, {200}}});
    aimAt({{150, 2 * radius - 5, 0}, {50, 2 * radius - 5, 0}}); // a passing place beside the second leg
    // The line at y = 75 lies 5 from the second leg but 75 from the first. With sections 20 apart,
    // station 60 is the first one beside the line, which spans 50 to 150.
    EXPECT_EQ(reportsAt("0+060.00"), 1) << "for all sections of the first leg together";
    // The region now begins where the second leg does, and from there the lane is just 5 wide.
    corridor->setRegionStartStation(0, 0, 200 + bend, false);
    EXPECT_EQ(reportsAt(""), 0);
}

TEST_F(LaneAimingAtLine, IsNotReportedWhereTheRoadCrossesItself) {
    constexpr double radius = 40, bend = 1.5 * std::numbers::pi * radius;
    // Three quarters of a circle to the right bring the road back northwards along x = 160, where
    // it crosses the first leg. The lane is 4 wide there, so it does not reach over; the road
    // itself does.
    layAlong({{}, 0, 0, {{200}, {bend, -1 / radius, -1 / radius}, {200}}});
    aimAt({{0, 4, 0}, {190, 4, 0}});
    EXPECT_EQ(reportsAt(""), 0);
}

TEST_F(LaneAimingAtLine, CoversATurningCircleWhenThatEndsInItsMiddle) {
    constexpr double radius = 9, start = -2.6;
    // The circle lies around (0, 0) and runs counterclockwise from -2.6 to 2.6 radians, so its
    // left side is the inside. The opening faces west, where the target line comes in.
    layAlong({{radius * std::cos(start), radius * std::sin(start)},
              start + std::numbers::pi / 2,
              0,
              {{-2 * start * radius, 1 / radius, 1 / radius}}});
    aimAt({{-20, 3, 0}, {0, 3, 0}});
    EXPECT_EQ(reportsAt(""), 1) << "the street's axis passes beside the middle";

    // The line now ends exactly in the centre, where lanes from opposite sides meet without
    // passing each other.
    aimAt({{-20, 3, 0}, {-9, 3, 0}, {0, 0, 0}});
    EXPECT_EQ(reportsAt(""), 0);
    const uint32_t top = corridor->addSurface("Top") - 1;
    corridor->addSurfaceCode(top, RvcDbCorridor::SurfaceCodes::ofLinks, "Top", true);
    corridor->addSurfaceExtentsMask("Top", "Edge");
    // The surface was added after the last build, so the corridor must be built again to fill it.
    corridor->rebuildAll(true);
    const auto surface = open<RvcDbSurfaceTin>(corridor->surfaces()[top].surfaceEntityId, Access::read);
    // The farthest of these places, (5, 5), is 7.1 from the centre and thus inside the circle of
    // radius 9. A hole in the middle would leave some of them without an elevation.
    for (double x = 1; x <= 5; ++x)
        for (double y = -5; y <= 5; ++y)
            EXPECT_TRUE(surface->elevationAt({x, y, 0})) << x << " " << y;
}
