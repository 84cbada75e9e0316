/*
 * Draws small sketches, entities and a whole drawing into pictures and checks the recorded
 * primitives. A test hands its drawing code as a function to a drawable, which the context calls
 * back; what comes out is a list in drawing order. The tests rely on the context carrying traits
 * and a transform from one call to the next, with scopes and nested drawables putting them back.
 */
#include "platform/host/gi/draw_context.h"

#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/tables.h"
#include "platform/host/db/text.h"
#include "platform/host/rx/events.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// A drawable that draws with whatever a test gives it.
class Sketch : public CxGiDrawable {
public:
    std::function<void(DrawContext&)> world, viewport;
    bool subWorldDraw(CxGiWorldDraw& out) override {
        if (world) world(out);
        // Returning false asks for the drawing per viewport, so that method can call its function
        // without checking that it is set.
        return !viewport;
    }
    void subViewportDraw(CxGiViewportDraw& out) override { viewport(out); }
};

Picture sketch(std::function<void(DrawContext&)> world) {
    Sketch sketch;
    sketch.world = std::move(world);
    return drawOne(sketch);
}

} // namespace

TEST(DrawContext, ScopesPutTraitsAndTransformsBack) {
    const Picture picture = sketch([](DrawContext& out) {
        out.traits.marker = 1;
        {
            const TraitsScope traits(out);
            const TransformScope outer(out, CxGeMatrix3d::translation({10, 0, 0}));
            // The scope declared last acts first: (1, 1, 1) is doubled to (2, 2, 2) and then moved
            // to (12, 2, 2). Both scopes need names, or they would end within their own statement.
            const TransformScope inner(out, CxGeMatrix3d::scaling(2));
            out.traits.marker = 2;
            out.line({1, 1, 1}, {2, 2, 2});
        }
        out.line({1, 1, 1}, {2, 2, 2});
    });
    ASSERT_EQ(picture.size(), 2u);
    EXPECT_EQ(picture[0].points, (CxGePoint3dArray{{12, 2, 2}, {14, 4, 4}}));
    EXPECT_EQ(picture[0].traits.marker, 2);
    EXPECT_EQ(picture[1].points, (CxGePoint3dArray{{1, 1, 1}, {2, 2, 2}}));
    EXPECT_EQ(picture[1].traits.marker, 1);
}

TEST(DrawContext, ArcsStayArcsWhileTheyAreRound) {
    CxGeMatrix3d flat;
    // Halves y, which makes an ellipse of the second circle. No arc can hold that, so it comes out
    // as a polyline.
    flat(1, 1) = 0.5;
    const Picture picture = sketch([&](DrawContext& out) {
        out.circle({1, 0, 0}, 2, {0, 0, 1});
        const TransformScope squeezed(out, flat);
        out.circle({1, 0, 0}, 2, {0, 0, 1});
    });
    ASSERT_EQ(picture.size(), 2u);
    EXPECT_EQ(picture[0].kind, Primitive::Kind::arc);
    EXPECT_TRUE(arcOf(picture[0]).isClosed());
    EXPECT_TRUE(pointAt(arcOf(picture[0]), 0.5).isEqualTo({-1, 0, 0}));
    EXPECT_EQ(picture[1].kind, Primitive::Kind::polyline);
    // Doubling y undoes the squeeze, so each point must again lie 2 from the centre at x = 1.
    for (const auto& point : picture[1].points)
        EXPECT_NEAR(std::hypot(point.x - 1, 2 * point.y), 2, 1e-9);
}

TEST(DrawContext, PolylinesKeepWidthsAndMarkersOfTheirVertices) {
    CxDbPolyline line;
    line.constantWidth = 0.5;
    // The first two segments share the constant width and become one polyline of 3 points. The
    // third widens from 1 to 3 and becomes a filled area, whose edge is 3 / 2 = 1.5 off the axis
    // at x = 3. The fourth has a bulge of 1, a half circle, and its own marker 7.
    line.vertices = {{{0, 0}}, {{1, 0}}, {{2, 0}, 0, 1, 3}, {{3, 0}, 1, -1, -1, 7}, {{5, 0}}};
    const Picture picture = sketch([&](DrawContext& out) {
        out.traits.marker = 5;
        out.polyline(line);
    });
    ASSERT_EQ(picture.size(), 3u);
    EXPECT_EQ(picture[0].points.size(), 3u);
    EXPECT_EQ(picture[0].width, 0.5);
    EXPECT_EQ(picture[0].traits.marker, 5);
    EXPECT_EQ(picture[1].kind, Primitive::Kind::fill);
    EXPECT_TRUE(picture[1].points[1].isEqualTo({3, 1.5, 0}));
    EXPECT_EQ(picture[2].kind, Primitive::Kind::arc);
    EXPECT_EQ(picture[2].traits.marker, 7);
}

TEST(DrawContext, ShellsArePartedByColour) {
    const CxGePoint3dArray points{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    // Each face is its number of corners followed by their indexes: two triangles that share the
    // edge from 0 to 2.
    const std::vector<int32_t> faces{3, 0, 1, 2, 3, 0, 2, 3};
    const std::vector<CxCmColor> colours{CxCmColor::index(1), CxCmColor::index(2)};
    const Picture picture = sketch([&](DrawContext& out) {
        out.shell(points, faces);
        out.shell(points, faces, colours);
    });
    // One primitive comes from the shell without colours and two from the other, one for each
    // colour.
    ASSERT_EQ(picture.size(), 3u);
    EXPECT_EQ(picture[0].faces, faces);
    EXPECT_EQ(picture[2].faces, (std::vector<int32_t>{3, 0, 2, 3}));
    EXPECT_EQ(picture[2].traits.trueColor, colours[1]);
}

TEST(DrawContext, NestedEntitiesKeepTheTraitsInForceWhereTheySayNothing) {
    CxDbLine plain({0, 0, 0}, {1, 0, 0}), red({0, 0, 0}, {1, 0, 0});
    red.setColor(CxCmColor::index(1));
    red.setLineweight(50);
    Sketch perViewport;
    // Having a viewport function makes the sketch refuse the world drawing, so the red line is
    // drawn through the viewport route.
    perViewport.viewport = [&](DrawContext& out) { out.draw(red); };
    const Picture picture = sketch([&](DrawContext& out) {
        out.traits.trueColor = CxCmColor::index(3);
        out.traits.marker = 9;
        out.draw(plain);
        out.draw(perViewport);
        // Drawn again after the red line to show that neither its colour nor its viewport mark
        // stays behind. The next call, on the invisible line, adds nothing.
        out.draw(plain);
        plain.setVisible(false);
        out.draw(plain);
    });
    ASSERT_EQ(picture.size(), 3u);
    EXPECT_EQ(picture[0].traits.trueColor, CxCmColor::index(3));
    EXPECT_EQ(picture[1].traits.trueColor, CxCmColor::index(1));
    EXPECT_EQ(picture[1].traits.lineweight, 50);
    EXPECT_EQ(picture[1].traits.marker, 9);
    EXPECT_TRUE(picture[1].inViewportOnly && !picture[2].inViewportOnly);
    DrawContext(nullptr).line({}, {}); // nobody looks
}

TEST(DrawContext, DrawingsShowWhatIsOnInDrawOrder) {
    struct Listener : CxRxEventReactor {
        Listener() { CxRxEvent::host().add(this); }
        ~Listener() override { CxRxEvent::host().remove(this); }
        void viewDropped(CxDbDatabase&, int64_t view) override { dropped.push_back(view); }
        std::vector<int64_t> dropped;
    } listener;

    CxDbDatabase drawing;
    CxDbObjectId off;
    {
        auto layer = std::make_unique<LayerRecord>();
        layer->name = "Off";
        layer->off = true;
        off = open<ObjectDictionary>(drawing.layers(), Access::write)->set("Off", std::move(layer))->objectId();
    }
    const auto addLine = [&](double y) {
        const auto line = drawing.add(std::make_unique<CxDbLine>(CxGePoint3d{0, y, 0}, CxGePoint3d{1, y, 0}));
        return line->objectId();
    };
    const CxDbObjectId first = addLine(1), second = addLine(2), hidden = addLine(3), onOffLayer = addLine(4);
    open<CxDbLine>(hidden, Access::write)->setVisible(false);
    open<CxDbLine>(onOffLayer, Access::write)->setLayer(off);
    // Moves the first line behind the second in drawing order. With the hidden line and the one on
    // the switched off layer left out, the picture starts with second, first.
    open<CxDbBlockTableRecord>(drawing.modelSpace(), Access::write)->moveToTop({first});
    cxdbQueueForRegen({first});

    Sketch glyph;
    glyph.world = [&](DrawContext& out) {
        out.line({0, 9, 0}, {1, 9, 0});
        // Set after the line is drawn, so the line still shows; a layer left in the traits does
        // not reach back.
        out.traits.layer = off;
    };
    transientDrawables().push_back(&glyph);
    const Picture picture = drawDrawing(drawing, {.key = 12});
    // The list holds the address of a local sketch, so it has to be emptied before the test ends.
    transientDrawables().clear();

    ASSERT_EQ(picture.size(), 3u);
    EXPECT_EQ(picture[0].entity, second);
    EXPECT_EQ(picture[1].entity, first);
    EXPECT_EQ(picture[2].points[0].y, 9);
    // The queued line makes the view with key 12 drop what it had, once, and drawing clears the
    // line's modified mark.
    EXPECT_EQ(listener.dropped, (std::vector<int64_t>{12}));
    EXPECT_FALSE(open<CxDbLine>(first, Access::read)->isGraphicsModified());
}

TEST(DrawContext, TextsBringTheirBoxAndTheirBackground) {
    CxDbMText label;
    label.contents = "12+50\nleft";
    label.textHeight = 2;
    label.backgroundFill = true;
    const Picture picture = drawOne(label);
    ASSERT_EQ(picture.size(), 2u);
    EXPECT_TRUE(picture[0].hides);
    // Two lines of height 2 take 2 + 2 * 5 / 3 = 2 * 8 / 3, and the background reaches 0.5 beyond
    // the box. The text's own box is 5 characters of 1.4, so 7 wide.
    EXPECT_TRUE(picture[0].points[0].isEqualTo({-0.5, -2 * 8. / 3 - 0.5, 0}));
    EXPECT_EQ(picture[1].words, label.contents);
    EXPECT_TRUE(picture[1].points[1].isEqualTo({7, -2 * 8. / 3, 0}));
}

TEST(View, FitsABoxIntoTheWindow) {
    const View view = View::of({{0, 0, 0}, {100, 10, 5}});
    // The box of 100 units is fitted into 110, which leaves a margin of 5 on either side of its
    // centre at x = 50.
    EXPECT_NEAR(view.pixelsPerUnit().x, view.windowSize.x / 110, 1e-9);
    EXPECT_NEAR(view.pixelsPerUnit().x, view.pixelsPerUnit().y, 1e-9);
    EXPECT_TRUE((view.eyeToWorld * CxGePoint3d{}).isEqualTo({50, 5, 2.5}));
    EXPECT_GT(View().pixelsPerUnit().x, 0);
}
