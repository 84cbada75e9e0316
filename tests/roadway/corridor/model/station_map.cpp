#include "roadway/corridor/model/station_map.h"

#include <gtest/gtest.h>

namespace {

const CxDbObjectId lane(1);

RvcRoadwayStateData result(double offset) {
    RvcRoadwayStateData data;
    data.provideSubassemblyData(lane).addPoint(offset, 0);
    return data;
}

double offsetAt(const StationMap& map, double station, double tolerance = corridorTolerance) {
    const RvcRoadwayStateData* data = map.dataAtStation(station, tolerance);
    return data ? data->getPoint(lane, 0)->position().y : -1;
}

TEST(StationMap, TakesNearStationsForOne) {
    StationMap map;
    map.setDataAtStation(100, result(1));
    map.setDataAtStation(200, result(2));
    EXPECT_EQ(offsetAt(map, 100.00009), 1);
    EXPECT_EQ(offsetAt(map, 99.99991), 1);
    EXPECT_EQ(offsetAt(map, 100.00011), -1);
    EXPECT_EQ(offsetAt(map, 199.6, 0.5), 2);
    EXPECT_EQ(offsetAt(map, 199.4, 0.5), -1);
    EXPECT_EQ(offsetAt(map, 100.00009, 0), 1) << "no tolerance is the usual one";

    map.setDataAtStation(100.00015, result(3));
    map.setDataAtStation(100.00008, result(4)); // near to both
    EXPECT_EQ(map.stations(), (std::vector{100.00008, 200.0}));
    EXPECT_EQ(offsetAt(map, 100), 4);
}

TEST(StationMap, KeepsWhatWasChangedByHand) {
    StationMap map;
    for (const double station : {10, 20, 30, 40, 50})
        map.setDataAtStation(station, result(station));
    map.dataAtStationForWrite(20)->getSubassemblyData(lane)->setMarked(true);
    map.dataAtStationForWrite(30)->getSubassemblyData(lane)->setRunParam("Width", ParamKind::real, true);

    map.updateForStations({10, 20.00001, 30, 40});
    EXPECT_EQ(map.stations(), (std::vector{10.0, 20.0, 30.0, 40.0}));
    map.clearComputed();
    EXPECT_EQ(map.stations(), (std::vector{20.0, 30.0}));
    EXPECT_EQ(offsetAt(map, 20), 20);
    EXPECT_EQ(map.dataAtStation(30)->getPointCount(lane), 0u);
    EXPECT_TRUE(map.dataAtStation(30)->hasRunParameters());
}

TEST(StationMap, ReadsAllResultsAndFindsTheFirstOfNearOnes) {
    std::string bytes;
    FieldList out(bytes, false);
    out.value(uint32_t{3});
    for (const double station : {10.0, 10.00005, 20.0}) {
        out.value(station);
        result(station).fields(out);
    }
    StationMap map;
    map.setDataAtStation(5, result(5));
    FieldList in(bytes, true);
    map.fields(in);
    EXPECT_EQ(in.status(), Crvx::eOk);
    EXPECT_EQ(map.stations(), (std::vector{10.0, 10.00005, 20.0})) << "a line that got shorter brings some together";
    EXPECT_EQ(offsetAt(map, 10), 10);
    EXPECT_EQ(offsetAt(map, 10.00005), 10);
}

} // namespace
