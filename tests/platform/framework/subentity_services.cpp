#include "platform/framework/subentity_services.h"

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
