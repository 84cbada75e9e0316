#include "platform/framework/subentity_services.h"

#include "platform/framework/coordinate_systems.h"
#include "platform/host/rx/services.h"

#include <gtest/gtest.h>

TEST(SubEntServices, SelectionsLiveUntilTheyAreDropped) {
    auto* services = service<RvcSubEntServices>();
    ASSERT_TRUE(services);
    const CxDbObjectId corridor(7), other(8);
    EXPECT_FALSE(services->selection(corridor, false));
    services->selection(corridor, true)->insert({5, 5});
    services->selection(other, true);
    services->endGripQuery(corridor);
    services->endGripQuery(other);
    ASSERT_TRUE(services->selection(corridor, false));
    EXPECT_EQ(services->selection(corridor, false)->size(), 1u);
    EXPECT_FALSE(services->selection(other, false));
    services->dropSelection(corridor);
    EXPECT_FALSE(services->selection(corridor, false));
}

TEST(CoordSysService, KnowsGeographicCoordinatesOnly) {
    const auto* systems = service<RvcCoordSysService>();
    ASSERT_TRUE(systems);
    EXPECT_FALSE(systems->transformer("UTM84-32N", "LL84"));
    double longitude = 11.5, latitude = 48.1;
    EXPECT_TRUE(systems->transformer("LL84", "LL84")->transform(longitude, latitude));
    EXPECT_EQ(longitude, 11.5);
}
