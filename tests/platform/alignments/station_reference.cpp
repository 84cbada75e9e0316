/*
 * Moves an alignment under station references and checks where each of them ends up. A test makes
 * its references, gives the road another path with setPath(), and reads the new stations through
 * followed(). Locations made with the road's id follow it, a plain station does not. The
 * references must be made before the path changes, since they keep the place they had then.
 */
#include "platform/alignments/station_reference.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

struct StationReferenceTest : testing::Test {
    CxDbDatabase drawing;
    // Built from drawing, so it must stay declared below it. Each element is a length and, if it
    // bends, the curvatures at its two ends: the clothoid runs from 100 to 150.
    const CxDbObjectId road = drawing
                                  .add(std::make_unique<RvcDbAlignment>(
                                      AlignmentPath{{0, 0}, 0, 0, {{100}, {50, 0, -0.005}, {80, -0.005, -0.005}}}))
                                  ->objectId();

    void setPath(AlignmentPath path) { open<RvcDbAlignment>(road, Access::write)->setPath(std::move(path)); }
    double followed(RvcHAStationReference& reference) {
        EXPECT_EQ(reference.follow(*open<RvcDbAlignment>(road, Access::read)), Crvx::eOk);
        return reference.station();
    }
};

TEST_F(StationReferenceTest, KeepsItsPlaceOnTheAlignment) {
    RvcHAGeometryLocation onClothoid(0, road), onTangent(1 / 3.0 + 77, road), beyond(-5, road);
    onClothoid.setStation(125);
    RvcHAStation fixed(125);
    EXPECT_EQ(followed(onTangent), 1 / 3.0 + 77) << "exactly, while nothing has changed";

    // Station 125 was halfway along the clothoid of 50, so it goes halfway along the one of 60:
    // 1000 + 100 + 30.
    setPath({{0, 0}, 0, 1000, {{100}, {60, 0, -0.005}, {80, -0.005, -0.005}}});
    EXPECT_NEAR(followed(onClothoid), 1130, 1e-9);
    EXPECT_NEAR(followed(onTangent), 1 / 3.0 + 1077, 1e-9);
    EXPECT_EQ(followed(fixed), 125);
    EXPECT_EQ(followed(beyond), -5) << "it was never on the alignment";

    // With fewer elements the nearest place in plan counts
    setPath({{-50, 3}, 0, 0, {{300}}});
    EXPECT_NEAR(followed(onTangent), 1 / 3.0 + 77 + 50, 1e-9);
    // The place at x = 77.33 now lies before the start at x = 90, so the station stops there.
    setPath({{90, 3}, 0, 0, {{100}, {100}}});
    EXPECT_EQ(followed(onTangent), 0) << "never beyond the end";
}

TEST_F(StationReferenceTest, StaysWhereTheAlignmentHasNotMoved) {
    setPath({{0, 0}, 0, 0, {{100}}});
    RvcHAGeometryLocation middle(50, road), end(100, road);
    // By its share of the element the middle would go to 75, but its place in plan is still on the
    // path.
    setPath({{0, 0}, 0, 0, {{150}}});
    EXPECT_EQ(followed(middle), 50) << "it was extended at its far end";
    EXPECT_EQ(followed(end), 100);
    setPath({{-20, 0}, 0, 0, {{170}}});
    EXPECT_NEAR(followed(middle), 70, 1e-9) << "and at its near end";

    const double round = 2 * std::numbers::pi / 0.01;
    setPath({{0, 0}, 0, 0, {{round, 0.01, 0.01}}});
    RvcHAGeometryLocation closing(round, road);
    setPath({{0, 0}, 0, 1000, {{round, 0.01, 0.01}}});
    EXPECT_NEAR(followed(closing), 1000 + round, 1e-9) << "not at the start, which is the same place";
}

TEST_F(StationReferenceTest, StaysOnceReleased) {
    RvcHAGeometryLocation released(50, road);
    const auto copy = released.clone();
    // The list may hold an empty key and the same key twice.
    open<RvcDbAlignment>(road, Access::write)->releaseLocations({released.locationKey(), {}, released.locationKey()});
    setPath({{0, 0}, 0, 100, {{100}, {10}, {10}}});
    EXPECT_EQ(followed(released), 50);
    EXPECT_NEAR(followed(*copy), 150, 1e-9) << "a copy is a location of its own";
}

TEST_F(StationReferenceTest, FollowsAfterReading) {
    const RvcHAGeometryLocation written(125, road);
    std::string bytes;
    FieldList out(bytes, false);
    const_cast<RvcHAGeometryLocation&>(written).fields(out);
    FieldList in(bytes, true);
    RvcHAGeometryLocation read;
    read.fields(in);
    EXPECT_EQ(read.locationKey(), written.locationKey());
    // Halfway along the clothoid again, 200 + 25, though this reference got its place only by
    // reading.
    setPath({{0, 0}, 0, 0, {{200}, {50, 0, -0.005}, {80, -0.005, -0.005}}});
    EXPECT_NEAR(followed(read), 225, 1e-9);
}

} // namespace
