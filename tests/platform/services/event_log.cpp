/*
 * An event lands in the log of the drawing passed with it, or of the working database when none is
 * passed, and not in the other's.
 */
#include "platform/services/event_log.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

TEST(EventLog, BelongsToADrawing) {
    CxDbDatabase road, other;
    const WorkingDatabase working(&road);
    postEvent({RvcEvent::warning, "Corridor", "Target missing"});
    postEvent({RvcEvent::error, "Corridor", "No profile", EventPlace{.minimum = {1, 2, 3}}}, &other);
    ASSERT_EQ(eventLog(&road).size(), 1u);
    EXPECT_EQ(eventLog(&road)[0].message, "Target missing");
    EXPECT_EQ(eventLog(&other).at(0).place->minimum, (CxGePoint3d{1, 2, 3}));
}
