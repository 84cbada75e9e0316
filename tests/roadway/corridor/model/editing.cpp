#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/region_services.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/roadway/corridor/model/following_line.h"
#include "tests/support/road_lines.h"

#include <functional>

namespace {

TEST_F(CorridorTest, BaselinesComeAfterThoseThatTheyFollow) {
    registerClass({"FollowingLine", "RvcDbFeatureLine"});
    const auto addFollowing = [&](CxDbObjectId followed, uint32_t baseline) {
        const auto line = drawing.add(std::make_unique<FollowingLine>(followed, baseline));
        corridor->addBaseline(line->objectId(), true);
    };
    addBaseline();
    addFollowing(id, 0);
    addFollowing(id, 3);
    addFollowing(id, 1);
    addFollowing(road.alignment, 0); // not this corridor
    EXPECT_EQ(corridor->getBaselineDependencyLevels(),
              (std::map<int, std::vector<uint32_t>>{{1, {1}}, {2, {3}}, {3, {2}}}));
}

TEST_F(CorridorTest, EveryChangeOfTheStructureMarksWhatIsOutOfDate) {
    struct Case {
        const char* what;
        std::function<bool()> change;
        std::vector<BuildState> baselines; // afterwards
    };
    constexpr auto old = BuildState::outOfDate, partly = BuildState::partly, current = BuildState::upToDate;
    addBaseline({{0, 100}, {100, 200}});
    addBaseline({{0, 100}});
    const Case cases[] = {
        {"frequency", [&] { return corridor->setRegionTargetCurveFrequency(0, 1, 5); }, {partly, current}},
        {"region", [&] { return corridor->deleteRegion(0, 0); }, {partly, current}},
        {"shown", [&] { return corridor->setRegionVisible(1, 0, false); }, {current, partly}},
        {"start", [&] { return corridor->setRegionStartStation(1, 0, 5, false); }, {current, partly}},
        {"profile", [&] { return corridor->setBaselineProfile(1, {}); }, {current, old}},
        {"baseline", [&] { return corridor->addBaseline(road.alignment) == 2; }, {current, current, old}},
        {"baselines", [&] { return corridor->deleteBaseline(0); }, {current, current}},
    };
    for (const Case& each : cases) {
        settle();
        EXPECT_TRUE(each.change()) << each.what;
        EXPECT_EQ(model.buildState(), old) << each.what;
        std::vector<BuildState> states;
        for (const CorridorBaseline& baseline : model.baselines)
            states.push_back(baseline.buildState());
        EXPECT_EQ(states, each.baselines) << each.what;
    }

    settle();
    EXPECT_TRUE(corridor->setRegionTargetCurveFrequency(0, 0, 10)) << "as it is";
    EXPECT_FALSE(corridor->deleteRegion(0, 7));
    EXPECT_FALSE(corridor->setRegionCurveMidOrdinate(7, 0, 1));
    EXPECT_FALSE(corridor->isOutOfDate());
}

TEST_F(CorridorTest, BaselineThatIsOutOfDateAsAWholeStaysSo) {
    addBaseline();
    settle();
    model.setBaselineStateWithUndo(0, BuildState::partly);
    EXPECT_EQ(model.buildState(), BuildState::partly);
    model.markBaselineOutOfDate(0);
    model.setBaselineStateWithUndo(0, BuildState::partly);
    EXPECT_EQ(model.baselines[0].buildState(), BuildState::outOfDate);
    EXPECT_EQ(model.buildState(), BuildState::partly);
}

TEST_F(CorridorTest, BaselinesAreKnownByTheirGuids) {
    for (int i = 0; i < 3; ++i)
        addBaseline({{0, 100}});
    const Guid first = *corridor->getBaselineGuid(0), last = *corridor->getBaselineGuid(2);
    EXPECT_TRUE(corridor->deleteBaselines({first, Guid(), Guid::create()}));
    EXPECT_EQ(corridor->baselineIndexFromGuid(last), 1u);
    EXPECT_FALSE(corridor->deleteBaselines({first}));

    const Guid other = Guid::create();
    EXPECT_TRUE(corridor->setBaselineGuid(1, other));
    EXPECT_EQ(corridor->getBaselineGuid(1), other);
    EXPECT_FALSE(corridor->setBaselineGuid(2, other));
}

TEST_F(CorridorTest, StationsStayOnAnotherAlignment) {
    addBaseline({{20, 120}});
    const CxDbObjectId other = addStraight(drawing, {0, 50}, 500);
    EXPECT_TRUE(corridor->setBaselineSource(0, other, false));
    EXPECT_EQ(spanOf(0, 0), (StationSpan{20, 120}));

    auto alignment = open<RvcDbAlignment>(other, Access::write);
    alignment->setPath({{0, 50}, 0, 1000, {{500}}});
    model.relocateBaselineStationReferences(0, *alignment);
    EXPECT_NEAR(spanOf(0, 0).start, 1020, 1e-9) << "they follow the new one";
}

TEST_F(CorridorTest, PlainStationsStayAndOnlyEndsThatFollowTheAlignmentMove) {
    corridor->setStationReferenceKind(StationReferenceKind::plainStations);
    addBaseline({{20, 80}});
    corridor->insertRegion(0, {}, {});
    const auto alignment = open<RvcDbAlignment>(road.alignment, Access::write);
    alignment->setPath({{0, 0}, 0, 0, {{300}}});
    model.relocateBaselineStationReferences(0, *alignment);
    EXPECT_EQ(spanOf(0, 0), (StationSpan{20, 80}));
    EXPECT_EQ(spanOf(0, 1), (StationSpan{0, 300}));
}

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
}

} // namespace
