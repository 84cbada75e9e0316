#include "tests/roadway/corridor/model/corridor_fixture.h"

namespace {

using Stations = std::vector<double>;

struct StationResults : CorridorTest {
    const CxDbObjectId lane{1}, ditch{2};

    StationResults() {
        addBaseline({{0, 100}, {100, 200}});
        for (const double station : {50, 100})
            region(0).putStationData(station, section());
        for (const double station : {100, 150})
            region(1).putStationData(station, section());
        settle();
    }
    CorridorRegion& region(uint32_t index) { return model.baselines[0].regions[index]; }
    RvcRoadwayStateData section() const {
        RvcRoadwayStateData result;
        for (const CxDbObjectId id : {lane, ditch})
            result.provideSubassemblyData(id).addPoint(0, 0, "Crown");
        return result;
    }
    void mark(double station, CxDbObjectId subassembly) {
        corridor->addCodeAtStation(ElementKind::point, {0, station, subassembly, 0}, "Edge");
    }
};

TEST_F(StationResults, AreMarkedUntilTheirScopeIsCleared) {
    EXPECT_FALSE(corridor->isMarked());
    mark(50, lane);
    mark(50, ditch);
    mark(150, lane);
    EXPECT_EQ(corridor->getMarkedStations(0), (Stations{50, 150}));
    EXPECT_TRUE(corridor->isMarked({.baseline = 0, .region = 1}));
    EXPECT_FALSE(corridor->isMarked({.baseline = 0, .station = 100}));
    EXPECT_EQ(model.baselines[0].buildState(), BuildState::upToDate) << "the result is as the user wants it";
    EXPECT_TRUE(corridor->isOutOfDate()) << "the feature lines have yet to follow";

    corridor->clearMarks({.baseline = 0, .station = 50, .subassembly = lane});
    EXPECT_TRUE(corridor->isMarked({.baseline = 0, .station = 50})) << "the other subassembly";
    EXPECT_TRUE(corridor->isOutOfDate());
    corridor->clearMarks({.baseline = 0, .region = 0});
    EXPECT_EQ(corridor->getMarkedStations(0), Stations{150});
    RvcRoadwayStateData& away = region(1).entriesAway[300] = section();
    away.getSubassemblyData(lane)->setMarked(true);
    corridor->clearMarks();
    EXPECT_FALSE(corridor->isMarked());
    EXPECT_FALSE(away.isMarked()) << "it would come back with the road there";
}

TEST_F(StationResults, LoseTheParametersThatOverruleTheirOwn) {
    for (const double station : {50, 150})
        corridor->overrideSubassemblyParamAtStation({0, station, lane}, "Width", ParamKind::real)->set(4.0);
    settle();
    corridor->setStationFlag(0, 150, RvcDbCorridor::StationFlag::usesRunParams, false);
    EXPECT_TRUE(corridor->isOutOfDate()) << "other parameters count now";
    EXPECT_EQ(corridor->getOverriddenStations(0), (std::map<double, bool>{{50, true}, {150, false}}));
    corridor->clearOverrides({.baseline = 0, .region = 1});
    EXPECT_EQ(corridor->getOverriddenStations(0), (std::map<double, bool>{{50, true}}));
    EXPECT_EQ(corridor->overrideSubassemblyParamAtStation({0, 70, lane}, "Width", ParamKind::real), nullptr);
}

TEST_F(StationResults, GoToTheRegionThatIsMeant) {
    EXPECT_TRUE(corridor->storeStateDataAtStation(0, 100, {}, 1));
    EXPECT_EQ(region(0).dataAtStation(100)->records().size(), 2u);
    EXPECT_TRUE(region(1).dataAtStation(100)->records().empty());
    EXPECT_TRUE(corridor->storeStateDataAtStation(0, 60, {}, 1));
    EXPECT_TRUE(region(0).dataAtStation(60)) << "the hint does not contain it";
    EXPECT_FALSE(corridor->storeStateDataAtStation(0, 201, {}));
    const size_t stations = region(0).stationSet.size();
    EXPECT_TRUE(corridor->storeStateDataAtStation(0, 60.00005, {}));
    EXPECT_EQ(region(0).stationSet.size(), stations) << "it is the same station";
    EXPECT_TRUE(corridor->storeStateDataAtStation(0, 60, {}));

    EXPECT_FALSE(corridor->moveStateDataToRegion(0, 1, 0, 150)) << "it still lies in its region";
    corridor->setRegionEndStation(0, 0, 150, false);
    corridor->setRegionStartStation(0, 1, 150, false);
    EXPECT_TRUE(corridor->moveStateDataToRegion(0, 1, 0, 150));
    EXPECT_EQ(corridor->getRegionStations(0, 0), (Stations{50, 60, 100, 150}));
    EXPECT_EQ(corridor->getRegionStations(0, 1), Stations{100});
}

TEST_F(StationResults, KnowTheirCodes) {
    EXPECT_TRUE(corridor->usesPointCode("Crown"));
    EXPECT_FALSE(corridor->usesPointCode("crown"));
    EXPECT_FALSE(corridor->usesLinkCode("Crown"));

    auto& lines = model.baselines[0].featureLines.emplace_back();
    lines.linesByCode = {{"Crown", {}}, {"Edge", {}}};
    EXPECT_EQ(corridor->getFeatureLineCodesAtStation(0, 50), std::vector<std::string>{"Crown"});
    corridor->deleteRegion(0, 1);
    EXPECT_EQ(corridor->getFeatureLineCodesAtStation(0, 50).size(), 2u) << "one region has them all";
}

} // namespace
