#include "platform/attributes/attribute_ids.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/curve.h"
#include "platform/styles/marker_style.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/support/damaged.h"
#include "tests/support/reopened.h"

namespace {

struct CorridorFiling : CorridorTest {
    const CxDbObjectId lane = drawing.add(std::make_unique<CxDbPoint>())->objectId();

    CorridorFiling() {
        corridor->setName("Main road");
        corridor->setRebuildAutomatic(true);
        model.codeSwitches.set(ElementKind::link, "Pave", false);
        addBaseline({{0, 100}, {100, 200}});
        addBaseline();
        model.setBaselineAdditionalStations(0, {{50, "Culvert"}});
        model.baselines[0].name = "Centre";
        CorridorRegion& region = model.baselines[0].regions[1];
        region.name = "Bend";
        region.assemblyData.addOffsetBaseline("Ditch", 8, 0);
        model.addOffsetBaselineInfo(0, 1, region.assemblyData.offsetBaselines()[0].guid, road.alignment, road.profile);
        region.offsetBaselines[0].stationValues = {{100, 100}, {110, 109}, {110, 111}};
        region.subassemblyParams.write()[lane].addParam("Target", ParamKind::alignment)->set(road.alignment);
        RvcRoadwayStateData result;
        result.provideSubassemblyData(lane).addPoint(3.5, -0.1, "Edge");
        region.putStationData(150, result);
        auto& [tangent, curve, spiral, profileCurve, ordinate, targetOrdinate, targetCurve, options, targetOptions] =
            static_cast<RvcRegionFrequency&>(region.stations);
        tangent = 1;
        curve = 2;
        spiral = 3;
        profileCurve = 4;
        targetOrdinate = 5;
        targetCurve = 6;
        ordinate = 0.05;
        options = StationKind::midOrdinate;
        targetOptions = TargetStations::geometry;
        model.stationRecords[road.alignment][5] = {.station = 5, .start = 0, .end = 10, .isLevelWithCorner = true};
        corridor->addAlignmentStationRecord({{1, 2, 3}, 90, 110, road.alignment});
        const FeatureLineAddress edge{.owner = {false, road.alignment, region.offsetBaselines[0].key}, .code = "Edge"};
        model.baselines[0].featureLines.push_back({edge.owner, {{"Edge", {{.points = {{5, {1, 2, 3}}}}}}}});
        model.featureLineCodes["Edge"].styleId = lane;
        model.surfaceMasks["Top"].push_back({.name = "Edges", .references = {{.address = edge}}});
        model.slopePatterns.push_back({.upper = {.address = edge}, .lower = {.address = edge}, .styleId = lane});
        corridor->setRegionTargetLayers({0, 1, lane, ParamKind::alignment}, "Target", {drawing.currentLayer()});
        RvcCorridorTransitionGroup group;
        group.baseline = model.baselines[0].guid;
        group.saByRegion = {{region.stations.guid, lane}};
        corridor->setTransitionGroups(group.baseline, {group});
        settle();
    }
};

TEST_F(CorridorFiling, KeepsEverythingInTheDrawing) {
    const RvcRegionFrequency frequency = model.baselines[0].regions[1].stations;
    const std::string written = filedBytes(id);
    corridor.close();
    const auto read = reopened(drawing);
    const CxDbObjectId again = read->getCxDbObjectId(id.handle());
    EXPECT_EQ(filedBytes(again), written);

    const auto opened = open<RvcDbCorridor>(again, Access::read);
    const auto& region = opened->imp().baselines[0].regions[1];
    EXPECT_TRUE(region.stations == frequency);
    EXPECT_EQ(region.dataAtStation(150)->getAllPointCodes(), std::vector<std::string>{"Edge"});
    EXPECT_FALSE(opened->isOutOfDate());
}

TEST_F(CorridorFiling, IsAsUpToDateAsItWas) {
    corridor->storeStateDataAtStation(0, 160, {});
    settle();
    const auto stations = corridor->baselineStations(0);
    for (const bool isKeptSmall : {false, true}) {
        open<RvcDbCorridor>(id, Access::write)->setAttribute({attr::withoutResults, isKeptSmall});
        corridor.close();
        const auto read = reopened(drawing);
        const auto opened = open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::read);
        EXPECT_FALSE(opened->isOutOfDate()) << isKeptSmall;
        EXPECT_EQ(opened->baselineStations(0), stations) << isKeptSmall;
    }
}

TEST_F(CorridorFiling, RegionsWithoutAGuidGetOneThatNoOtherHas) {
    const auto guidsAfterReading = [&] {
        const auto read = reopened(drawing);
        const auto opened = open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::read);
        const auto& regions = opened->imp().baselines[0].regions;
        return std::pair(regions[0].stations.guid, regions[1].stations.guid);
    };
    const auto old = [&](uint32_t region) -> Guid& { return model.editRegion(0, region)->stations.guid; };
    old(0) = {};
    const Guid derived = guidsAfterReading().first;
    EXPECT_FALSE(derived.isNull());
    old(1) = derived;
    const auto guids = guidsAfterReading();
    EXPECT_EQ(guids.second, derived);
    EXPECT_FALSE(guids.first.isNull());
    EXPECT_NE(guids.first, derived);
    EXPECT_EQ(guidsAfterReading(), guids);
}

TEST_F(CorridorFiling, CloneNamesTheObjectsOfItsDrawing) {
    corridor.close();
    const auto other = writeOut({id});
    const auto clones = objectsOf<RvcDbCorridor>(other.get());
    ASSERT_EQ(clones.size(), 1u);
    const auto clone = open<RvcDbCorridor>(clones[0], Access::read);
    std::string bytes;
    std::vector<ObjectReference> references;
    FieldList file(bytes, FilerKind::file, &references);
    clone->dwgOutFields(file);
    std::set<CxDbObjectId> named;
    for (const ObjectReference& each : references)
        if (!each.id.isNull()) named.insert(each.id);
    for (const CxDbObjectId each : named)
        EXPECT_EQ(each.database(), other.get());

    // What drawings have as text comes back out of it
    const auto& region = clone->imp().baselines[0].regions[1];
    const CxDbObjectId subassembly = region.subassemblyParams->begin()->first;
    EXPECT_TRUE(named.contains(subassembly));
    const auto read = reopened(*other);
    const auto again = open<RvcDbCorridor>(read->getCxDbObjectId(clones[0].handle()), Access::read);
    const CxDbObjectId expected = read->getCxDbObjectId(subassembly.handle());
    EXPECT_EQ(again->getTransitionGroups(*again->getBaselineGuid(0))[0].saByRegion.begin()->second, expected);
    EXPECT_EQ(again->imp().baselines[0].regions[1].layersOf(expected, "Target"), std::set{read->currentLayer()});
}

TEST_F(CorridorFiling, UndoBringsBackWhatWasDeleted) {
    const std::string written = filedBytes(id);
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "EDIT");
        corridor->deleteRegion(0, 1);
        corridor->deleteBaseline(0);
        corridor->setRebuildAutomatic(false);
    }
    const std::string changed = filedBytes(id);
    corridor.close();
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(filedBytes(id), written);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(filedBytes(id), changed);
}

TEST_F(CorridorFiling, ReadsWhatOlderVersionsHad) {
    corridor.close();
    for (const uint16_t version : {1209, 1101, 1019, 800, 745, 500, 300, 200, 175, 130}) {
        std::unique_ptr<CxDbDatabase> read;
        {
            const ObjectVersionScope older(version);
            read = reopened(drawing);
        }
        const auto opened = open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::read);
        ASSERT_TRUE(opened) << version;
        const Imp& old = opened->imp();
        ASSERT_EQ(old.baselines.size(), 2u) << version;
        const auto& baseline = old.baselines[0];
        ASSERT_EQ(baseline.regions.size(), 2u) << version;
        const auto& region = baseline.regions[1];
        EXPECT_EQ(region.stations.range.end(), 200) << version;
        EXPECT_TRUE(region.dataAtStation(150)) << version;
        EXPECT_FALSE(baseline.guid.isNull() || region.stations.guid.isNull()) << version;
        EXPECT_EQ(baseline.name, version >= 602 ? "Centre" : "Baseline (1)") << version;
        EXPECT_EQ(region.name, version >= 408 ? "Bend" : "Region (2)") << version;
        EXPECT_EQ(old.stationReferenceKind,
                  version >= 1020 ? StationReferenceKind::geometryLocations : StationReferenceKind::plainStations);
        EXPECT_EQ(region.stations.curveMidOrdinate, 0.05) << version;
    }
}

TEST_F(CorridorFiling, OldSurfacesNameTheirMaterialByAStyle) {
    const CxDbObjectId style = defaultStyle(styles::marker, &drawing, true), material = drawing.currentLayer();
    setValue(*open<RvcDbStyle>(style, Access::write), attr::oldMaterial, material); // any object will do
    corridor->addSurface("Top", {}, style);
    corridor->addSurface("Datum", {}, lane);
    corridor.close();
    const ObjectVersionScope older(571);
    const auto read = reopened(drawing);
    const auto opened = open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::read);
    EXPECT_EQ(opened->surfaces()[0].renderMaterialId.handle(), material.handle());
    EXPECT_EQ(opened->surfaces()[1].renderMaterialId, read->currentMaterial());
}

TEST_F(CorridorFiling, DamagedBytesGiveAStatus) { expectDamageIsSurvived(*corridor, 3); }

TEST_F(CorridorFiling, AlignmentsThatFollowAnObjectAreMarkedSo) {
    const CxDbObjectId line = drawing.add(std::make_unique<RvcDbFeatureLine>())->objectId();
    model.baselines[0].sourceId = line;
    corridor.close();
    const auto read = reopened(drawing);
    const auto alignment = open<RvcDbAlignment>(read->getCxDbObjectId(road.alignment.handle()), Access::read);
    EXPECT_TRUE(valueOf(*alignment, attr::belongsToOther, false));
    EXPECT_TRUE(valueOf(*alignment, attr::followsSource, false));
    EXPECT_EQ(read->undo().undoCount(), 0u);
}

// Ends move by a rounding error when their alignment is edited; results that users changed keep their station.
TEST_F(CorridorFiling, ResultsBesideTheEndOfTheirRegionStay) {
    model.baselines[0].regions[0].putStationData(100.00005, {});
    corridor.close();
    const auto read = reopened(drawing);
    const auto opened = open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::read);
    const auto& region = opened->imp().baselines[0].regions[0];
    EXPECT_TRUE(region.dataAtStation(100));
    EXPECT_TRUE(region.stationSet.contains(100.00005));
}

} // namespace
