/*
 * Checks the views that show sections and profiles over a grid: how offsets or stations and
 * elevations become points of the drawing, which range is shown, and what has to be drawn again
 * after a change. Sections and profiles are drawn in the frame of a view, so changes to the view
 * must reach them, and changes to the ground or to a profile must reach the view. The redraw tests
 * draw everything first, which clears the flags, then change one thing and read the flag.
 */
#include "platform/sections/section_view.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"
#include "platform/profiles/profile.h"
#include "platform/profiles/profile_view.h"
#include "platform/sections/section.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "tests/support/reopened.h"
#include "tests/support/road_lines.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

/// A section of the second baseline of a corridor.
struct RoadSection : RvcDbSection {
    // Fills in just the corridor and the baseline, counted from 0. The station and the alignment
    // that a test expects in the context have to come from elsewhere.
    bool describeCorridor(SectionContext& context) const override {
        context.corridor = imp().source.objectId();
        context.baselineIndex = 1;
        return true;
    }
};

/// A road to the east over ground that rises to the north by 1 in 10; at the road it lies at 105.
struct ViewTest : testing::Test {
    CxDbDatabase drawing;
    // Declared after the drawing, whose address it takes, and before the members that add objects
    // to it.
    const WorkingDatabase working{&drawing};
    const CxDbObjectId road = addStraight(drawing, {0, 50}, 200);
    const CxDbObjectId ground = RvcDbSurfaceTin::create(drawing, "Ground");
    const CxDbObjectId group = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road))->objectId();

    ViewTest() {
        RvcSurfaceTin slope;
        slope.addPointArray(
            std::vector<CxGePoint3d>{{0, 0, 100}, {200, 0, 100}, {200, 100, 110}, {0, 100, 110}, {101, 50, 105}});
        open<RvcDbSurfaceTin>(ground, Access::write)->editSurface() = slope;
        // The source is there before any line, so a line has its section of the ground as soon as
        // it is added.
        open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{ground}});
    }
    CxDbObjectId addLine(double station) {
        // From 10 left to 20 right of the road is y = 60 to y = 30, where the ground falls from
        // 106 to 103.
        return drawing.add(std::make_unique<RvcDbSampleLine>(group, station, 10, 20))->objectId();
    }
    static std::string wordsOf(const Picture& picture) {
        std::string all;
        for (const Primitive& each : picture)
            if (each.kind == Primitive::Kind::text) all += each.words + " ";
        return all;
    }
};

} // namespace

TEST_F(ViewTest, ShowsTheSectionsOfItsLineOverAGrid) {
    const CxDbObjectId line = addLine(30);
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbSectionView>(line, CxGePoint2d{1000, 500}))->objectId();
    const CxDbObjectId section = open<RvcDbSampleLine>(line, Access::read)->sections().at(0);
    {
        const auto view = open<RvcDbSectionView>(id, Access::read);
        EXPECT_EQ(view->offsetRange(), ValueRange(-10, 20));
        EXPECT_EQ(view->elevationRange(), ValueRange(102, 107)) << "the ground from 103 to 106, and a grid step beyond";
        // The lower left corner of the frame is at (1000, 500) and stands for offset -10 and
        // elevation 102: x = 1000 + 10 and y = 500 + 105 - 102.
        const ViewPoint middle = *view->toDrawing(0, 105);
        EXPECT_TRUE(middle.inside);
        EXPECT_TRUE(middle.point.isEqualTo({1010, 503}));
        EXPECT_TRUE(view->fromDrawing(middle.point)->isEqualTo({0, 105}));
        EXPECT_FALSE(view->toDrawing(21, 105)->inside);
        EXPECT_EQ(open<RvcDbSampleLine>(line, Access::read)->sectionViewAt({1010, 503}), id);
        const std::string words = wordsOf(drawOne(*open<RvcDbSectionView>(id, Access::read)));
        EXPECT_NE(words.find("-10 -8 -6 -4 -2 0 2"), std::string::npos) << words;
        // Each elevation is written twice, one right after the other.
        EXPECT_NE(words.find("102 102 103 103"), std::string::npos) << words;
        EXPECT_TRUE(words.ends_with("0+030.00 ")) << words;
    }
    const auto drawn = [&] { return drawOne(*open<RvcDbSection>(section, Access::read)); };
    ASSERT_EQ(drawn().size(), 1u);
    // The section is drawn inside the frame: offset -10 at 106 is 4 above the bottom, offset 20 at
    // 103 is 1 above it.
    EXPECT_TRUE(drawn()[0].points.front().isEqualTo({1000, 504, 0}, 1e-9));
    EXPECT_TRUE(drawn()[0].points.back().isEqualTo({1030, 501, 0}, 1e-9));

    open<RvcDbSectionView>(id, Access::write)->recordGraphicsModified(false);
    // Asking for the surface to edit it is enough, even if no point changes.
    open<RvcDbSurfaceTin>(ground, Access::write)->editSurface();
    EXPECT_TRUE(open<RvcDbSectionView>(id, Access::read)->isGraphicsModified()) << "its range follows the sections";

    open<RvcDbSectionView>(id, Access::write)->setOffsetRange(ValueRange{0, 5});
    // Offset 0 has moved to the left edge, but the bottom is still 102, so 105 stays at 503. At
    // offset 5 the ground is at 104.5, hence 502.5.
    EXPECT_TRUE(drawn()[0].points.front().isEqualTo({1000, 503, 0}, 1e-9)) << "clipped at the new frame";
    EXPECT_TRUE(drawn()[0].points.back().isEqualTo({1005, 502.5, 0}, 1e-9));
    open<RvcDbSectionView>(id, Access::write)->setSections({{.section = section, .draw = false}});
    // Hidden in this view, the section still exists; it just has nothing to draw.
    EXPECT_TRUE(drawn().empty());

    // A grid line for each step of such a range would never come to an end, so the view has to do
    // without.
    open<RvcDbSectionView>(id, Access::write)->setElevationRange(ValueRange{0, 1e300});
    EXPECT_LT(drawOne(*open<RvcDbSectionView>(id, Access::read)).size(), 100u) << "a damaged range has no grid";

    // Ids belong to one drawing, so the objects are looked up by their handles in the one that was
    // read.
    const auto read = reopened(drawing);
    const auto again = open<RvcDbSectionView>(read->getCxDbObjectId(id.handle()), Access::read);
    EXPECT_EQ(again->offsetRange(), ValueRange(0, 5));
    EXPECT_FALSE(again->displayOf(read->getCxDbObjectId(section.handle())).draw);
    // This happens in the first drawing; its view must go with the line.
    open<RvcDbSampleLine>(line, Access::write)->erase();
    EXPECT_TRUE(id.isErased());
}

TEST_F(ViewTest, GetsAStyleInPlaceOfOneThatIsGone) {
    const CxDbObjectId line = addLine(30);
    const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(line))->objectId();
    const CxDbObjectId section = open<RvcDbSampleLine>(line, Access::read)->sections().at(0);
    const auto styleOf = [](CxDbObjectId id) { return open<RvcDbEntity>(id, Access::read)->styleId(); };
    // Erasing the styles directly leaves the view and the section with ids of erased objects,
    // which the audit has to find.
    for (const CxDbObjectId id : {view, section})
        open<CxDbObject>(styleOf(id), Access::write)->erase();
    CxDbAuditInfo fix, again;
    fix.fixErrors = true;
    EXPECT_EQ(auditDrawing(drawing, fix), Crvx::eAuditFixed);
    for (const CxDbObjectId id : {view, section})
        EXPECT_TRUE(styleOf(id).isAlive());
    // The second audit runs without fixing, so eOk means that the first left nothing to repair.
    EXPECT_EQ(auditDrawing(drawing, again), Crvx::eOk);
}

TEST_F(ViewTest, NewSectionsTakeNoStyleThatIsGone) {
    const auto stylesOn = [](CxDbObjectId line) {
        CxDbObjectIdArray styles;
        for (const CxDbObjectId id : open<RvcDbSampleLine>(line, Access::read)->sections())
            styles.push_back(open<RvcDbSection>(id, Access::read)->styleId());
        return styles;
    };
    // The style that the section of the ground got is also set for the second source, so erasing
    // it hits both.
    const CxDbObjectId style = stylesOn(addLine(30)).at(0);
    RvcSampledObjectInfo rock{{RvcDbSurfaceTin::create(drawing, "Rock")}};
    rock.styleId = style;
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource(rock);
    open<CxDbObject>(style, Access::write)->erase();
    // The line comes after the style has gone, so both of its sections need another one.
    const CxDbObjectIdArray styles = stylesOn(addLine(60));
    EXPECT_EQ(styles.size(), 2u);
    EXPECT_TRUE(std::ranges::all_of(styles, &CxDbObjectId::isAlive));
}

TEST_F(ViewTest, HasItsSectionsDrawnAnewWithIt) {
    const CxDbObjectId line = addLine(30);
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbSectionView>(line))->objectId();
    const CxDbObjectId section = open<RvcDbSampleLine>(line, Access::read)->sections().at(0);
    const auto isDrawnAnewAfter = [&](auto change) {
        drawDrawing(drawing, {});
        change();
        return open<RvcDbSection>(section, Access::read)->isGraphicsModified();
    };
    // Without a change the flag must be clear; otherwise the checks below would prove nothing.
    EXPECT_FALSE(isDrawnAnewAfter([] {}));
    EXPECT_TRUE(isDrawnAnewAfter([&] {
        const CommandScope command(drawing, "PROPERTIES");
        setValue(*open<RvcDbSectionView>(id, Access::write), attr::flaggedLabelsOn, true);
    }));
    EXPECT_TRUE(isDrawnAnewAfter([&] { drawing.undo().undo(); }));
    EXPECT_TRUE(isDrawnAnewAfter([&] {
        const CxDbObjectId style = open<RvcDbSectionView>(id, Access::read)->styleId();
        // The view itself isn't touched here; the change has to travel from the style through the
        // view to the section.
        setValue(*open<RvcDbStyle>(style, Access::write), attr::verticalFactor, 2.0);
    }));
    EXPECT_TRUE(isDrawnAnewAfter([&] {
        const CommandScope command(drawing, "ERASE");
        open<RvcDbSectionView>(id, Access::write)->erase();
    }));
    // Undo brings the view back and redo erases it again. The section outlives both, but its frame
    // appears and disappears.
    EXPECT_TRUE(isDrawnAnewAfter([&] { drawing.undo().undo(); }));
    EXPECT_TRUE(isDrawnAnewAfter([&] { drawing.undo().redo(); }));
}

TEST_F(ViewTest, IsDrawnAnewWhenItsStationReadsOtherwise) {
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbSectionView>(addLine(30)))->objectId();
    const auto isDrawnAnewAfter = [&](auto change) {
        drawDrawing(drawing, {});
        change();
        return open<RvcDbSectionView>(id, Access::read)->isGraphicsModified();
    };
    // The line stays where it is and only its station reads otherwise, which the view writes as
    // text, such as 0+030.00.
    EXPECT_TRUE(isDrawnAnewAfter([&] { open<RvcDbAlignment>(road, Access::write)->setStationEquations({{10, 500}}); }));
    EXPECT_TRUE(isDrawnAnewAfter([&] { setLinearUnit(drawing, unit::foot); }));
}

TEST_F(ViewTest, TheViewsOfAGroupStandInColumns) {
    for (const double station : {10, 30, 20})
        addLine(station);
    // The views come in the order in which the lines were added: 10, 30, 20. The swap below puts
    // them in order of station, which is how they are placed.
    CxDbObjectIdArray views = addSectionViews(group, {0, 0}, 2);
    ASSERT_EQ(views.size(), 3u);
    std::swap(views[1], views[2]); // by station
    const auto placeOf = [](CxDbObjectId id) { return open<RvcDbSectionView>(id, Access::read)->place(); };
    EXPECT_EQ(placeOf(views[1]).x, 0);
    // With two views to a column, station 20 stands above station 10. A view is 5 high and 30
    // wide, so the next one must lie further away than that.
    EXPECT_GT(placeOf(views[1]).y, 5);
    EXPECT_GT(placeOf(views[2]).x, 30);
    EXPECT_EQ(placeOf(views[2]).y, 0);
    // The lines have their views already, so a second call adds none.
    EXPECT_TRUE(addSectionViews(group, {0, 0}, 2).empty());
}

TEST_F(ViewTest, SaysWhichCorridorItShows) {
    // Makes the class of this test known before an object of it is added to the drawing.
    registerClass({.name = "RoadSection", .parent = "RvcDbSection"});
    const CxDbObjectId line = addLine(30);
    const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(line))->objectId();
    // So far the line has just the section of the ground, which tells of no corridor.
    EXPECT_FALSE(sectionContext(view));
    // Taking the source and the line ties the new section to this line, where the view can find
    // it.
    drawing.add(std::make_unique<RoadSection>())->take({.object = {road}}, *open<RvcDbSampleLine>(line, Access::read));
    const auto context = sectionContext(view);
    ASSERT_TRUE(context);
    EXPECT_EQ(context->corridor, road);
    EXPECT_EQ(context->baselineIndex, 1u);
    EXPECT_EQ(context->station, 30);
    EXPECT_EQ(context->alignment, road);
    // A sample line is no section view, so there is no context, although its section could
    // describe one.
    EXPECT_FALSE(sectionContext(line));
}

TEST_F(ViewTest, ProfilesStandInTheViewsOfTheirAlignment) {
    const std::vector<ProfilePoint> points{{0, 100}, {100, 110, 40}, {200, 100}};
    const CxDbObjectId profile = addProfile(drawing, road, points);
    // A profile without a view has no frame to be drawn in.
    EXPECT_TRUE(drawOne(*open<RvcDbVAlignment>(profile, Access::read)).empty());
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbProfileView>(road, CxGePoint2d{0, 0}))->objectId();
    const auto view = open<RvcDbProfileView>(id, Access::read);
    // The curve of length 40 takes 0.2 * 40 / 8 = 1 off the vertex at 110. The profile thus lies
    // between 100 and 109, and the view adds 1 at both ends.
    EXPECT_EQ(view->elevationRangeAt(100), ValueRange(99, 110));
    EXPECT_FALSE(view->elevationRangeAt(201));
    // The bottom is 99, so the height is (105 - 99) * 10 = 60.
    EXPECT_TRUE(view->toDrawing(50, 105)->point.isEqualTo({50, 60})) << "heights are stretched ten times";
    const Picture picture = drawOne(*open<RvcDbVAlignment>(profile, Access::read));
    ASSERT_EQ(picture.size(), 1u);
    const double highest = std::ranges::max(picture[0].points, {}, &CxGePoint3d::y).y;
    EXPECT_NEAR(highest, (109 - 99) * 10, 1e-9) << "the top of the vertical curve";

    const CxDbObjectId other = addProfile(drawing, road, points);
    drawDrawing(drawing, {});
    // The top of this profile rises to 120, beyond the range of the view. The first profile has no
    // change of its own but shares that view, so it must be drawn anew too.
    open<RvcDbVAlignment>(other, Access::write)->setPoints({{0, 100}, {200, 120}});
    EXPECT_TRUE(view->isGraphicsModified()) << "it has become higher";
    EXPECT_TRUE(open<RvcDbVAlignment>(profile, Access::read)->isGraphicsModified()) << "it lies elsewhere now";
    drawDrawing(drawing, {});
    // The profile view goes with its alignment, and the profile loses the frame it was drawn in.
    open<RvcDbAlignment>(road, Access::write)->erase();
    EXPECT_TRUE(open<RvcDbVAlignment>(profile, Access::read)->isGraphicsModified()) << "its view has gone";
}
