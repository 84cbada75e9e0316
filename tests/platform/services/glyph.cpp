/*
 * Draws glyphs through a view of known scale and compares the picture with sizes worked out by
 * hand. Glyph sizes are given in pixels, so the view's units per pixel turn them into drawing
 * units; line widths follow the lineweight in the same way.
 */
#include "platform/services/glyph.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

/// A view with half a drawing unit for each pixel.
View halfUnits() {
    View view;
    view.upperRight = {100, 50};
    view.windowSize = {200, 100};
    return view;
}

} // namespace

TEST(Glyph, KeepsItsSizeOnTheScreen) {
    RvcPointGlyph arrow({10, 10, 5}, {0, 3, 0}), circle({10, 10, 5}, {0, 1, 0}, 2, 0);
    arrow.filled = true;
    arrow.scale = 3;
    const Picture arrowPicture = drawOne(arrow, halfUnits()), circlePicture = drawOne(circle, halfUnits());
    ASSERT_EQ(arrowPicture.size(), 1u);
    // Those 48 pixels are 24 units at half a unit each, so this point's y is 10 + 24 = 34.
    EXPECT_TRUE(arrowPicture[0].points[2].isEqualTo({10, 34, 5})) << "4 * 3 * 4 pixels ahead";
    EXPECT_EQ(arrowPicture[0].traits.fillType, 1);
    ASSERT_EQ(circlePicture.size(), 1u);
    EXPECT_DOUBLE_EQ(arcOf(circlePicture[0]).radius, 2);
}

TEST(Glyph, WideLinesHaveTheWidthOfTheirLineweight) {
    EXPECT_DOUBLE_EQ(lineWidth(254, 0.5), 4.8);
    // The weight -1 falls back to a width of one pixel, here half a unit.
    EXPECT_DOUBLE_EQ(lineWidth(-1, 0.5), 0.5);

    struct Frame : RvcGlyph {
        void draw(CxGiWorldDraw& out) override {
            out.traits.lineweight = 254;
            drawWide(out, std::array<CxGePoint3d, 3>{{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}}, pixelSize(out), true);
            drawWide(out, CxGeCircArc3d::circle({}, 1), pixelSize(out));
        }
    } frame;
    const Picture picture = drawOne(frame, halfUnits());
    ASSERT_EQ(picture.size(), 2u);
    // Closing the line of three points adds a fourth.
    EXPECT_EQ(picture[0].points.size(), 4u);
    EXPECT_DOUBLE_EQ(picture[0].width, 4.8);
    EXPECT_DOUBLE_EQ(picture[1].width, 4.8);
}

TEST(Glyph, DrawingsMayLeaveLineweightsOut) {
    CxDbDatabase drawing;
    EXPECT_TRUE(showsLineweights(&drawing));
    drawing.setShowsLineweights(false);
    EXPECT_FALSE(showsLineweights(&drawing));
    const WorkingDatabase working(&drawing);
    // Null stands for the working database, whose lineweights were switched off above.
    EXPECT_FALSE(showsLineweights(nullptr));
}
