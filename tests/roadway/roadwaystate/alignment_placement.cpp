/*
 * Checks how a result drawn in station, offset and elevation gets its place in the drawing from an
 * alignment and a profile. The tests start from the fixture's one section at station 20 and follow
 * its outer point. transformToAlignment rewrites the points themselves, so a second placement
 * needs a new or copied result; a reader works out the same place and leaves the points alone.
 */
#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/roadwaystate/state_data_reader.h"
#include "tests/support/road_lines.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// A road to the north from (1000, 0), rising from 50 by one in a hundred.
struct AlignmentPlacement : testing::Test {
    CxDbDatabase drawing;
    const CxDbObjectId alignment = addStraight(drawing, {1000, 0}, 100, std::numbers::pi / 2);
    const CxDbObjectId profile = addProfile(drawing, alignment, {{0, 50}, {100, 51}});
    const CxDbObjectId lane = drawing.add(std::make_unique<CxDbObject>())->objectId();
    // Must stay behind lane: members are initialised in the order of their declaration, and
    // applied() reads lane.
    RvcRoadwayStateData result = applied();

    /// One subassembly at station 20, its inner point 0.5 to the right, its outer point 3 further on.
    RvcRoadwayStateData applied() {
        RvcAssemblyData assembly;
        assembly.addGroup("Right");
        assembly.addSubassembly(lane, "Right");
        assembly.setSubassemblyEntry(lane, {.offset = 0.5, .subassembly = RvcObjectReference(lane)});
        RvcRoadwayStateData result;
        result.setAssemblyData(assembly);
        RvcSubassemblyData& section = result.provideSubassemblyData(lane);
        // The points do not hold the entry's 0.5; the placement adds it, so the outer one comes to
        // lie at 3.5.
        section.addPoint(20, 0, 0, "In");
        section.addPoint(20, 3, -0.25, "Out");
        return result;
    }
    CxGePoint3d outer() const { return result.getPoint(lane, 1)->position(); }
};

void expectNear(const CxGePoint3d& point, const CxGePoint3d& expected) {
    EXPECT_LT(point.distanceTo(expected), 1e-9) << point.x << ", " << point.y << ", " << point.z;
}

} // namespace

TEST_F(AlignmentPlacement, PutsSectionsIntoTheDrawing) {
    EXPECT_FALSE(result.transformToAlignment(alignment, {}, "", false, false));
    EXPECT_TRUE(result.transformToAlignment(alignment, profile, "", false, false));
    // East is to the right of a road to the north, so x = 1000 + 0.5 + 3; y is the station, and z
    // = 50 + 20 / 100 - 0.25.
    expectNear(outer(), {1003.5, 20, 49.95});
    EXPECT_TRUE(result.getSubassemblyData(lane)->normal().hasDirectionOf({0, 1, 0}));

    result = applied();
    result.setSubassemblyAlong(lane, 101); // beyond the end of the road
    EXPECT_FALSE(result.transformToAlignment(alignment, profile, "", false, false));
    // A placement that fails moves nothing: the point has its new station, but not even the 0.5.
    expectNear(outer(), {101, 3, -0.25});
}

TEST_F(AlignmentPlacement, CanLeaveOffsetsAsTheyAre) {
    result.setSubassemblyElevationOffset(lane, 2);
    const auto place = result.getSubassemblyOffsetElevation(lane, profile, 20);
    EXPECT_DOUBLE_EQ(place->offset, 0.5);
    EXPECT_DOUBLE_EQ(place->elevation, 52.2);
    EXPECT_TRUE(result.transformToAlignment(alignment, profile, "", false, true));
    // With the last argument true, station and offset stay the coordinates and the profile gives
    // just the elevation: 50.2 + 2 - 0.25.
    expectNear(outer(), {20, 3.5, 51.95});
}

TEST_F(AlignmentPlacement, BendsTheEndsNearAnIntersection) {
    const RvcSectionSideTransforms sides{
        .right = RvcSectionTransform{CxGeMatrix2d::translation({1, 2}), {1004.5, 22, 48}}, .isAbsolute = true};
    result.setSectionPlacement(&sides);
    // Copied before the first call, which rewrites the points.
    RvcRoadwayStateData section = result;
    EXPECT_TRUE(result.transformToAlignment(alignment, profile, "", false, false));
    // The matrix takes (1003.5, 20) to (1004.5, 22), the point given for this side, whose 48
    // replaces the 49.95.
    expectNear(outer(), {1004.5, 22, 48});
    EXPECT_TRUE(section.transformToAlignment(alignment, profile, "", false, true));
    expectNear(section.getPoint(lane, 1)->position(), {20, 3.5, 48});
}

TEST_F(AlignmentPlacement, TheReaderKnowsBothPlaces) {
    RvcRoadwayStateDataReader reader(result);
    expectNear(*reader.pointPositionAt(lane, 1), {20, 3, -0.25});
    reader.place({{"", alignment, profile}}, false);
    expectNear(*reader.pointPositionAt(lane, 1), {1003.5, 20, 49.95});
    expectNear(reader.pointAt(lane, 1)->position(), {20, 3, -0.25});
    EXPECT_EQ(reader.pointPositionAt(lane, 2), std::nullopt);
    EXPECT_EQ(reader.pointPositionAt(alignment, 0), std::nullopt);
    result.setSubassemblyAlong(lane, 101); // the road has become shorter since
    RvcRoadwayStateDataReader beyond(result);
    beyond.place({{"", alignment, profile}}, false);
    EXPECT_EQ(beyond.pointPositionAt(lane, 1), std::nullopt);

    const RvcRoadwayStateData nothing;
    // Of two results, the first is the one whose points are asked for.
    EXPECT_TRUE(RvcRoadwayStateDataReader(result, nothing).pointPositionAt(lane, 1));
    EXPECT_FALSE(RvcRoadwayStateDataReader(nothing, result).pointPositionAt(lane, 1));
}
