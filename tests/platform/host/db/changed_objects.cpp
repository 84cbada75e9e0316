#include "platform/host/db/changed_objects.h"

#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"

#include <gtest/gtest.h>

// Who copies thousands of objects holds all of them open until the last one is there.
TEST(ChangedObjects, ComeOnceForAChangeAndOnceMoreWhenTheyHaveClosed) {
    CxDbDatabase drawing;
    ChangedObjects changes(desc<CxDb3dPolyline>(), drawing);
    EXPECT_TRUE(changes.take().empty());
    auto first = drawing.add(std::make_unique<CxDb3dPolyline>());
    auto second = drawing.add(std::make_unique<CxDb3dPolyline>());
    const CxDbObjectIdArray both{first->objectId(), second->objectId()};
    EXPECT_EQ(changes.take(), both);
    EXPECT_TRUE(changes.take().empty()) << "both are still open";
    second->assertWriteEnabled();
    EXPECT_EQ(changes.take(), CxDbObjectIdArray{both[1]});
    first.close();
    second.close();
    EXPECT_EQ(changes.take(), both);
    EXPECT_TRUE(changes.take().empty());
    open<CxDb3dPolyline>(both[0], Access::write); // and changed nothing
    EXPECT_TRUE(changes.take().empty());
}
