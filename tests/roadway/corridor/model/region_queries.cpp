#include "roadway/corridor/model/region_queries.h"

#include "tests/roadway/corridor/model/corridor_fixture.h"

TEST_F(CorridorTest, StationsAreKeptWithTheirRegion) {
    const uint32_t baseline = addBaseline({{0, 100}, {100, 200}});
    const Guid shared{{1}}, inside{{2}}, unknown{{3}};
    const std::map<Guid, uint32_t> regions{{shared, 1}, {inside, 1}};
    EXPECT_EQ(filterStationsInRegion(*corridor, baseline, regions, {{shared, 100}, {inside, 150}, {unknown, 150}}),
              (std::map<Guid, double>{{inside, 150}}));
    EXPECT_FALSE(isStationInRegion(*corridor, baseline, 2, 150));
}
