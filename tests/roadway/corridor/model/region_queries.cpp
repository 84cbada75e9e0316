#include "roadway/corridor/model/region_queries.h"

#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

TEST_F(CorridorTest, StationsAreKeptWithTheirRegion) {
    const uint32_t baseline = addBaseline({{0, 100}, {100, 200}});
    const Guid shared{{1}}, inside{{2}}, unknown{{3}};
    const std::map<Guid, uint32_t> regions{{shared, 1}, {inside, 1}};
    EXPECT_EQ(filterStationsInRegion(*corridor, baseline, regions, {{shared, 100}, {inside, 150}, {unknown, 150}}),
              (std::map<Guid, double>{{inside, 150}}));
    EXPECT_FALSE(isStationInRegion(*corridor, baseline, 2, 150));
}

TEST_F(RebuildTest, WhatUsersEnteredIsSeenFromTheStationBefore) {
    const uint32_t line = addRoad({addAssembly()});
    corridor->rebuildAll(true);
    const CxDbObjectId lane = region(line, 0).assemblyData.getSubassemblyIds()[0];
    EXPECT_FALSE(nextStationHasFlaggedSubassembly(*corridor, line, 5));
    corridor->overrideSubassemblyParamAtStation({line, 10, lane}, "Width", ParamKind::real)->set(5.0);
    EXPECT_TRUE(stationHasFlaggedSubassembly(*corridor, line, 10));
    EXPECT_TRUE(nextStationHasFlaggedSubassembly(*corridor, line, 5));
    for (const double station : {0.00005, 10.0, 15.0, 20.5}) // on a result, before another one, outside
        EXPECT_FALSE(nextStationHasFlaggedSubassembly(*corridor, line, station)) << station;
    EXPECT_FALSE(nextStationHasFlaggedSubassembly(*corridor, line + 1, 5));

    corridor->addCodeAtStation(ElementKind::point, {line, 20, lane, 1}, "Kerb");
    EXPECT_TRUE(nextStationHasSubassemblyError(*corridor, line, 15));
    corridor->setStationFlag(line, 20, RvcDbCorridor::StationFlag::keepsMarked, false);
    EXPECT_FALSE(nextStationHasSubassemblyError(*corridor, line, 15)) << "the next rebuild drops it";
}
