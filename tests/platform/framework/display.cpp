/*
 * Draws small test entities and checks which representation is chosen, how markers belong to views
 * and how long a display style lasts. Each representation draws a line of its own length, so the
 * picture tells which one was at work. Markers are kept in the entity's implementation under the
 * key of the view: drawing adds them, and drawing the view anew drops its old ones.
 */
#include "platform/framework/display.h"

#include "platform/framework/marker_tables.h"
#include "platform/host/db/tables.h"
#include "tests/support/note.h"

#include <gtest/gtest.h>

namespace {

struct ImpShape : TesImpEnt {
    MarkerTables<std::string> markers{100};
    // Forgetting by view key leaves the markers of other views valid.
    void dropMarkers(int64_t viewKey) override { markers.drop(viewKey); }
};
struct Shape : RvcDbBridgeImpl<TesDbEntity, ImpShape> {};
struct RoundShape : RvcDbBridgeImpl<Shape, ImpShape> {};

/// A representation that draws a line with a marker; the length tells which one drew it.
template <class Drawn, int length, ViewKind kind = ViewKind::plan> struct Drawing : TesDbDispRep {
    CxRxClass* drawnClass() const override { return desc<Drawn>(); }
    ViewKind viewKind() const override { return kind; }
    bool draw(TesStreamCxGi& stream, TesDispRepTData& data) override {
        // RoundShape derives from Shape, so this cast also holds when a representation of Shape
        // draws a RoundShape.
        ImpShape& shape = static_cast<Shape*>(data.entity)->imp();
        // Restores the traits at the end, so that the marker does not stick to whatever is drawn
        // next.
        const TraitsScope scope(stream);
        // A marker is handed out only for the working model space and not when markers are
        // suppressed, as while dragging; the line then keeps marker 0.
        if (shape.inWorkingModelSpace(stream.viewKey(), stream.suppressMarkers()))
            stream.traits.marker = shape.markers.add(stream.viewKey(), "line");
        stream.line({0, 0, 0}, {length, 0, 0});
        return true;
    }
};
struct ShapeView : Drawing<Shape, 1> {};
struct RoundShapeView : Drawing<RoundShape, 2> {};
struct ShapeSectionView : Drawing<Shape, 3, ViewKind::section> {};

struct DisplayTest : testing::Test {
    DisplayTest() : working(&drawing) {
        // Records name their base class by its name, and Shape comes before RoundShape, which
        // builds on it.
        for (const ClassRecord& record : std::initializer_list<ClassRecord>{
                 {"Shape", "TesDbEntity", "", 25, 0, make<Shape>},
                 {"RoundShape", "Shape", "", 25, 0, make<RoundShape>},
                 {"ShapeView", "TesDbDispRep", "", 25, 0, make<ShapeView>},
                 {"RoundShapeView", "TesDbDispRep", "", 25, 0, make<RoundShapeView>},
                 {"ShapeSectionView", "TesDbDispRep", "", 25, 0, make<ShapeSectionView>},
             })
            registerClass(record);
    }
    CxDbDatabase drawing;
    WorkingDatabase working;
};

TEST_F(DisplayTest, TheNearestRepresentationOfTheKindOfViewDraws) {
    Shape shape;
    RoundShape round;
    EXPECT_EQ(drawOne(shape).at(0).points.back().x, 1);
    // RoundShape has a plan representation of its own, which wins over the one of its base class.
    EXPECT_EQ(drawOne(round).at(0).points.back().x, 2);

    Recording recording;
    CxGiWorldDraw out(recording);
    TesStreamCxGi stream(&out);
    stream.setViewObject({}, ViewKind::section);
    EXPECT_EQ(drawRepresentation(round, stream), true);
    // For a section only Shape has a representation, so the round shape falls back on it and the
    // line has length 3.
    EXPECT_EQ(recording.picture.at(0).points.back().x, 3);
}

TEST_F(DisplayTest, MarkersFollowTheirView) {
    const CxDbObjectId id = drawing.add(std::make_unique<Shape>())->objectId();
    const auto markers = [&]() -> const auto& { return open<Shape>(id, Access::read)->imp().markers; };
    View first, second;
    first.key = 1;
    second.key = 2;

    const int64_t before = drawDrawing(drawing, first).at(0).traits.marker;
    // The table starts at 100, and the first marker is one more.
    EXPECT_EQ(before, 101);
    const int64_t other = drawDrawing(drawing, second).at(0).traits.marker;
    const int64_t redrawn = drawDrawing(drawing, first).at(0).traits.marker;
    // Numbers are not used again: the redrawn line gets a higher one than the second view's, so a
    // stale marker cannot point to something new.
    EXPECT_LT(other, redrawn);
    // Redrawing the first view dropped its old marker, which leaves exactly one entry in its
    // table.
    EXPECT_EQ(markers().find(before), nullptr);
    EXPECT_EQ(markers().viewOf(other), 2);
    EXPECT_EQ(markers().table(1)->size(), 1u);

    first.dragging = true;
    EXPECT_EQ(drawDrawing(drawing, first).at(0).traits.marker, 0);
    // Dragging in the first view must not cost the second view its markers.
    EXPECT_TRUE(markers().find(other)) << "of the other view";
}

TEST_F(DisplayTest, DisplayStylesHoldUntilTheirScopeEnds) {
    auto layer =
        open<ObjectDictionary>(drawing.layers(), Access::write)->set("Hidden", std::make_unique<LayerRecord>());
    Recording recording;
    CxGiWorldDraw out(recording);
    TesStreamCxGi stream(&out);
    DisplayStyle style;
    style.layer = layer->objectId();
    style.colour = 3;
    {
        // The style lasts as long as this object. Without a name for it, the object would be
        // destroyed at once and the style would end before the checks.
        const TraitsScope scope = stream.pushDisplayStyle(style);
        EXPECT_EQ(stream.traits.trueColor, CxCmColor::index(3));
        EXPECT_EQ(stream.traits.layer, style.layer);
    }
    EXPECT_TRUE(stream.traits.trueColor.isByLayer());
    EXPECT_TRUE(stream.isDisplayStyleVisible(style));
    // Visibility is looked up in the layer each time, so freezing it takes effect without setting
    // the style again.
    layer->frozen = true;
    EXPECT_FALSE(stream.isDisplayStyleVisible(style));
    // Even with nothing to draw on, a stream must answer with a key that stands for no view.
    EXPECT_EQ(TesStreamCxGi(nullptr).viewKey(), noViewKey);
    EXPECT_FALSE(stream.viewport().isNull());
}

} // namespace
