#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/support/road_lines.h"

#include <numbers>

namespace {

TEST_F(CorridorTest, RegionKnowsWhetherItsSourcesHaveChanged) {
    addBaseline({{0, 90}, {90, 200}});
    auto& baseline = model.baselines[0];
    const CxDbObjectId path = addStraight(drawing, {0, -20}, 100);
    baseline.regions[0].offsetBaselines.emplace_back(model.stationReferenceKind, road.alignment).offsetAlignmentId =
        path;
    const auto build = [&] {
        for (CorridorRegion& region : baseline.regions)
            ASSERT_TRUE(region.updateFingerprints(baseline));
    };
    const auto changes = [&] {
        std::string text;
        for (const auto& region : baseline.regions) {
            text += region.hasAlignmentChanged(baseline) ? 'A' : '-';
            text += region.hasProfileChanged(baseline) ? 'P' : '-';
            EXPECT_EQ(region.haveLinesChanged(baseline), !text.ends_with("--"));
        }
        return text;
    };
    build();
    EXPECT_EQ(changes(), "----");
    open<RvcDbAlignment>(path, Access::write)->reverse();
    EXPECT_EQ(changes(), "A---");
    build();
    open<RvcDbVAlignment>(road.profile, Access::write)->setPoints({{0, 11}, {80, 12.4}, {120, 13.6, 60}, {230, 12.5}});
    EXPECT_EQ(changes(), "-P--");
    open<RvcDbAlignment>(road.alignment, Access::write)->setPath({{0, 0}, 0, 0, {{100}, {200}}});
    EXPECT_EQ(changes(), "-PA-");
    open<RvcDbAlignment>(road.alignment, Access::write)->erase();
    EXPECT_EQ(changes(), "APA-");
    EXPECT_FALSE(baseline.regions[0].updateFingerprints(baseline));
}

TEST_F(CorridorTest, OffsetBaselineLiesInsideItsRegion) {
    addBaseline({{50, 150}});
    auto& region = model.baselines[0].regions[0];
    region.assemblyData.addOffsetBaseline("Ditch", 8, 0);
    const Guid key = region.assemblyData.offsetBaselines()[0].guid;
    ASSERT_TRUE(model.addOffsetBaselineInfo(0, 0, key, road.alignment, {}));
    const auto span = [&] { return *model.offsetBaselineSpan(0, 0, "Ditch"); };
    EXPECT_EQ(span(), (StationSpan{50, 150}));

    StationRange& range = region.offsetBaselines[0].range;
    range.followsStart = range.followsEnd = false;
    struct Case {
        StationSpan wanted, lies;
    };
    for (const Case& each : {Case{{60, 90}, {60, 90}}, {{10, 100}, {50, 100}}, {{160, 170}, {150, 150}}}) {
        range.setStart(each.wanted.start);
        range.setEnd(each.wanted.end);
        EXPECT_EQ(span(), each.lies);
    }
    region.assemblyData.renameOffsetBaseline("Ditch", "Swale");
    EXPECT_EQ(corridor->getRegionOffsetBaselineNames(0, 0), std::vector<std::string>{"Swale"});
    EXPECT_FALSE(corridor->getOffsetBaselineStartStation(0, 0, "Ditch"));
}

TEST_F(CorridorTest, OffsetBaselinesAreThoseOfTheAssembly) {
    addBaseline();
    auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setDescription("Two lanes");
    for (const char* name : {"Ditch", "Path"})
        assembly->addOffsetBaseline(name, 8, 0);
    auto& region = model.baselines[0].regions.emplace_back(model.stationReferenceKind, assembly->objectId(),
                                                           road.alignment, StationSpan{20, 80});
    const auto synchronised = [&] {
        region.rebuildOffsetBaselines(model.stationReferenceKind, road.alignment);
        return region.offsetBaselineNames();
    };
    using Names = std::vector<std::string>;
    EXPECT_EQ(region.assemblyDescription, "Two lanes");
    EXPECT_EQ(synchronised(), (Names{"Ditch", "Path"}));
    EXPECT_EQ(model.offsetBaselineSpan(0, 0, "Path"), (StationSpan{20, 80}));

    region.findOffsetBaseline("Path")->offsetAlignmentId = road.alignment;
    assembly->removeOffsetBaseline("Ditch", false);
    assembly->renameOffsetBaseline("Path", "Cycles");
    assembly->addOffsetBaseline("Wall", 12, 0);
    EXPECT_EQ(synchronised(), (Names{"Cycles", "Wall"}));
    EXPECT_EQ(region.findOffsetBaseline("Cycles")->offsetAlignmentId, road.alignment);

    assembly->erase();
    EXPECT_EQ(synchronised(), (Names{"Cycles", "Wall"}));
}

TEST_F(CorridorTest, RecordWithTheSameStationsTakesThePlaceOfAnother) {
    // The elements of the sample road meet at 100 and 150.
    const auto record = [&](double start, double end) { return GivenCorner{{}, start, end, road.alignment}; };
    for (const StationSpan& span : {StationSpan{50, 160}, {90, 110}, {10, 20}, {95, 105}})
        corridor->addAlignmentStationRecord(record(span.start, span.end));
    std::vector<StationSpan> spans;
    for (const auto& each : model.pointRecords)
        spans.push_back({each.start, each.end});
    EXPECT_EQ(spans, (std::vector<StationSpan>{{50, 160}, {95, 105}}));
    removeFlaggedRecords(*corridor, std::vector<uint32_t>{1, 0, 1});
    EXPECT_EQ(model.pointRecords.size(), 1u);
    EXPECT_EQ(model.pointRecords[0].start, 95);

    model.stationRecords[road.alignment][5] = {.station = 5, .start = 0, .end = 10};
    model.singleStationRecords[road.alignment][8] = {.station = 8, .start = 8, .end = 8};
    EXPECT_EQ(model.findAlignmentRanges(road.alignment, 8).size(), 2u);
    EXPECT_EQ(model.findAlignmentRanges(road.alignment, 10).size(), 1u);
    EXPECT_EQ(model.findAlignmentRanges(road.alignment, 8, 1, 5).size(), 0u);
    EXPECT_EQ(model.findAlignmentRanges(road.alignment, 11).size(), 0u);
    EXPECT_EQ(model.findAlignmentRanges(road.alignment, 10 + 1e-9).size(), 1u) << "a station of a place in the drawing";
}

/// The place where a ring begins is its first station and its last one.
TEST_F(CorridorTest, RegionsKeepTheirPlacesWhenTheirRingIsOpenedWhereTheyMeet) {
    constexpr double radius = 60, half = radius * std::numbers::pi;
    for (const int way : {1, -1}) {
        const auto open = [&](const CxGePoint2d& start, double direction, int turn) {
            ::open<RvcDbAlignment>(road.alignment, Access::write)
                ->setPath({start, direction, 0, {{2 * half, turn / radius, turn / radius}}});
        };
        open({0, 0}, 0, 1);
        const uint32_t line = addBaseline({{0, half}, {half, 2 * half}});
        model.setStationReferenceKind(StationReferenceKind::geometryLocations);
        model.baselines[line].noteLines();
        open({0, 2 * radius}, way > 0 ? std::numbers::pi : 0, way);
        model.followLines(line);
        for (const uint32_t region : {0, 1}) {
            const bool isSecond = (region == 0) == (way > 0);
            EXPECT_NEAR(spanOf(line, region).start, isSecond ? half : 0, 1e-6);
            EXPECT_NEAR(spanOf(line, region).end, isSecond ? 2 * half : half, 1e-6);
        }
    }
}

} // namespace
