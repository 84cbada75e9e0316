#include "roadway/corridor/editing/region_insertion.h"

#include "tests/roadway/corridor/model/corridor_fixture.h"

namespace {

struct RegionInsertion : CorridorTest {
    const RvcRegionFrequency frequency;
    std::vector<StationSpan> spans() const {
        std::vector<StationSpan> all;
        for (const RegionRange& range : model.baselines[0].regionRanges())
            all.push_back(range);
        return all;
    }
};

TEST_F(RegionInsertion, TakesThePlaceThatWasAskedForOrTheLastOne) {
    addBaseline({{0, 10}, {10, 20}});
    EXPECT_EQ(corridor->insertRegionWithRange(0, {}, frequency, {20, 30}), 2u);
    EXPECT_EQ(corridor->insertRegionWithRange(0, {}, frequency, {1, 2}, 0), 0u);
    EXPECT_EQ(corridor->insertRegionWithRange(0, {}, frequency, {30, 40}, 17), 4u);
    EXPECT_EQ(corridor->insertRegionWithRange(1, {}, frequency, {0, 1}), RvcDbCorridor::noIndex);
    EXPECT_EQ(corridor->insertRegionWithRange(0, id, frequency, {0, 1}), RvcDbCorridor::noIndex) << "no assembly";
    EXPECT_EQ(spans(), (std::vector<StationSpan>{{1, 2}, {0, 10}, {10, 20}, {20, 30}, {30, 40}}));
}

TEST_F(RegionInsertion, FillsTheGapBesideARegion) {
    addBaseline({{50, 100}, {120, 200}});
    EXPECT_EQ(corridor->insertRegionAfter(0, {}, frequency, 1), 2u);
    EXPECT_EQ(corridor->insertRegionAfter(0, {}, frequency, 0), 1u);
    EXPECT_EQ(corridor->insertRegionBefore(0, {}, frequency, 0), 0u);
    EXPECT_EQ(spans(), (std::vector<StationSpan>{{0, 50}, {50, 100}, {100, 120}, {120, 200}, {200, 230}}));
    EXPECT_EQ(corridor->insertRegionAfter(0, {}, frequency, 9), RvcDbCorridor::noIndex);
}

TEST_F(RegionInsertion, WithoutARangeFollowsTheAlignment) {
    addBaseline();
    corridor->insertRegion(0, {}, frequency);
    EXPECT_EQ(spans(), (std::vector<StationSpan>{{0, 230}}));
    EXPECT_TRUE(model.baselines[0].regions[0].stations.range.followsEnd);
}

TEST_F(RegionInsertion, CompletesTheOptionsAsTheirSetterDoes) {
    addBaseline();
    corridor->insertRegion(0, {}, frequency);
    EXPECT_EQ(corridor->regionFrequency(0, 0)->frequencyOptions, uint32_t{StationKind::arcIncrements});
}

// Corridors that are in no drawing have no assemblies to name.
TEST_F(RegionInsertion, TakesAStructureInPlaceOfAnAssembly) {
    RvcAssemblyData structure;
    structure.addOffsetBaseline("Path", 8, 0);
    addBaseline();
    EXPECT_EQ(corridor->insertRegionFromAssemblyData(0, frequency, structure), RvcDbCorridor::noIndex);
    RvcDbCorridor loose;
    loose.addBaseline(road.alignment);
    EXPECT_EQ(loose.insertRegionFromAssemblyData(0, frequency, structure), 0u);
    EXPECT_EQ(loose.getRegionOffsetBaselineNames(0, 0), std::vector<std::string>{"Path"});
}

TEST_F(RegionInsertion, MakesTheCorridorOutOfDate) {
    addBaseline();
    settle();
    corridor->insertRegion(0, {}, frequency);
    EXPECT_EQ(model.buildState(), BuildState::outOfDate);
    EXPECT_EQ(model.baselines[0].buildState(), BuildState::partly) << "the other region stays as it is";
}

TEST_F(RegionInsertion, GivesCommandsANameThatIsFree) {
    addBaseline({{0, 100}});
    corridor->setRegionName(0, 0, "Bend");
    const auto settings = readRegionSettings(*corridor, 0, 0);
    EXPECT_EQ(insertRegion(id, 0, *settings, "bend", {150, 200}), 1u);
    EXPECT_EQ(insertRegion(id, 0, *settings, "Bend", {110, 140}), 1u);
    EXPECT_EQ(corridor->regionName(0, 2), "bend (1)");
    EXPECT_EQ(corridor->regionName(0, 1), "Bend (2)");
    EXPECT_EQ(makeUniqueRegionName(*corridor, "Bend", 0, 0), "Bend") << "its own name is free";
    EXPECT_FALSE(insertRegion(id, 7, *settings, "Bend", {0, 1}));
}

} // namespace
