/*
 * Draws the section that a corridor leaves on a sample line and compares the picture with the
 * section views of that line. The drawing tests add their views first, then change a view, a style
 * or the lane and look at the section again, since one section yields the pieces for all its
 * views. The clipping tests need no drawing: they hand plain points to the functions that cut
 * segments to a view or find the side of a subassembly.
 */
#include "roadway/sectioncorridor/section_drawing.h"

#include "platform/host/gi/picture.h"
#include "platform/sections/section_view.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/sectioncorridor/section_queries.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "roadway/styles/style_classes.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"

namespace {

struct SectionDrawing : SectionTest {
    // The base constructor has built the road and made it a source of the group by now, so the new
    // line gets its section at once.
    const CxDbObjectId line = addLine(10);

    CxDbObjectId addView(const CxGePoint2d& place) {
        return drawing.add(std::make_unique<RvcDbSectionView>(line, place))->objectId();
    }
    /// The drawn lines that look like links do.
    std::vector<CxGePoint3dArray> links(uint16_t colour = 153) {
        std::vector<CxGePoint3dArray> found;
        for (const Primitive& each : drawOne(*sectionOf(line, Access::write)))
            if (each.kind == Primitive::Kind::polyline && each.traits.trueColor.colorIndex() == colour)
                found.push_back(each.points);
        return found;
    }
    void show(CxDbObjectId view, const SectionDisplay& display) {
        open<RvcDbSectionView>(view, Access::write)->setSections({display});
    }
};

} // namespace

TEST_F(SectionDrawing, FillsEveryViewOfTheLineAndNothingBesideIt) {
    const CxDbObjectId whole = addView({1000, 0}), narrow = addView({2000, 0});
    open<RvcDbSectionView>(narrow, Access::write)->setOffsetRange(ValueRange{-1, 2});
    const auto drawn = links();
    ASSERT_EQ(drawn.size(), 2u);
    const auto placed = [&](CxDbObjectId view, double offset) {
        // The lane falls by 0.02 per unit of offset, so its edge at 4 lies 0.08 below the profile.
        return open<RvcDbSectionView>(view, Access::read)->toDrawing(offset, roadAt(10) - 0.02 * offset)->point;
    };
    EXPECT_LT(drawn[0][0].inPlan().distanceTo(placed(whole, 0)), 1e-6);
    EXPECT_LT(drawn[0][1].inPlan().distanceTo(placed(whole, 4)), 1e-6);
    // The range ends at 2, so the link from 0 to 4 is cut there.
    EXPECT_LT(drawn[1][1].inPlan().distanceTo(placed(narrow, 2)), 1e-6);

    widen(0, 6);
    EXPECT_NEAR(links()[0][1].x, 1016, 1e-6) << "10 to the left and 6 to the right";
}

TEST_F(SectionDrawing, ObeysTheView) {
    const CxDbObjectId view = addView({0, 0}), section = sectionOf(line)->objectId();
    const CxDbObjectId codeSet = findStyle(styles::codeSet, "Red", &drawing, true);
    const CxDbObjectId red = findStyle(styles::link, "Red", &drawing, true);
    open<RvcDbRoadwayLinkStyle>(red, Access::write)->addDisplayComponent(0, StyleView::section).colour = 1;
    // The entry for unmatched codes is enough, as the new code set has no entry for the codes of
    // the lane.
    open<RvcDbRoadwayStyleSet>(codeSet, Access::write)->editStyles().of(ElementKind::link).unmatched.styleId = red;
    show(view, {.section = section, .overrideStyle = true, .style = codeSet});
    EXPECT_EQ(links(1).size(), 1u);
    show(view, {.section = section, .draw = false});
    EXPECT_TRUE(drawOne(*sectionOf(line, Access::write)).empty());
}

TEST_F(SectionDrawing, IsDrawnAnewWhenAStyleChanges) {
    const CxDbObjectId view = addView({0, 0}), section = sectionOf(line)->objectId();
    const CxDbObjectId ofView = findStyle(styles::codeSet, "Of the view", &drawing, true);
    show(view, {.section = section, .overrideStyle = true, .style = ofView});
    const auto isDrawnAnewAfter = [&](auto change) {
        // Drawing first clears the mark of modified graphics, so what is read below comes from the
        // change alone.
        drawDrawing(drawing, {});
        change();
        return sectionOf(line)->isGraphicsModified();
    };
    EXPECT_FALSE(isDrawnAnewAfter([] {}));
    for (const CxDbObjectId style : {sectionOf(line)->styleId(), ofView, defaultStyle(styles::link, &drawing, false)})
        EXPECT_TRUE(isDrawnAnewAfter([&] { open<RvcDbStyle>(style, Access::write)->setChanged(); })) << nameOf(style);
}

TEST(SectionClipping, KeepsWhatAViewShows) {
    // Offset -5 at elevation 0 lies at {100, 0}, so x is the offset plus 105 and y is the
    // elevation.
    const GraphFrame frame{.place = {100, 0}, .along = {-5, 5}, .elevations = {0, 4}};
    // The segment rises by 0.1 per unit, which gives 1.5 at offset -5 and 2.5 at offset 5.
    const auto seen = clipSegmentToRange(frame, {0, -10, 1}, {0, 10, 3});
    ASSERT_TRUE(seen);
    EXPECT_LT(seen->first.distanceTo({100, 1.5}), 1e-6);
    EXPECT_LT(seen->second.distanceTo({110, 2.5}), 1e-6);
    // This one is still at elevation 5 at the side edge and comes down to 4 at offset 6, outside
    // the frame.
    EXPECT_FALSE(clipSegmentToRange(frame, {0, 4, 6}, {0, 8, 2})) << "it passes a corner";

    CxGePoint3dArray chain;
    // The kept points are (-1, 1), (1, 1), (1, 4), (3, 4) and (3, 1); a point shared by two
    // segments goes in once.
    appendClippedSectionSegments(frame, CxGePoint3dArray{{0, -1, 1}, {0, 1, 1}, {0, 1, 9}, {0, 3, 9}, {0, 3, 1}},
                                 chain);
    EXPECT_EQ(chain.size(), 5u) << "two, up to the edge, and down from it";
}

TEST(SectionClipping, TellsTheSideOfASubassembly) {
    const auto sideOf = [](std::initializer_list<double> offsets) {
        RvcSubassemblyData section;
        for (const double offset : offsets)
            section.addPoint(offset, 0.0);
        return allPointsOnOneSide(section);
    };
    // The 0.005 to the right is within the tolerance and does not spoil the left side.
    EXPECT_EQ(sideOf({0, 0.005, -2, -4}), AlignmentSide::left);
    EXPECT_EQ(sideOf({0, 2, 5}), AlignmentSide::right);
    EXPECT_FALSE(sideOf({0, 2, -1}));
    // A single point gives no side.
    EXPECT_FALSE(sideOf({3}));
}
