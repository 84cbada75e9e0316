#include "roadway/roadwaystate/section_frame.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "tests/support/road_lines.h"

#include <gtest/gtest.h>

#include <numbers>

TEST(SectionFrame, CarriesOffsetsFromOneAlignmentToAnother) {
    CxDbDatabase drawing;
    const auto add = [&](CxGePoint2d start, double direction) { return addStraight(drawing, start, 100, direction); };
    const CxDbObjectId road = add({0, 0}, 0), beside = add({0, -5}, 0), back = add({100, -5}, std::numbers::pi);
    const CxGePoint3d point{7, 2, 3};
    EXPECT_FALSE(sectionTransformBetweenAlignments(road, road, 10));
    EXPECT_TRUE((*sectionTransformBetweenAlignments(road, beside, 10) * point).isEqualTo({7, 7, 3}));
    EXPECT_TRUE((*sectionTransformBetweenAlignments(road, back, 10) * point).isEqualTo({7, 3, 3}));
    EXPECT_FALSE(sectionTransformBetweenAlignments(road, back, 200));
    EXPECT_FALSE(sectionTransformBetweenAlignments({}, back, 10));
}
