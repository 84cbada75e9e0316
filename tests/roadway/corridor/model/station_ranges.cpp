#include "roadway/corridor/model/station_ranges.h"

#include "tests/roadway/corridor/model/corridor_fixture.h"

namespace {

using Record = RvcStationRangeRecord;

/// Lists ranges as text: R0 from 0 to 100, gap 0 from 100 to 120, and so on.
std::string textOf(const std::vector<Record>& ranges) {
    std::ostringstream text;
    for (const Record& each : ranges)
        text << (each.kind == Record::Kind::region ? " R" : " gap") << each.index << ":" << each.span.start << "-"
             << each.span.end;
    return text.str();
}

TEST_F(CorridorTest, RangesCoverTheWholeBaseline) {
    struct Case {
        std::vector<StationSpan> regions;
        const char *ranges, *withoutGaps;
    };
    // The alignment runs from 0 to 230.
    const Case cases[] = {
        {{}, " gap0:0-230", ""},
        {{{0, 100}, {100, 230}}, " R0:0-100 R1:100-230", " R0:0-100 R1:100-230"},
        {{{150, 200}, {20, 100}}, " gap0:0-20 R1:20-100 gap1:100-150 R0:150-200 gap2:200-230", " R1:20-100 R0:150-200"},
        {{{0, 200}, {50, 100}}, " R0:0-200 R1:50-100 gap0:200-230", " R0:0-200 R1:50-100"},
    };
    for (const Case& each : cases) {
        const uint32_t baseline = addBaseline(each.regions);
        EXPECT_EQ(textOf(collectBaselineRegionStationRanges(id, baseline, true)), each.ranges);
        EXPECT_EQ(textOf(collectBaselineRegionStationRanges(id, baseline, false)), each.withoutGaps);
    }
    EXPECT_EQ(textOf(rangesAtStation(id, 1, 100)), " R0:0-100 R1:100-230") << "both neighbours";
    EXPECT_EQ(textOf(rangesAtPoint(id, 2, {60, 3})), " R1:20-100");
    EXPECT_TRUE(rangesAtStation(id, 9, 100).empty());
    EXPECT_TRUE(rangesAtStation(road.profile, 0, 100).empty());
}

TEST_F(CorridorTest, OtherBaselinesAlongTheAlignmentFillItsGaps) {
    addBaseline({{0, 40}});
    const uint32_t other = addBaseline({{50, 100}, {100, 120}, {200, 230}});
    EXPECT_EQ(textOf(collectUncoveredBaselineRanges(id, 0, false)), " gap0:40-230");
    EXPECT_EQ(textOf(collectUncoveredBaselineRanges(id, 0, true)), " gap0:40-50 gap0:120-200");
    model.baselines[other].alignmentId = {};
    EXPECT_EQ(textOf(collectUncoveredBaselineRanges(id, 0, true)), " gap0:40-230");
}

TEST_F(CorridorTest, RangesAreSampledAsNewRegionsWouldBe) {
    addBaseline();
    const auto ranges = collectBaselineRegionStationRanges(id, 0, true);
    const std::vector<double> stations = *sampleRangeStations(id, 0, ranges);
    EXPECT_TRUE(std::ranges::is_sorted(stations));
    EXPECT_EQ(stations.front(), 0);
    EXPECT_EQ(stations.back(), 230);
    EXPECT_TRUE(std::ranges::count(stations, 25)) << "tangents every 25";
    EXPECT_FALSE(sampleRangeStations(id, 1, ranges));
}

} // namespace
