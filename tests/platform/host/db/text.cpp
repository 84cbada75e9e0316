/*
 * Checks how a text measures, wraps and places itself, from contents, height, width, attachment
 * and rotation set directly on an object outside of a drawing.
 */
#include "platform/host/db/text.h"

#include "platform/geometry/plane.h"

#include <gtest/gtest.h>

#include <numbers>

TEST(Text, SizeDependsOnWordsAndHeightOnly) {
    CxDbMText text;
    EXPECT_EQ(text.actualWidth(), 0);
    EXPECT_EQ(text.actualHeight(), 0);
    EXPECT_FALSE(text.getGeomExtents());
    text.textHeight = 3;
    text.contents = "Böschung\n1:2";
    // The wider line counts 8 characters, although it has 9 bytes, of 0.7 * 3 = 2.1 each. A second
    // line adds 5/3 of the height: 3 + 5 = 8.
    EXPECT_DOUBLE_EQ(text.actualWidth(), 8 * 2.1);
    EXPECT_DOUBLE_EQ(text.actualHeight(), 8);
}

TEST(Text, WrapsBetweenWords) {
    CxDbMText text;
    text.textHeight = 1;
    text.contents = "cut and fill\n\nembankment slope";
    text.width = 0.7 * 7;
    EXPECT_EQ(text.lines(), (std::vector<std::string>{"cut and", "fill", "", "embankment", "slope"}));
}

TEST(Text, AttachmentAndRotationPlaceItsBox) {
    CxDbMText text;
    text.contents = "ab";
    text.textHeight = 10;
    text.location = {100, 50, 7};
    const struct {
        int attachment;
        CxGePoint3d lowerLeft;
    } cases[] = {{1, {100, 40, 7}}, {5, {93, 45, 7}}, {9, {86, 50, 7}}};
    for (const auto& [attachment, lowerLeft] : cases) {
        text.attachment = attachment;
        EXPECT_TRUE(text.corners()[0].isEqualTo(lowerLeft)) << attachment;
    }
    text.rotation = std::numbers::pi / 2;
    // The box is 14 wide; a quarter turn takes the offset (-14, 0) to (0, -14), hence 50 - 14 =
    // 36.
    EXPECT_TRUE(text.corners()[0].isEqualTo({100, 36, 7}));
    ASSERT_EQ(text.subTransformBy(CxGeMatrix3d::scaling(2, text.location)), Crvx::eOk);
    EXPECT_DOUBLE_EQ(text.actualHeight(), 20);
}
