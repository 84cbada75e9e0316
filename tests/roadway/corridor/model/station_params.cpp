#include "roadway/corridor/model/station_map.h"

#include <gtest/gtest.h>

TEST(StationParams, OverrulingValuesBeginWithTheOwnOne) {
    const CxDbObjectId lane(1);
    RvcRoadwayStateData result;
    result.provideSubassemblyData(lane).setRunParam("Width", ParamKind::real, false)->set(3.5);
    result.getSubassemblyData(lane)
        ->setRunParam("Width", ParamKind::real, false)
        ->setReference({CxDbObjectId(7), "Width"});
    StationMap stations;
    stations.setDataAtStation(100, result);

    const auto width = [&](bool ignoreRunParams = false) {
        const auto found = stations.findParamAtStation(100.00005, lane, "Width", ParamKind::real, ignoreRunParams);
        return std::pair(*found.value->get<double>(), found.isRunParam);
    };
    RvcVantrelParamValue* value = stations.runParamAtStationForWrite(100, lane, "Width", ParamKind::real);
    EXPECT_EQ(value->get<double>(), 3.5);
    EXPECT_FALSE(value->reference());
    value->set(4.0);
    EXPECT_EQ(stations.runParamAtStationForWrite(100, lane, "Width", ParamKind::real)->get<double>(), 4.0);
    EXPECT_EQ(width(), std::pair(4.0, true));
    EXPECT_EQ(width(true), std::pair(3.5, false));
    EXPECT_TRUE(stations.clearRunParamsAtStation(100, lane));
    EXPECT_EQ(width(), std::pair(3.5, false));

    EXPECT_EQ(stations.runParamAtStationForWrite(101, lane, "Width", ParamKind::real), nullptr);
    EXPECT_FALSE(stations.findParamAtStation(100, CxDbObjectId(2), "Width", ParamKind::real));
    EXPECT_FALSE(stations.clearRunParamsAtStation(100, CxDbObjectId(2)));
}
