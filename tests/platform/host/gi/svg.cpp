/*
 * Turns recorded pictures into SVG text and searches it for paths, colours and counts. Most of
 * them are seen through one small view from above, whose round scale lets the expected pixel
 * coordinates be worked out by hand. Wireframe and shaded views of the same shapes show when faces
 * hide what lies behind them.
 */
#include "platform/host/gi/svg.h"

#include "platform/host/db/polyline.h"
#include "platform/host/db/text.h"
#include "platform/host/gi/draw_context.h"

#include <gtest/gtest.h>

namespace {

size_t countOf(std::string_view part, std::string_view text) {
    size_t count = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1))
        ++count;
    return count;
}

/// A level square, and a line that passes below it.
class Slab : public CxGiDrawable {
public:
    bool subWorldDraw(CxGiWorldDraw& out) override {
        out.traits.trueColor = CxCmColor::rgb(0xFF0000);
        // Runs 1 below the square along its middle, so the part from x = 2 to x = 8 is covered
        // when faces hide.
        out.line({0, 5, -1}, {10, 5, -1});
        out.traits.trueColor = CxCmColor::rgb(0x808080);
        out.shell(std::array<CxGePoint3d, 4>{{{2, 2, 0}, {8, 2, 0}, {8, 8, 0}, {2, 8, 0}}},
                  std::array{3, 0, 1, 2, 3, 0, 2, 3});
        return true;
    }
};

View above(int visualStyle) {
    View view;
    // Ten units across 100 pixels make 10 pixels for each unit.
    view.upperRight = {10, 10};
    view.windowSize = {100, 100};
    view.visualStyle = visualStyle;
    return view;
}

} // namespace

TEST(Svg, LinesAreClippedToTheWindowAndKeepTheirLook) {
    CxDbRay ray({5, 5, 0}, {1, 0, 0});
    ray.setColor(CxCmColor::index(1));
    ray.setLineweight(100);
    const std::string image = toSvg(drawOne(ray), above(View::wireframe2d));
    // The ray starts at 5 units, pixel 50, and is cut 50 pixels beyond the right edge. The
    // lineweight of 100 is 1 mm, which is 3.78 pixels at 96 to the inch.
    EXPECT_NE(image.find("stroke=\"#ff0000\" stroke-width=\"3.78\" d=\"M50 50L150 50\""), image.npos) << image;
}

TEST(Svg, AreasThatOverlapLeaveNoHole) {
    Recording recording{above(View::wireframe2d)};
    DrawContext out(recording);
    const CxGePoint3dArray square{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    out.fill(std::array{square});
    out.fill(std::array{square});
    // Two fill rules mean two separate paths. In one path under the even-odd rule, the equal
    // squares would cancel each other.
    EXPECT_EQ(countOf("fill-rule", toSvg(recording.picture, recording.view)), 2u);
}

TEST(Svg, FacesHideWhatLiesBehind) {
    Slab slab;
    const std::string flat = toSvg(drawOne(slab), above(View::wireframe2d)), shaded = toSvg(drawOne(slab), above(2));
    EXPECT_NE(flat.find("M0 50L100 50"), flat.npos) << flat;
    EXPECT_EQ(countOf("fill=\"none\"", flat), 2u) << "the line and the edges";
    EXPECT_EQ(flat.find("L100 50L"), flat.npos);
    // Searches just the start of the end point: the visible piece stops near pixel 20, where the
    // square begins.
    EXPECT_NE(shaded.find("M0 50L2"), shaded.npos) << shaded;
    EXPECT_EQ(shaded.find("M0 50L100 50"), shaded.npos);
    EXPECT_EQ(countOf("Z", shaded), 2u);
}

TEST(Svg, FacesHideOthersThatAreNearerOnTheWhole) {
    Recording recording{above(View::shaded)};
    DrawContext out(recording);
    const auto drawTriangle = [&](uint32_t colour, const std::array<CxGePoint3d, 3>& corners) {
        out.traits.trueColor = CxCmColor::rgb(colour);
        out.shell(corners, std::array{3, 0, 1, 2});
    };
    drawTriangle(0x00FF00, {{{0, 0, 0}, {10, 0, 10}, {0, 10, 0}}});
    const std::string one = toSvg(recording.picture, recording.view);
    // The large triangle lies in the plane z = x, this one in z = x - 1. Its mean height is about
    // 5.7 against 3.3, so sorting whole faces by height would paint it on top; the image must stay
    // the same instead.
    drawTriangle(0xFF0000, {{{6, 1, 5}, {8, 1, 7}, {6, 3, 5}}}); // just below it, where it rises highest
    EXPECT_EQ(toSvg(recording.picture, recording.view), one);
}

TEST(Svg, WordsAreEscaped) {
    CxDbMText text;
    text.contents = "cut & <fill>\nBöschung";
    text.location = {1, 9, 0};
    text.textHeight = 1;
    const std::string image = toSvg(drawOne(text), above(View::wireframe2d));
    EXPECT_NE(image.find(">cut &amp; &lt;fill&gt;</text>"), image.npos) << image;
    EXPECT_NE(image.find("textLength=\"56\""), image.npos) << "8 characters of 7 pixels";
}
