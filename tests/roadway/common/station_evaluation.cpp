/*
 * Points given by station, offset and height are placed in the world along an alignment and its
 * profile. The same expectations are put to evaluators with and without a remembered station,
 * since remembering must not change a result. A second test adds a transformation that comes
 * before the placement.
 */
#include "roadway/common/station_evaluation.h"

#include "platform/geometry/matrix.h"
#include "platform/profiles/profile.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// A road to the north from (100, 200), 100 long from station 1000 on, rising by 10 % from elevation 50.
struct StationEvaluationTest : testing::Test {
    const RvcDbAlignment alignment{{{100, 200}, std::numbers::pi / 2, 1000, {{100}}}};
    // Station 1020 lies 20 along the rise, so the profile has 50 + 20 * 0.1 = 52 there.
    const RvcDbVAlignment profile{{}, {{1000, 50}, {1100, 60}}};

    void expectAt(const StationEvaluation::Placement& found, const CxGePoint3d& expected) {
        EXPECT_TRUE(found.placed);
        EXPECT_TRUE(found.location.isEqualTo(expected, 1e-9))
            << found.location.x << ' ' << found.location.y << ' ' << found.location.z;
    }
};

TEST_F(StationEvaluationTest, PlacesPointsAtTheRememberedStationAndElsewhereAlike) {
    // Read as station, offset and height above the profile. As the road runs north, offset 5 is to
    // the east: the inside point lands at (105, 220, 52 + 0.5).
    const CxGePoint3d inside{1020, 5, 0.5}, outside{1200, 5, 0.5};
    StationEvaluation fresh(&alignment, &profile), remembering(&alignment, &profile),
        elevationOnly(&alignment, &profile, true);
    EXPECT_TRUE(remembering.evaluateAtStation(1020));
    EXPECT_TRUE(elevationOnly.evaluateAtStation(1020));

    for (const auto* evaluation : {&fresh, &remembering, &elevationOnly}) {
        EXPECT_NEAR(evaluation->elevationAtStationOffset(inside), 52.5, 1e-9);
        const auto placement = evaluation->locationAtStationOffset(inside);
        expectAt(placement, {105, 220, 52.5});
        EXPECT_TRUE(placement.direction.hasDirectionOf({0, 1, 0}));

        EXPECT_FALSE(evaluation->locationAtStationOffset(outside).placed);
        // Past its end the profile goes on at its last elevation, giving 60 + 0.5. The alignment
        // has no such station, so there is no placement.
        EXPECT_EQ(evaluation->elevationAtStationOffset(outside), 60.5) << "the profile ends before";
    }
    EXPECT_FALSE(remembering.evaluateAtStation(1200));
    // A failed evaluation must not spoil later placements at stations that do exist.
    expectAt(remembering.locationAtStationOffset(inside), {105, 220, 52.5});
}

TEST_F(StationEvaluationTest, TransformsFirstAndPlacesThen) {
    const auto move = CxGeMatrix3d::translation({1020, 0, 0});
    const CxGePoint3d point{0, -5, 1};
    const StationEvaluation evaluation(&alignment, &profile), nowhere;
    // The move yields station 1020 and offset -5, so x is 100 - 5 = 95. The elevation is 52 from
    // the profile, 1 from the point and 0.25 on top.
    expectAt(evaluation.transformPointAndResetElevation(point, move, 0.25, false), {95, 220, 53.25});
    // The flag leaves x and y as station and offset and resets the elevation only.
    expectAt(evaluation.transformPointAndResetElevation(point, move, 0.25, true), {1020, -5, 53.25});
    // Without an alignment and a profile just the move takes place, and the extra 0.25 is not
    // added either.
    expectAt(nowhere.transformPointAndResetElevation(point, move, 0.25, false), {1020, -5, 1});
}

} // namespace
