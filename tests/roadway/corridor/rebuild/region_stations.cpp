#include "platform/alignments/line_beside.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "roadway/corridor/rebuild/target_stations.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"

#include <numbers>

namespace {

struct StationsOfARegion : CorridorTest {
    const Opened<RvcDbAlignment> alignment = open<RvcDbAlignment>(road.alignment, Access::read);
    RegionStations stations{StationRange(StationReferenceKind::plainStations)};
};

// The straight ends at 100, the clothoid at 150; the arc goes on to 230.
TEST_F(StationsOfARegion, AreSampledAlongEachKindOfCurve) {
    stations.tangentFrequency = 25;
    stations.spiralFrequency = 30;
    stations.curveFrequency = 40;
    EXPECT_EQ(stations.computeStations(*alignment, nullptr, {45, 210}),
              (std::set<double>{45, 50, 75, 100, 120, 150, 160, 200, 210}));
}

TEST_F(StationsOfARegion, ComeFromTheProfileToo) {
    stations.tangentFrequency = stations.spiralFrequency = stations.curveFrequency = 1000;
    stations.profileCurveFrequency = 20; // its curve reaches from 90 to 150
    const auto profile = open<RvcDbVAlignment>(road.profile, Access::read);
    EXPECT_EQ(stations.computeStations(*alignment, profile.get(), {0, 230}), (std::set<double>{0, 100, 120, 140, 230}));
}

TEST_F(StationsOfARegion, EndWithTheAlignmentAndSaySo) {
    EXPECT_EQ(*stations.computeStations(*alignment, nullptr, {200, 300}).rbegin(), 230);
    ASSERT_EQ(eventLog(&drawing).size(), 1u);
    EXPECT_EQ(eventLog(&drawing)[0].kind, RvcEvent::warning);
}

TEST_F(StationsOfARegion, EndWithTheProfileAndSaySo) {
    const RvcDbVAlignment profile(road.alignment, {{20, 10}, {120, 12}});
    stations.computeStations(*alignment, &profile, {20, 120});
    EXPECT_TRUE(eventLog(&drawing).empty());
    EXPECT_EQ(*stations.computeStations(*alignment, &profile, {0, 120}).begin(), 20);
    EXPECT_EQ(*stations.computeStations(*alignment, &profile, {20, 130}).rbegin(), 120);
    EXPECT_EQ(eventLog(&drawing).size(), 2u);
    EXPECT_TRUE(stations.computeStations(*alignment, &profile, {150, 200}).empty());
}

/// A straight beside the first stretch of the road, from station 20 to 80, with a corner at 50.
struct TargetStationsTest : StationsOfARegion {
    const RvcDbAlignment target{AlignmentPath{{20, 5}, 0, 0, {{30}, {30, 0, 0, 0.001}}}};
    std::set<double> collected;

    std::set<double> collect(uint32_t options, const StationSpan& within) {
        stations.optionB = options;
        RvcTargetStationCollector collector(*alignment, {0, 100}, stations, collected);
        const bool added = collector.addAlignmentStations(target, within, {alignment->curve(), target.curve()});
        EXPECT_EQ(added, !collected.empty());
        return collected;
    }
};

TEST_F(TargetStationsTest, AreWhereItsGeometryChanges) {
    const std::set<double> found = collect(TargetStations::geometry, {20, 100});
    ASSERT_EQ(found.size(), 2u); // its first end lies on the end of the range
    EXPECT_NEAR(*found.begin(), 50, 1e-9);
    EXPECT_NEAR(*found.rbegin(), 80, 1e-3);
}

TEST_F(TargetStationsTest, LieOnTheirOwnLegOfAHairpin) {
    const double radius = 6, bend = std::numbers::pi * radius;
    const RvcDbAlignment hairpin(AlignmentPath{{}, 0, 0, {{100}, {bend, 1 / radius, 1 / radius}, {100}}});
    // An edge with a bay, which lies 4 from the other leg.
    const RvcDbAlignment edge(AlignmentPath::through(
        std::vector<PlanVertex>{{{0, 4}}, {{40, 4}}, {{50, 8}}, {{60, 8}}, {{70, 4}}, {{95, 4}}}));
    stations.optionB = TargetStations::geometry;
    RvcTargetStationCollector(hairpin, {10, 90}, stations, collected)
        .addAlignmentStations(edge, everywhere, {hairpin.curve(), edge.curve()});
    for (const double corner : {40, 50, 60, 70})
        EXPECT_NE(findStation(collected, corner), collected.end()) << corner;
}

TEST_F(TargetStationsTest, LeaveAStationAsItIsThatOnlyRoundingPartsFromThem) {
    collected = {50 + 1e-8};
    EXPECT_EQ(*collect(TargetStations::geometry, {20, 100}).begin(), 50 + 1e-8);
}

TEST_F(TargetStationsTest, LieJustBesideItsEnds) {
    const std::set<double> found = collect(TargetStations::besideEnds, {0, 100});
    ASSERT_EQ(found.size(), 2u);
    EXPECT_NEAR(*found.begin(), 20 - 0.003, 1e-9);
    EXPECT_NEAR(*found.rbegin(), 80 + 0.003, 1e-4);
}

TEST_F(TargetStationsTest, AreNoneWhenTheRegionWantsNone) { EXPECT_TRUE(collect(0, {0, 100}).empty()); }

TEST(RegionFrequency, ComesFromTheSettingsOfTheDrawing) {
    const LoadedModule module;
    CxDbDatabase drawing;
    const RvcRegionFrequency frequency = RvcRegionFrequency::ofDrawing(&drawing);
    EXPECT_EQ(frequency.tangentFrequency, 25);
    EXPECT_TRUE(frequency.frequencyOptions & StationKind::arcIncrements);
    EXPECT_TRUE(frequency.frequencyOptions & StationKind::geometry);
}

} // namespace
