/*
 * Runs four lanes at station 100 of a superelevated alignment and checks how far each side is
 * lifted so that the chosen axis comes to lie on the profile. The road first runs at the height of
 * the profile, and subassemblies run again once they are lifted. apply() sets the superelevation,
 * runs the station and returns the roadway state, where elevationOffset() tells the lift. The
 * lanes note the elevation of each run in `elevations`.
 */
#include "roadway/assembly/axis_of_rotation.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "tests/roadway/assembly/assembly_fixture.h"
#include "tests/support/road_lines.h"

namespace {

/// Two lanes of 3 and 2 on each side that lean by 4 % to the right, as in a curve to the right.
struct AxisOfRotationTest : AssemblyTest {
    CxDbObjectId alignment = addStraight(drawing, {0, 0}, 200);
    // Level at 10, so differences in height come from the lanes alone.
    CxDbObjectId profile = addProfile(drawing, alignment, {{0, 10}, {200, 10}});
    CxDbObjectId right, farRight, left, farLeft;
    std::map<CxDbObjectId, std::vector<double>> elevations; // at which each has run

    AxisOfRotationTest() {
        RvcAssemblyData structure;
        structure.addGroup("Right");
        structure.addGroup("Left");
        const auto addLane = [&](const char* group, double width, CxDbObjectId from) {
            const CxDbObjectId id = addSubassembly("Lane", lane(width));
            // A null id starts the group; otherwise the lane hangs from the end of another, and
            // `group` isn't used.
            if (from.isNull())
                structure.addSubassembly(id, group);
            else
                structure.attachSubassembly(id, from, RvcAssemblyData::AttachTo::lastPoint);
            return id;
        };
        right = addLane("Right", 3, {});
        farRight = addLane("Right", 2, right);
        left = addLane("Left", -3, {});
        farLeft = addLane("Left", -2, left);
        open<RvcDbAssembly>(assemblyId, Access::write)->setAssemblyData(structure);
    }
    CodedSubassembly::Code lane(double width) {
        return [this, width](RvcImpRoadwayState& state, RvcSubassemblyData& section) {
            elevations[state.context.subassemblyId].push_back(state.context.elevation);
            section.addPoint(0, 0);
            // The width keeps its sign: 5 out, the right lanes have fallen to -0.2 and the left
            // ones have risen to +0.2.
            section.addPoint(width, width * -0.04);
            // The slopes of a later test set neither flag, but are lifted with the lane they hang
            // from.
            state.context.axisOfRotation.isSet = state.context.axisOfRotation.hasPivot = true;
        };
    }
    RvcImpRoadwayState& apply(int mode, uint32_t road = AxisOfRotation::undivided, bool suppress = false) {
        open<RvcDbAlignment>(alignment, Access::write)
            ->setSuperelevation({.stations = {{0, 1, {0, 0, 0.04, 0.04}, {0, 0, -0.04, -0.04}}},
                                 .mode = mode,
                                 .road = road,
                                 .shape = AxisOfRotation::plane});
        // Data, status and log start empty, so what a test finds there comes from this run. The
        // reference leads to the drawing's own state, which the next apply() fills anew.
        RvcImpRoadwayState& state = prepareState();
        RvcSubassemblyRunStatus status;
        eventLog(&drawing).clear();
        open<RvcDbAssembly>(assemblyId, Access::read)
            ->applyAtStation({.station = 100,
                              .alignmentId = alignment,
                              .profileId = profile,
                              .targets = noTargets,
                              .suppressAxisOfRotation = suppress},
                             status);
        return state;
    }
};

} // namespace

TEST_F(AxisOfRotationTest, LiftsTheRoadUntilItsAxisLiesOnTheProfile) {
    using Axis = AxisOfRotation;
    // The right edge lies at -0.2 and takes +0.2 to reach the profile; an undivided road moves as
    // a whole. In a curve to the right the inner edge is the right one. Divided, each side has its
    // own lift: the middle of the right roadway is at -0.1 and gets +0.1, that of the left at +0.1
    // and gets -0.1.
    const struct {
        int mode;
        uint32_t road;
        double right, left;
    } cases[] = {
        {Axis::centre, Axis::undivided, 0, 0},
        {Axis::leftEdge, Axis::undivided, -0.2, -0.2}, // 5 x 4 % above the baseline
        {Axis::rightEdge, Axis::undivided, 0.2, 0.2},
        {Axis::innerEdge, Axis::undivided, 0.2, 0.2},
        {Axis::outerEdge, Axis::undivided, -0.2, -0.2},
        {Axis::centreOfEachRoadway, Axis::undivided, 0, 0}, // only for divided roads
        {Axis::centreOfEachRoadway, Axis::divided, 0.1, -0.1},
        {Axis::innerEdge, Axis::divided, 0.2, 0}, // the edge at the baseline
        {Axis::unusable, Axis::undivided, 0, 0},
    };
    for (const auto& [mode, road, onRight, onLeft] : cases) {
        const RvcImpRoadwayState& state = apply(mode, road);
        for (const CxDbObjectId id : {right, farRight})
            EXPECT_NEAR(state.data.getSubassemblyData(id)->elevationOffset(), onRight, 1e-12) << mode;
        for (const CxDbObjectId id : {left, farLeft})
            EXPECT_NEAR(state.data.getSubassemblyData(id)->elevationOffset(), onLeft, 1e-12) << mode;
        // Doing without a lift is no failure: even the unusable mode logs nothing.
        EXPECT_TRUE(eventLog(&drawing).empty()) << mode;
    }
}

TEST_F(AxisOfRotationTest, LiftedSubassembliesRunAgainWhereTheyLie) {
    apply(AxisOfRotation::rightEdge);
    ASSERT_EQ(elevations[farRight].size(), 2);
    // The outer lane starts 3 out, at 10 - 3 x 0.04 = 9.88, and runs a second time at 10.08.
    EXPECT_NEAR(elevations[farRight][0], 10 - 0.12, 1e-12);
    EXPECT_NEAR(elevations[farRight][1], 10 - 0.12 + 0.2, 1e-12);
    EXPECT_TRUE(eventLog(&drawing).empty());
}

TEST_F(AxisOfRotationTest, DrawsWhatSuitsTheLiftedRoad) {
    RvcAssemblyData structure = open<RvcDbAssembly>(assemblyId, Access::read)->getAssemblyData();
    const auto attach = [&](CxDbObjectId from, CodedSubassembly::Code code) {
        const CxDbObjectId id = addSubassembly("Slope", std::move(code));
        structure.attachSubassembly(id, from, RvcAssemblyData::AttachTo::lastPoint);
        return id;
    };
    CxDbObjectId slopes[2];
    for (const bool isForHighRoads : {false, true}) {
        const CxDbObjectId condition = attach(farRight, [=](auto& state, auto& section) {
            // The threshold lies between the two heights of the road's edge, 9.8 and 10, so the
            // two conditions swap their answers between the passes.
            const bool isHigh = state.context.elevation > 9.9;
            // A condition draws nothing; it only stops what hangs from it when the height doesn't
            // suit.
            if (isHigh != isForHighRoads) section.setRunStatus({RvcSubassemblyRunStatus::stopDependents});
        });
        slopes[isForHighRoads] = attach(condition, [](auto&, auto& section) { section.addPoint(0, 0); });
    }
    open<RvcDbAssembly>(assemblyId, Access::write)->setAssemblyData(structure);

    const RvcImpRoadwayState& state = apply(AxisOfRotation::rightEdge); // from 9.8 to 10
    // The slope for low roads suits the first pass only, and no points of it may remain after the
    // second.
    EXPECT_EQ(state.data.getSubassemblyData(slopes[false])->pointCount(), 0);
    EXPECT_EQ(state.data.getSubassemblyData(slopes[true])->pointCount(), 1);
    for (const CxDbObjectId slope : slopes) // the road goes over from one to the other where they hang
        EXPECT_NEAR(state.data.getSubassemblyData(slope)->elevationOffset(), 0.2, 1e-12);
}

TEST_F(AxisOfRotationTest, ADividedRoadNeedsAGroupForEachRoadway) {
    RvcAssemblyData structure;
    structure.addGroup("Road");
    structure.addSubassembly(right, "Road");
    open<RvcDbAssembly>(assemblyId, Access::write)->setAssemblyData(structure);
    // One group can't stand for two roadways: nothing is lifted and the log gets one entry.
    const RvcImpRoadwayState& state = apply(AxisOfRotation::centreOfEachRoadway, AxisOfRotation::divided);
    EXPECT_EQ(state.data.getSubassemblyData(right)->elevationOffset(), 0);
    EXPECT_EQ(eventLog(&drawing).size(), 1);
}

TEST_F(AxisOfRotationTest, SuppressingItIsSaid) {
    const RvcImpRoadwayState& state = apply(AxisOfRotation::rightEdge, AxisOfRotation::undivided, true);
    // Without the suppression this mode would lift the lane by 0.2, as in the table above.
    EXPECT_EQ(state.data.getSubassemblyData(right)->elevationOffset(), 0);
    ASSERT_EQ(eventLog(&drawing).size(), 1);
    EXPECT_EQ(eventLog(&drawing)[0].message, "The axis of rotation is not used at station 0+100.00 of \"\" (corridor "
                                             "\"\"), because the assembly has offsets.");
}
