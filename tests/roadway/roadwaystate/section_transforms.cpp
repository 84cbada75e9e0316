#include "roadway/roadwaystate/section_transforms.h"

#include <gtest/gtest.h>

TEST(SectionSideTransforms, ChooseTheSideByTheOffset) {
    RvcSectionSideTransforms sides{
        .left = RvcSectionTransform{.matrix = CxGeMatrix2d::translation({1, 0}), .point = {11, 5, 2}}};
    EXPECT_FALSE(sides.moved({10, 5, 7}, 3));
    EXPECT_FALSE(sides.moved({10, 5, 7}, 0));
    EXPECT_EQ(sides.moved({10, 5, 7}, -3)->point, (CxGePoint3d{11, 5, 5}));
    EXPECT_EQ(sides.moved({9, 5, 7}, -2)->point, (CxGePoint3d{10, 5, 7})); // not the end of the section
    sides.isAbsolute = true;
    EXPECT_EQ(sides.moved({10, 5, 7}, -3)->point, (CxGePoint3d{11, 5, 2}));
    sides.excludes = true;
    sides.excludedLow = -3;
    EXPECT_FALSE(sides.moved({10, 5, 7}, -3));
}
