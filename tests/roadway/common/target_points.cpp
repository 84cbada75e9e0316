/*
 * Points, offsets and elevations on target lines are found straight across a road at a station,
 * and one of several targets is chosen by distance or slope. The fixture provides a road along the
 * x axis, so a station equals x and an offset to the right equals -y. The tests go from single
 * lines through curb returns and attached drawings to the choice between several. Results may be
 * remembered for the length of a rebuild, which calls for an explicit reset when a target changes.
 */
#include "roadway/common/target_points.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/curb_return.h"
#include "platform/common/usage.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/profiles/profile.h"
#include "roadway/module/host_program.h"
#include "roadway/subassembly/run/target_choice.h"
#include "tests/support/road_lines.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// A road to the east from the origin, 100 long, with lines beside it.
struct Targets : testing::Test {
    // Members are destroyed in reverse order, so the module stays loaded until the drawing is
    // gone.
    const LoadedModule module;
    CxDbDatabase drawing;
    // Has to follow the drawing, because its initializer already adds to it.
    const CxDbObjectId road = alignment({{0, 0}, 0, 0, {{100}}});

    CxDbObjectId alignment(const AlignmentPath& path) {
        return drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
    }
    /// Adds a line along the road, at this offset; it ends at x = 50.
    CxDbObjectId line(double offset, double elevation) {
        // The offset changes its sign because the right side of an eastward road has negative y.
        return drawing
            .add(std::make_unique<CxDb3dPolyline>(CxGePoint3dArray{{0, -offset, elevation}, {50, -offset, elevation}}))
            ->objectId();
    }
    static TargetList listOf(std::initializer_list<CxDbObjectId> ids) {
        TargetList list;
        for (const CxDbObjectId id : ids)
            list.emplace_back(id);
        return list;
    }
};

} // namespace

TEST_F(Targets, AreMetStraightAcrossTheRoad) {
    const CxDbObjectId right = line(5, 7);
    const struct {
        double station, offset;
        AlignmentSide side;
        Crvx::ErrorStatus status;
    } cases[] = {
        {20, 0, AlignmentSide::bothSides, Crvx::eOk},
        {20, 0, AlignmentSide::right, Crvx::eOk},
        {20, 0, AlignmentSide::left, Crvx::eInvalidInput},
        {20, 8, AlignmentSide::left, Crvx::eOk}, // from beyond it
        {80, 0, AlignmentSide::bothSides, Crvx::eInvalidInput},
    };
    for (const auto& each : cases) {
        // The search starts at the given offset and goes to the given side. From offset 8 the line
        // at 5 lies to the left, although it is to the right of the road; station 80 is past its
        // end at x = 50.
        const TargetPoint found = closestPointOnTarget(right, {road, each.station}, each.offset, each.side);
        EXPECT_EQ(found.status, each.status) << each.station << " " << each.offset;
        if (found.status != Crvx::eOk) continue;
        EXPECT_TRUE(found.point.isEqualTo({each.station, -5, 7}, 1e-9));
    }
    // An object that is no line and a missing road are told apart by their status.
    EXPECT_EQ(closestPointOnTarget(drawing.currentLayer(), {road, 20}, 0).status, Crvx::eInvalidInput);
    EXPECT_EQ(closestPointOnTarget(right, {{}, 20}, 0).status, Crvx::eNullId);
    // The side is no strict limit here: the line is found to the right although the left was asked
    // for. The sign tells where it is, negative for left.
    EXPECT_NEAR(signedOffsetToTarget(right, road, 20, AlignmentSide::left)->offset, 5, 1e-9) << "on the other side";
    EXPECT_NEAR(signedOffsetToTarget(line(-5, 7), road, 20)->offset, -5, 1e-9);
    EXPECT_FALSE(signedOffsetToTarget(right, road, 80));
}

// Beyond the corner a curb return runs along the side road, whose lane widens there: the way to it lies before the
// road.
TEST_F(Targets, ACurbReturnIsMetOnlyAsFarAsItBelongsToTheRoad) {
    // Makes a lane edge that follows its parent road at a fixed offset; -4 is 4 to the left.
    const auto edgeOf = [&](CxDbObjectId parent, double offset) {
        return createOffsetAlignment({{}, {parent, offset, {0, 0, true, true}}});
    };
    // Runs north and crosses the road at x = 60, which is its own station 50.
    const CxDbObjectId side = addStraight(drawing, {60, -50}, 150, std::numbers::pi / 2);
    // The widened edge lies 8 to the left of the side road, at x = 52, and returns to x = 56 over
    // the transition. A line straight across the road at x = 54 therefore does hit it, farther up
    // the side road.
    const CurbReturnLane widened{.widening = true, .widenedOffset = 8, .segmentLength = 20, .transitionLength = 15};
    const CxDbObjectId curbReturn =
        drawing
            .add(makeCurbReturn(
                {road, side, edgeOf(road, -4), edgeOf(side, -4), {60, 0, 0}, {.radius = 10, .outgoing = widened}}))
            ->objectId();
    const auto met = [&](CxDbObjectId from, double station) {
        return closestPointOnTarget(curbReturn, {from, station}, 0, AlignmentSide::left).status == Crvx::eOk;
    };
    EXPECT_TRUE(met(road, 45)) << "in the corner";
    // The hit at x = 54 belongs to the side road's lane and must not be taken as an edge of this
    // road.
    EXPECT_FALSE(met(road, 54));
    // Seen from the side road, 30 past the crossing, the same lane is a proper target.
    EXPECT_TRUE(met(side, 50 + 30));
    // The limit applies to the two parent roads only; from another line at the same place the hit
    // counts.
    EXPECT_TRUE(met(addStraight(drawing, {0, 0}, 100), 54)) << "a line that is neither of the two roads";
}

TEST_F(Targets, AreRememberedForTheLengthOfARebuild) {
    const CxDbObjectId id = line(5, 7);
    // Reads a running count of the temporary alignments built, so the test can tell a remembered
    // one from a new one.
    const auto built = [] { return usageOf(UsageGroup::rebuild, 11); };
    const int64_t before = built();
    {
        const RvcGlobalCacheScope outer;
        const auto first = getTemporaryAlignment(id);
        {
            const RvcGlobalCacheScope inner;
            EXPECT_EQ(getTemporaryAlignment(id), first);
        }
        // The end of an inner scope must not drop what the outer one remembers.
        EXPECT_EQ(getTemporaryAlignment(id), first);
        EXPECT_NEAR(first->endStation(), 50, 1e-9);

        EXPECT_EQ(closestPointOnTargetCached(id, {road, 20}, 0).status, Crvx::eOk);
        // The erased line is still answered from memory. Whoever changes a target during a rebuild
        // has to call forgetTargets, or the old point stays in use.
        open<CxDb3dPolyline>(id, Access::write)->erase();
        EXPECT_EQ(closestPointOnTargetCached(id, {road, 20}, 0).status, Crvx::eOk);
        forgetTargets();
        EXPECT_NE(closestPointOnTargetCached(id, {road, 20}, 0).status, Crvx::eOk);
    }
    // Covers both scopes and the cached searches: one alignment was built for all of them.
    EXPECT_EQ(built(), before + 1);
    EXPECT_FALSE(getTemporaryAlignment(road)) << "an alignment needs none";
}

// The profile runs beside the road only as it is inserted: against the road, and at half its size.
TEST_F(Targets, ProfilesInAttachedDrawingsAreMetWhereTheyAreShown) {
    const ScratchFolder folder;
    const std::string plan = (folder / "Plan.dwg").text();
    CxDbDatabase source;
    const CxDbObjectId beside = addStraight(source, {0, 0}, 200);
    const CxDbObjectId profile = addProfile(source, beside, {{0, 20}, {200, 40}});
    // The plan has to be on disk before it is attached, because it is attached by its path.
    ASSERT_EQ(source.save(plan), Crvx::eOk);
    // The factors apply from right to left: halve, turn by 180 degrees, then move. A source point
    // (x, 0, z) arrives at (100 - x / 2, -30, z / 2 + 3), so station 150 of the source appears at
    // x = 25.
    const CxGeMatrix3d placement = CxGeMatrix3d::translation({100, -30, 3}) *
                                   CxGeMatrix3d::rotation(std::numbers::pi, {0, 0, 1}) * CxGeMatrix3d::scaling(0.5);
    const CxDbObjectId insert =
        drawing.add(std::make_unique<BlockReference>(attachDrawing(drawing, plan), placement))->objectId();

    const TargetValue elevation = targetElevationAtStation({profile, insert}, {road, 25}); // its own station is 150
    ASSERT_EQ(elevation.status, Crvx::eOk);
    // The profile has 20 + 150 * 0.1 = 35 at its own station 150. Shown at half size and raised by
    // 3, that is 20.5.
    EXPECT_NEAR(elevation.value, 35 * 0.5 + 3, 1e-9);

    RvcCurrentRoadwayState context;
    context.alignmentId = road;
    context.station = 25;
    const TargetList targets{{profile, insert}, line(40, 7)};
    EXPECT_EQ(chooseTargetAtStation(targets, context, SubassemblySide::right, TargetSelection::nearest),
              TargetList{targets[0]});
}

TEST_F(Targets, OneOfSeveralIsChosenByDistance) {
    const CxDbObjectId middle = line(5, 0), near = line(2, 0), far = line(8, 0), left = line(-1, 0);
    RvcCurrentRoadwayState context;
    context.alignmentId = road;
    context.station = 20;
    const auto choose = [&](std::initializer_list<CxDbObjectId> ids, bool bySide, TargetSelection selection,
                            SubassemblySide side = SubassemblySide::right) {
        const TargetList chosen = chooseTargetByDistance(listOf(ids), context, side, bySide, selection);
        // Anything but exactly one chosen target becomes a null id, which no expectation below
        // accepts.
        return chosen.size() == 1 ? chosen[0].id() : CxDbObjectId();
    };
    // By distance, the standard choice is the nearest: 2 against 5 and 8.
    EXPECT_EQ(choose({middle, near, far}, false, TargetSelection::standard), near);
    EXPECT_EQ(choose({middle, near, far}, false, TargetSelection::farthest), far);
    EXPECT_EQ(choose({middle, near, left}, false, TargetSelection::nearest), left);
    EXPECT_EQ(choose({middle, near, left}, true, TargetSelection::nearest), near);
    EXPECT_EQ(choose({middle, near, left}, true, TargetSelection::nearest, SubassemblySide::left), left);
    // A hook leads around the other lines, and back near the road
    const CxDbObjectId hook = drawing
                                  .add(std::make_unique<CxDb3dPolyline>(
                                      CxGePoint3dArray{{0, -12, 0}, {60, -12, 0}, {60, -1.5, 0}, {0, -1.5, 0}}))
                                  ->objectId();
    // The hook crosses the station at offsets 12 and 1.5. The nearer crossing counts, and 1.5
    // beats 2.
    EXPECT_EQ(choose({far, near, middle, hook}, true, TargetSelection::nearest), hook);
    EXPECT_EQ(choose({hook, near, middle, far}, true, TargetSelection::farthest), far) << "its near side counts";
    // A difference of 1e-9 counts as equal, and the first in the list wins. Trying both signs and
    // both selections keeps rounding from deciding.
    for (const double rounding : {-1e-9, 1e-9})
        for (const TargetSelection each : {TargetSelection::nearest, TargetSelection::farthest})
            EXPECT_EQ(choose({middle, line(5 + rounding, 0)}, true, each), middle) << "both are equally far away";
    context.station = 80; // none of them reaches so far
    // With no distance to compare, the first of the list is returned rather than nothing.
    EXPECT_EQ(choose({middle, near}, false, TargetSelection::nearest), middle);
}

TEST_F(Targets, OneOfSeveralIsChosenByTheSlopeThatLeadsThere) {
    const CxDbObjectId flat = line(10, 1), steep = line(2, 1);
    // Lies 4 to the right of the road and has its own stations from 500 on, so that mixing up the
    // two kinds of station shows.
    const CxDbObjectId beside = alignment({{0, -4}, 0, 500, {{100}}});
    const CxDbObjectId profile = addProfile(drawing, beside, {{500, 8}, {600, 10}});
    // Road station 50 is 550 on the other alignment, halfway between 8 and 10.
    EXPECT_NEAR(targetElevationAtStation(profile, {road, 50}).value, 9, 1e-9);
    EXPECT_NEAR(targetElevationAtStation(profile, {road, 50}, AlignmentSide::left).value, 9, 1e-9);
    // An alignment without a profile has no elevation to give.
    EXPECT_NE(targetElevationAtStation(beside, {road, 50}).status, Crvx::eOk);

    RvcCurrentRoadwayState context;
    context.alignmentId = road;
    context.station = 20;
    const auto choose = [&](TargetSelection selection) {
        return chooseTargetAtStation(listOf({steep, flat, profile}), context, SubassemblySide::right, selection)
            .at(0)
            .id();
    };
    // At station 20 the profile is at 8 + 20 * 0.02 = 8.4. Starting from offset and elevation 0,
    // the slopes are 1 / 10 = 0.1 for flat, 1 / 2 = 0.5 for steep and 8.4 / 4 = 2.1 for the
    // profile. The standard choice takes the gentlest.
    EXPECT_EQ(choose(TargetSelection::standard), flat);
    EXPECT_EQ(choose(TargetSelection::steepest), profile);
    EXPECT_EQ(choose(TargetSelection::nearest), steep);
    // Farthest and nearest go by offset alone: 10 for flat, 4 for the profile and 2 for steep.
    EXPECT_EQ(choose(TargetSelection::farthest), flat);
    EXPECT_EQ(chooseTargetAtStation(listOf({steep, line(2 - 1e-9, 7)}), context, SubassemblySide::right,
                                    TargetSelection::nearest),
              listOf({steep}))
        << "both are equally far away";

    // One line leads around the road: low and near on the left, high and far on the right
    const CxDbObjectId around =
        drawing.add(std::make_unique<CxDb3dPolyline>(CxGePoint3dArray{{0, 1, 1}, {50, 1, 1}, {50, -9, 9}, {0, -9, 9}}))
            ->objectId();
    // Asks for one side at a time. The line around the road is 1 away on the left but 9 on the
    // right.
    const auto nearest = [&](SubassemblySide side) {
        return chooseTargetAtStation(listOf({steep, around}), context, side, TargetSelection::nearest).at(0).id();
    };
    EXPECT_EQ(nearest(SubassemblySide::left), around);
    // On the right its crossing at 9 counts, so steep wins with 2. Taking the nearest crossing of
    // either side would choose wrongly.
    EXPECT_EQ(nearest(SubassemblySide::right), steep);
    // With both lines on the right, nothing is chosen for the left, so the caller must expect an
    // empty list. The choice by distance above falls back to the first target instead.
    EXPECT_TRUE(chooseTargetAtStation(listOf({steep, flat}), context, SubassemblySide::left, {}).empty());
}
