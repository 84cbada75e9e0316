#include "roadway/sectioneditor/grid/grid.h"

#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/gi/picture.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/module/host_program.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(GridFrame, CountsVerticalLinesFromTheAxis) {
    RvcCSVGridFrame frame{.area = {{0, 0, 0}, 50, 20}, .axis = 3, .across = 10};
    const auto places = [&] {
        std::vector<double> places;
        for (const auto& line : frame.verticalLines())
            places.push_back(line.at);
        return places;
    };
    EXPECT_EQ(places(), (std::vector<double>{3, 13, 23, -7, -17}));
    frame.axis = 25;
    EXPECT_EQ(places(), (std::vector<double>{-20, -10, 0, 10, 20})) << "the right edge is outside";
    frame.across = 0;
    EXPECT_TRUE(places().empty());
    EXPECT_FALSE(frame.nearestNode({}));
}

TEST(AdaptiveGrid, SpreadsLinesOutAsFarAsLabelsCanTell) {
    const auto scaleAt = [](double pixelsPerUnit, double across = 10, double up = 10, double finest = 0.001) {
        return adaptiveGridScale({across, pixelsPerUnit, finest}, {up, pixelsPerUnit, finest}, 10, 10);
    };
    EXPECT_DOUBLE_EQ(scaleAt(10), 0.1);
    EXPECT_DOUBLE_EQ(scaleAt(1), 1);
    EXPECT_DOUBLE_EQ(scaleAt(0.05), 100);
    EXPECT_DOUBLE_EQ(scaleAt(1, 10, 1), 10) << "each direction has to fit";
    EXPECT_DOUBLE_EQ(scaleAt(1e9, 10, 10, 0.1), 0.01);
    EXPECT_DOUBLE_EQ(scaleAt(1, 0, 100), 0.1) << "one direction alone";
    EXPECT_EQ(scaleAt(0), 1);
    EXPECT_EQ(scaleAt(1, 0, 0), 1);
}

/// A window that looks along a road at x = 50, with elevation 100 in its middle.
struct SectionGrid : testing::Test {
    static constexpr int16_t window = 3;
    const LoadedModule module;
    CxDbDatabase drawing;
    const CxDbObjectId settings = commandSettings(&drawing, sectionViewSettings);
    Opened<RvcDbCSVGrid> grid = open<RvcDbCSVGrid>(RvcDbCSVGrid::find(&drawing, true), Access::write);
    View view;

    SectionGrid() {
        view.window = window;
        view.windowSize = {1000, 500};
        view.lowerLeft = {-50, -25};
        view.upperRight = {50, 25};
        view.eyeToWorld = CxGeMatrix3d::fromCoordSystem({{50, 0, 100}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}});
        grid->showIn(window, settings);
        grid->setVisible(true);
    }
    template <class V> void set(uint32_t id, V value) {
        EXPECT_TRUE(setValue(*open<RvcDbSettings>(settings, Access::write), id, value));
    }
};

TEST_F(SectionGrid, ShowsElevationsAndOffsetsInItsOwnWindow) {
    set(attr::adaptsGrid, false);
    const Picture picture = drawOne(*grid, view);
    const auto countOf = [&](Primitive::Kind kind) { return std::ranges::count(picture, kind, &Primitive::kind); };
    // The border, 9 vertical and 5 horizontal lines, and the axis
    EXPECT_EQ(countOf(Primitive::Kind::polyline), 16);
    const auto& labels = grid->getLeftLabels();
    ASSERT_EQ(labels.size(), 5u);
    EXPECT_EQ(labels.front()->contents, "80.000");
    EXPECT_EQ(labels.back()->contents, "120.000");
    const auto ranges = grid->getVisibleRanges();
    EXPECT_TRUE(ranges->bottom > 75 && ranges->bottom < 80 && ranges->top < 125) << "labels stand beside the grid";

    view.window = 4;
    EXPECT_TRUE(drawOne(*grid, view).empty());
    grid->setVisible(false);
    view.window = window;
    EXPECT_TRUE(drawOne(*grid, view).empty());
}

TEST_F(SectionGrid, KeepsMajorLinesOnTheSameElevationsWhileUsersZoom) {
    const CxCmColor colour = valueOf(*open<RvcDbSettings>(settings, Access::read), attr::majorGridColour, CxCmColor());
    const auto expectMajorLinesEvery = [&](double step, double zoom) {
        view.upperRight = {50 / zoom, 25 / zoom};
        view.lowerLeft = {-50 / zoom, -25 / zoom};
        for (const Primitive& line : drawOne(*grid, view)) {
            const bool isLevel = line.kind == Primitive::Kind::polyline && (line.traits.marker & 7) == 3;
            if (!isLevel) continue;
            const double elevation = line.points.front().z;
            EXPECT_EQ(line.traits.trueColor == colour, std::abs(std::remainder(elevation, step)) < 1e-6) << elevation;
        }
    };
    for (const double zoom : {1., 2., 5.})
        expectMajorLinesEvery(10, zoom);
    set(attr::adaptsGrid, false);
    expectMajorLinesEvery(100, 1);
}

TEST_F(SectionGrid, SurvivesWindowsWithoutRoom) {
    set(attr::gridTextHeight, 0.5);
    EXPECT_TRUE(drawOne(*grid, view).empty()) << "the labels take all";
    set(attr::gridTextHeight, 0.02);
    set(attr::horizontalGridInterval, 0.0);
    set(attr::verticalGridInterval, 1e-9);
    set(attr::adaptsGrid, false);
    EXPECT_EQ(drawOne(*grid, view).size(), 2u) << "border and axis";
    view.upperRight = {1e200, 1e200};
    EXPECT_TRUE(drawOne(*grid, view).empty());
}

TEST_F(SectionGrid, CanBePickedWhereItWasDrawn) {
    CxGePoint3dArray points;
    EXPECT_FALSE(grid->getGridCorners()) << "never drawn";
    set(attr::adaptsGrid, false);
    drawOne(*grid, view);
    const auto snap = [&](int mode, const CxGePoint3d& pick) {
        points.clear();
        EXPECT_EQ(grid->subGetOsnapPoints({.mode = mode, .pick = pick}, points), Crvx::eOk);
        return points;
    };
    ASSERT_EQ(snap(SnapRequest::node, {62, 0, 89}).size(), 1u);
    EXPECT_TRUE(points[0].isEqualTo({60, 0, 90}, 1e-9));
    ASSERT_EQ(snap(SnapRequest::nearest, {61, 0, 87}).size(), 1u);
    EXPECT_TRUE(points[0].isEqualTo({60, 0, 87}, 1e-9));
    EXPECT_TRUE(snap(SnapRequest::end, {1000, 0, 89}).empty());

    const CxDb3dPolyline upright({{55, 0, 0}, {55, 0, 200}});
    constexpr int64_t thirdLevelLine = 2 * 8 + 3;
    const auto crossing = grid->intersectWith(upright, Extend::none, {}, thirdLevelLine);
    ASSERT_EQ(crossing.points.size(), 1u);
    EXPECT_TRUE(crossing.points[0].isEqualTo({55, 0, 100}, 1e-9));
    EXPECT_TRUE(grid->intersectWith(upright, Extend::none, {}, 99 * 8 + 3).points.empty());

    EXPECT_EQ(grid->erase(), Crvx::eNotApplicable) << "users cannot erase it";
    grid->allowErase();
    EXPECT_EQ(grid->erase(), Crvx::eOk);
}

} // namespace
