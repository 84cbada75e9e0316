#include "roadway/roadwaystate/section_transforms.h"

#include <gtest/gtest.h>

// The centre line lies at (10, 0), and the cross-section runs up from there on the left side.
TEST(SectionSideTransforms, BendTheSideOfTheOffset) {
    const CxGePoint2d centre{10, 0};
    const auto moved = [&](const RvcSectionSideTransforms& sides, double offset) {
        const auto found = sides.moved({10, std::abs(offset), 7}, offset, centre);
        return found ? found->point : CxGePoint3d();
    };
    // The left side is stretched to the double length, and lowered by 2 at its end, which lies 4 away
    RvcSectionSideTransforms sides{
        .left = RvcSectionTransform{.matrix = CxGeMatrix2d::scaling(2, centre), .point = {10, 8, 2}}};
    EXPECT_EQ(moved(sides, 3), CxGePoint3d());
    EXPECT_EQ(moved(sides, 0), CxGePoint3d());
    EXPECT_EQ(moved(sides, -4), (CxGePoint3d{10, 8, 5}));
    EXPECT_EQ(moved(sides, -1), (CxGePoint3d{10, 2, 6.5}));
    sides.isAbsolute = true;
    EXPECT_EQ(moved(sides, -4), (CxGePoint3d{10, 8, 2}));
    EXPECT_EQ(moved(sides, -1), (CxGePoint3d{10, 2, 7}));

    // The transform holds only for what lies more than 3 away, where the slope begins: the road stays
    sides.excludes = true;
    sides.excludedLow = -3;
    sides.left->matrix = CxGeMatrix2d::scaling(2, {10, 3});
    sides.left->point = {10, 5, 2};
    EXPECT_EQ(moved(sides, -2), CxGePoint3d());
    EXPECT_EQ(moved(sides, -4), (CxGePoint3d{10, 5, 2}));
    // The beginning of the slope moves by 3, and the road with it.
    sides.left->matrix = CxGeMatrix2d::translation({3, 0}) * sides.left->matrix;
    EXPECT_EQ(moved(sides, -3), (CxGePoint3d{13, 3, 7}));
    EXPECT_EQ(moved(sides, -1), (CxGePoint3d{11, 1, 7}));
    // There the road is lowered by 3, and the slope less and less towards its end.
    sides.left->point.x = 13;
    sides.left->edgeDrop = 3;
    EXPECT_EQ(moved(sides, -1), (CxGePoint3d{11, 1, 6}));
    EXPECT_EQ(moved(sides, -3), (CxGePoint3d{13, 3, 4}));
    EXPECT_EQ(moved(sides, -3.5), (CxGePoint3d{13, 4, 5.5}));
    EXPECT_EQ(moved(sides, -4), (CxGePoint3d{13, 5, 2}));
}
