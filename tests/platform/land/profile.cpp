#include "platform/land/profile.h"

#include "platform/base/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/land/alignment.h"

#include <gtest/gtest.h>

TEST(Profile, IsFiledUndoneAndCopied) {
    CxDbDatabase drawing;
    const CxDbObjectId road =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 100, {{300}}}))->objectId();
    const std::vector<ProfilePoint> hill{{100, 50}, {200, 54, 80}, {300, 52}, {400, 53}};
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbVAlignment>(road, hill))->objectId();
    drawing.undo().clear();
    {
        const auto profile = open<RvcDbVAlignment>(id, Access::write);
        EXPECT_EQ(profile->setPoints({{100, 50}}), Crvx::eInvalidInput);
        EXPECT_EQ(profile->setPoints({{100, 50}, {400, 60}}), Crvx::eOk);
        EXPECT_EQ(profile->gradeAt(200), 10.0 / 300);
        EXPECT_EQ(profile->stationOf({25, -3, 0}), 125);
    }
    drawing.undo().undo();
    const auto profile = open<RvcDbVAlignment>(id, Access::read);
    EXPECT_EQ(profile->points(), hill);
    const auto copy = profile->clone();
    EXPECT_EQ(static_cast<RvcDbVAlignment&>(*copy).elevationAt(150), 52);
    EXPECT_EQ(static_cast<RvcDbVAlignment&>(*copy).alignmentId(), road);
}

TEST(Profile, OneThatSamplesASurfaceFollowsIt) {
    RvcDbVAlignment profile;
    EXPECT_EQ(profile.kind(), RvcDbVAlignment::designed);
    EXPECT_EQ(profile.flags(), 0u);
    setValue(profile, attr::samplesSurface, true);
    EXPECT_EQ(profile.kind(), RvcDbVAlignment::sampled);
    EXPECT_EQ(profile.flags(), RvcDbVAlignment::followsSurface | RvcDbVAlignment::hasFixedPoints);
}
