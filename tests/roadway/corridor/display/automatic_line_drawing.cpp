#include "roadway/corridor/display/automatic_line_drawing.h"

#include "platform/host/gi/picture.h"
#include "platform/profiles/profile_view.h"
#include "platform/sections/section_view.h"
#include "platform/settings/settings.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"

/// A feature line at the edge of a road to the east, 4 to the right.
struct AutomaticLines : SectionTest {
    static constexpr uint16_t colour = 201;
    const CxDbObjectId style = findStyle(styles::featureLine, "In views", &drawing, true);
    const CxDbObjectId line = drawing
                                  .add(std::make_unique<RvcDbAutoCorridorFeatureLine>(
                                      CxGePoint3dArray{{0, -4, 10}, {20, -4, 12}}, id, FollowedStretch()))
                                  ->objectId();

    AutomaticLines() { open<RvcDbAutoCorridorFeatureLine>(line, Access::write)->setStyleId(style); }
    DisplayStyle& lookIn(int view) {
        DisplayStyle& look = open<RvcDbStyle>(style, Access::write)->addDisplayComponent(1, view);
        look.colour = colour;
        return look;
    }
    template <class View> Picture drawnInto(View* view) {
        Picture drawn = drawOne(*view);
        std::erase_if(drawn, [](const Primitive& each) { return each.traits.trueColor.colorIndex() != colour; });
        return drawn;
    }
};

TEST_F(AutomaticLines, AreMarkedInSectionViews) {
    const auto view = drawing.add(std::make_unique<RvcDbSectionView>(addLine(10), CxGePoint2d{500, 0}));
    EXPECT_TRUE(drawnInto(view.get()).empty()) << "the style has no look there";
    const CxDbObjectId markers = defaultStyle(styles::marker, &drawing, true);
    open<RvcDbStyle>(markers, Access::write)->displayComponent(0, StyleView::section)->colour = colour;
    lookIn(StyleView::section).markerStyle = markers;
    view->setElevationRange(ValueRange{5, 15});
    const auto marker = drawnInto(view.get());
    ASSERT_FALSE(marker.empty());
    EXPECT_EQ(marker[0].kind, Primitive::Kind::arc);
    EXPECT_LT(marker[0].points[0].distanceTo({514, 6, 0}), 1e-6);
}

TEST_F(AutomaticLines, RunThroughProfileViews) {
    const auto view = drawing.add(std::make_unique<RvcDbProfileView>(road.alignment, CxGePoint2d{0, 500}));
    lookIn(StyleView::profile);
    const auto drawn = drawnInto(view.get());
    ASSERT_EQ(drawn.size(), 1u);
    EXPECT_LT(drawn[0].points.back().inPlan().distanceTo(view->toDrawing(20, 12)->point), 1e-6);
}
