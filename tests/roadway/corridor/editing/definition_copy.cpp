#include "roadway/corridor/editing/definition_copy.h"

#include "platform/attributes/attribute_ids.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

struct CorridorDefinition : RebuildTest {
    CorridorDefinition() {
        const CxDbObjectId assembly = addAssembly(2);
        addPathLane(assembly, 10);
        addRoad({assembly});
        corridor->setRegionName(0, 0, "Bend");
        corridor->rebuildAll(false);
    }
    /// Adds a corridor that takes regions without assemblies.
    Opened<RvcDbCorridor> addCopy() {
        auto copy = drawing.add(std::make_unique<RvcDbCorridor>());
        copy->imp().setAttributeValue({attr::withoutResults, true});
        return copy;
    }
};

TEST_F(CorridorDefinition, CopyHasOneCrossSectionForEachAssemblyBaseline) {
    const auto copy = addCopy();
    ASSERT_TRUE(copyCorridorDefinition(*corridor, *copy, [](CxDbObjectId id) { return id; }));
    EXPECT_TRUE(copy->isCorridorStatic());
    EXPECT_EQ(copy->regionName(0, 0), "Bend");
    EXPECT_EQ(copy->regionFrequency(0, 0), corridor->regionFrequency(0, 0));
    EXPECT_EQ(copy->getRegionStations(0, 0), corridor->getRegionStations(0, 0));

    const RvcRoadwayStateData& result = *copy->imp().regionAt(0, 0)->dataAtStation(10);
    ASSERT_EQ(result.records().size(), 2u) << "the road and the path";
    const RvcSubassemblyData& road = *result.getSubassemblyData(CxDbObjectId());
    EXPECT_EQ(road.linkCount(), 2u);
    ASSERT_EQ(road.pointCount(), 3u) << "the lanes share one";
    EXPECT_EQ(road.point(1)->codes, (CodeList{"Edge", "Crown"}));
    EXPECT_NEAR(road.point(2)->y, 8, 1e-9);
    EXPECT_EQ(road.link(1)->pointIndices, (IndexList{1, 2}));
    EXPECT_EQ(copy->baselineExtents(0, false), corridor->baselineExtents(0, false));
}

TEST_F(CorridorDefinition, IsNotCopiedWithoutItsAlignmentsAndProfiles) {
    const auto copy = addCopy();
    const auto withoutProfiles = [&](CxDbObjectId id) { return id == road.profile ? CxDbObjectId() : id; };
    EXPECT_FALSE(copyCorridorDefinition(*corridor, *copy, withoutProfiles));
    EXPECT_EQ(copy->baselineCount(), 0u);
}

TEST_F(CorridorDefinition, DigestChangesWithSettingsAndResults) {
    std::set<uint64_t> digests{corridor->definitionDigest()};
    const auto isNew = [&] { return digests.insert(corridor->definitionDigest()).second; };
    EXPECT_FALSE(isNew()) << "nothing has changed";
    corridor->setBaselineAddedStations(0, {{5, "Culvert"}});
    EXPECT_TRUE(isNew());
    corridor->setBaselineAddedStations(0, {{5, "Gate"}});
    EXPECT_TRUE(isNew());
    corridor->setRegionCurveFrequency(0, 0, 3);
    EXPECT_TRUE(isNew());
    corridor->addCodeAtStation(ElementKind::point, {0, 10, region(0, 0).assemblyData.getSubassemblyIds()[0], 0}, "New");
    EXPECT_TRUE(isNew());
}

TEST_F(CorridorDefinition, OffsetBaselinesAreKnownByName) {
    const std::set<double> stations{0, 10, 20};
    EXPECT_EQ(corridor->getBaselineSectionStations(0), stations);
    EXPECT_EQ(corridor->getBaselineSectionStations(0, "Path"), stations);
    EXPECT_TRUE(corridor->getBaselineSectionStations(0, "Ditch").empty());
    EXPECT_EQ(corridor->getBaselineSectionStations(0, "Path", 10, false), std::set<double>{10});
    EXPECT_TRUE(corridor->getBaselineSectionStations(0, "Path", 13, false).empty());
    EXPECT_EQ(corridor->getBaselineSectionStations(0, "Path", 13, true), std::set<double>{13});
    EXPECT_TRUE(corridor->getBaselineSectionStations(0, "Path", 21, true).empty()) << "beyond the region";

    const auto baselineOf = [&](CxDbObjectId subassembly) {
        CorridorMarker::Element crown{.kind = ElementKind::point, .station = 10, .subassembly = subassembly};
        return corridor->assemblyBaselineAtMarker(corridor->addMarker(1, false, {crown}));
    };
    const RvcAssemblyData& assembly = region(0, 0).assemblyData;
    EXPECT_EQ(baselineOf(assembly.getBaselineSubassemblyIds("")[0]), "");
    EXPECT_EQ(baselineOf(assembly.getBaselineSubassemblyIds("Path")[0]), "Path");
    EXPECT_FALSE(baselineOf(road.alignment));
}

} // namespace
