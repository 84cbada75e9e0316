/*
 * Ids and a flag are collected in one shared tracker while tracking calls nest, and the collected
 * state is handed to a callback when the tracking ends. The test first feeds the tracker without
 * any tracking, then nests two starts and follows the stops.
 */
#include "roadway/codefiles/change_tracker.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

TEST(ChangeTracker, ReportsAtTheOutermostStop) {
    CxDbDatabase drawing;
    const CxDbObjectId id = drawing.layers();
    RvcSAChangeTracker& tracker = RvcSAChangeTracker::Instance();
    int reports = 0;
    const auto report = [&](const RvcSAChangeTracker& collected) {
        ++reports;
        EXPECT_EQ(collected.missing(), std::set{id});
        EXPECT_TRUE(collected.isNetworkLocationDetected());
    };
    tracker.addMissingSA(id);
    EXPECT_TRUE(tracker.missing().empty()) << "nobody tracks";
    // Unlike the id above, the flag is kept although nobody tracks yet: the report later expects
    // to see it.
    tracker.markNetworkLocationDetected();

    tracker.startTracking();
    tracker.startTracking();
    tracker.addMissingSA(id);
    // A null id is left out, so the reported set holds one id.
    tracker.addMissingSA({});
    tracker.stopTracking(report);
    EXPECT_EQ(reports, 0);
    // A stop with an empty callback does not use up what was collected: the next stop still
    // reports the id.
    tracker.stopTracking({});
    tracker.stopTracking(report);
    EXPECT_EQ(reports, 1);
    EXPECT_TRUE(tracker.missing().empty());
    EXPECT_FALSE(tracker.isNetworkLocationDetected());
}
