#include "roadway/corridor/model/subassembly_places.h"

#include "roadway/corridor/model/baseline_transitions.h"
#include "roadway/transitions/driven_subassemblies.h"
#include "roadway/transitions/region_binding.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

/// Two regions with two lanes each, on the straight part of the road: 4 and another 4 to the right, which is the south.
struct SubassemblyPlaces : RebuildTest {
    const uint32_t line = addRoad({addAssembly(2), addAssembly(2)});
    SubassemblyPlaces() { corridor->rebuildAll(true); }
    CxDbObjectId lane(uint32_t index, size_t place) {
        return region(line, index).assemblyData.getSubassemblyIds().at(place);
    }
};

} // namespace

TEST_F(SubassemblyPlaces, ReachAroundAStretch) {
    const auto between = [&](double start, double end) {
        return getSubassemblyExtents(*corridor, line, 0, lane(0, 1), {start, end});
    };
    const CxDbExtents inner = between(12, 13);
    EXPECT_NEAR(inner.minPoint().x, 10, 1e-9);
    EXPECT_NEAR(inner.maxPoint().x, 20, 1e-9);
    EXPECT_NEAR(inner.minPoint().y, -8, 1e-9);
    EXPECT_NEAR(inner.maxPoint().y, -4, 1e-9);
    EXPECT_TRUE(between(-5, -1).isEmpty());
    EXPECT_TRUE(getSubassemblyExtents(*corridor, line, 1, lane(0, 1)).isEmpty()) << "it belongs to the other region";

    corridor->setCodeOn(ElementKind::point, "Edge", false);
    EXPECT_NEAR(between(12, 13).minPoint().y, -4, 1e-9) << "the outer edge is not shown";

    const RegionBindings both{{region(line, 0).stations.guid, lane(0, 0)}, {region(line, 1).stations.guid, lane(1, 0)}};
    const CxDbExtents all = subassemblyExtentsBetweenStations(*corridor, line, both, {15, 25});
    EXPECT_NEAR(all.minPoint().x, 10, 1e-9);
    EXPECT_NEAR(all.maxPoint().x, 30, 1e-9);
    EXPECT_TRUE(subassemblyExtentsBetweenStations(*corridor, line, both, {50, 60}).isEmpty());
}

TEST_F(SubassemblyPlaces, AreFoundUnderAPoint) {
    const auto under = [&](uint32_t index, double x, double y) {
        return findSubassemblyAtPlanPoint(*corridor, line, index, {x, y});
    };
    EXPECT_EQ(under(0, 15, -2), CxDbObjectIdArray{lane(0, 0)});
    EXPECT_EQ(under(0, 15, -6), CxDbObjectIdArray{lane(0, 1)});
    EXPECT_EQ(under(1, 25, -2), CxDbObjectIdArray{lane(1, 0)}) << "in the first stretch of a later region";
    EXPECT_TRUE(under(1, 15, -2).empty());
    EXPECT_TRUE(under(0, 15, 1).empty());
    EXPECT_TRUE(under(0, 15, 0).empty()) << "on its edge";

    corridor->overrideSubassemblyParamAtStation({line, 0, lane(0, 1)}, "Width", ParamKind::real)->set(0.0);
    corridor->rebuildAll(false);
    EXPECT_EQ(under(0, 8, -6), CxDbObjectIdArray{lane(0, 1)}) << "where a lane begins it has no width";
}

TEST_F(SubassemblyPlaces, GoOnInTheNextRegionWhereLinesLeadThere) {
    using enum RvcCorridorTransitionGroup::NameType;
    const Guid road = model.baselines[line].guid, first = region(line, 0).stations.guid,
               second = region(line, 1).stations.guid;
    RvcCorridorTransitionGroup group;
    ASSERT_TRUE(bindSubassembly(group, *corridor, road, first, lane(0, 1), code));
    EXPECT_EQ(group.saByRegion, (RegionBindings{{first, lane(0, 1)}, {second, lane(1, 1)}}));
    ASSERT_TRUE(bindSubassembly(group, *corridor, road, second, lane(1, 0), code));
    EXPECT_EQ(group.saByRegion, (RegionBindings{{first, lane(0, 0)}, {second, lane(1, 0)}}));
    EXPECT_FALSE(bindSubassembly(group, *corridor, road, Guid::create(), lane(1, 0), code));
    EXPECT_EQ(group.saByRegion.size(), 2u) << "the old ones stay";

    open<RvcDbSubassembly>(lane(0, 1), Access::write)->setSubassemblyName("Bus lane");
    ASSERT_TRUE(bindSubassembly(group, *corridor, road, first, lane(0, 1), subassembly));
    EXPECT_EQ(group.saByRegion, (RegionBindings{{first, lane(0, 1)}})) << "the next rebuild decides";

    EXPECT_EQ(representativeSubassembly(group), lane(0, 1));
    ASSERT_TRUE(addTransition(group, "Width"));
    EXPECT_EQ(group.transitions[0].saSide, RvcTransitionSide::none);
    EXPECT_EQ(readTransitionParameterValue(lane(0, 1), "Width")->asDouble(), 4);
    EXPECT_FALSE(readTransitionParameterValue(lane(0, 1), "width"));
}

// The outer lane begins on the line along the edge of the inner one.
TEST_F(SubassemblyPlaces, GoOnAlsoWhenOnlyTheirEdgeHasACode) {
    struct BareLane : Lane {
        void draw(Subassembly::CrossSection& section) const override {
            const auto crown = section.point(0, 0);
            section.link({crown, section.point(section[width], 0, {"Edge"})}, {"Top"});
        }
    };
    RvcDotNetUtils::offer(code, {{"Lane", Subassembly::makeCode<BareLane>}});
    corridor->rebuildAll(true);
    const Guid first = region(line, 0).stations.guid, second = region(line, 1).stations.guid;
    RvcCorridorTransitionGroup group;
    ASSERT_TRUE(bindSubassembly(group, *corridor, model.baselines[line].guid, first, lane(0, 1),
                                RvcCorridorTransitionGroup::NameType::code));
    EXPECT_EQ(group.saByRegion, (RegionBindings{{first, lane(0, 1)}, {second, lane(1, 1)}}));
}

// Nobody knows yet whether the subassembly goes on in a region that is not built, and behind it.
TEST_F(RebuildTest, APickGoesOnAsFarAsRegionsAreBuilt) {
    const CxDbObjectId assembly = addAssembly(2);
    const uint32_t line = addRoad({assembly, assembly, assembly, assembly});
    const CxDbObjectId lane = region(line, 0).assemblyData.getSubassemblyIds()[1];
    corridor->rebuildAll(true);
    ASSERT_TRUE(corridor->overrideSubassemblyParamAtStation({line, 50, lane}, "Width", ParamKind::real));
    corridor->setRegionVisible(line, 2, false);
    corridor->rebuildAll(true); // keeps only that parameter
    const auto pick = [&](uint32_t index) {
        RvcCorridorTransitionGroup group;
        EXPECT_TRUE(bindSubassembly(group, *corridor, model.baselines[line].guid, region(line, index).stations.guid,
                                    lane, RvcCorridorTransitionGroup::NameType::code));
        std::string bound;
        for (const CorridorRegion& each : model.baselines[line].regions) {
            const auto found = group.saByRegion.find(each.stations.guid);
            bound += found == group.saByRegion.end() ? '?' : found->second.isNull() ? '-' : 'x';
        }
        return bound;
    };
    EXPECT_EQ(pick(0), "xx??");
    for (const char* line : {"Crown", "Edge"})
        corridor->setCodeOn(ElementKind::point, line, false);
    EXPECT_EQ(pick(0), "xx??") << "both regions have the same lane, with lines or without";
    EXPECT_EQ(pick(2), "??x?");
    EXPECT_EQ(pick(3), "???x");
}

TEST_F(SubassemblyPlaces, TellWhatATransitionDrives) {
    const Guid road = model.baselines[line].guid, first = region(line, 0).stations.guid,
               second = region(line, 1).stations.guid;
    for (const uint32_t index : {0, 1})
        open<RvcDbAssembly>(region(line, index).assemblyId, Access::write)->updateSubassemblyLayouts();
    const RvcCorridorTransitionEvaluator evaluator(collectBaselineRegionTable(*corridor, road));
    RvcCorridorTransitionGroup group{.saName = "Lane", .nameType = RvcCorridorTransitionGroup::NameType::code};
    group.transitions = {{.param = "Width", .startStation = 25}};
    evaluator.resolveSubassemblies(group);
    EXPECT_EQ(group.saByRegion, (RegionBindings{{second, lane(1, 0)}, {second, lane(1, 1)}})) << "equally near";
    EXPECT_EQ(evaluator.stationRange(group), (StationSpan{20, 40}));

    group.transitions[0].startStation.reset();
    evaluator.resolveSubassemblies(group);
    EXPECT_EQ(group.saByRegion, (RegionBindings{{first, lane(0, 0)}, {first, lane(0, 1)}})) << "the first region";

    group.saByRegion = {{first, lane(0, 1)}, {second, lane(1, 0)}};
    EXPECT_EQ(evaluator.subassemblyAtStation(group, 5), lane(0, 1));
    EXPECT_EQ(evaluator.subassemblyAtStation(group, 35), lane(1, 0));
    EXPECT_EQ(evaluator.subassemblyAtStation(group, 99), representativeSubassembly(group));
}
