#include "roadway/corridor/display/highlight.h"

#include "platform/framework/display.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/text.h"
#include "platform/host/gi/picture.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/display/surface_preview.h"
#include "roadway/corridor/display/transition_highlight.h"
#include "roadway/corridor/model/feature_lines.h"
#include "tests/roadway/corridor/rebuild/target_fixture.h"

namespace {

using Highlight = RvcCorridorHighlightDrawable;

/// Two regions of 20 along the x axis. The first lane reaches to a line at offset 5, the others are 3 wide.
struct CorridorHighlight : TargetParameters {
    const CxDbObjectId edge = drawEdge(0, 20, 5);
    CxDbObjectId first, second;

    CorridorHighlight() {
        const CxDbObjectId assembly = addWideAssembly("WideLane", 2);
        addRoad({assembly, assembly});
        first = laneOf(0);
        second = laneOf(0, 1);
        region(0, 0)
            .subassemblyParams.write()[first]
            .addParam("Edge", ParamKind::offsetTargets)
            ->set(std::vector{TesObjectReference(edge)});
        corridor->rebuildAll(true);
    }

    /// The numbers of highlighted pieces, by their colour.
    static std::map<int, int> coloursOf(CxGiDrawable& highlight) {
        std::map<int, int> colours;
        for (const Primitive& piece : drawOne(highlight))
            ++colours[piece.traits.trueColor.colorIndex()];
        return colours;
    }
    static void expectBox(CxGiDrawable& highlight, double fromX, double toX, double right, double left = 0) {
        const CxDbExtents box = extentsOf(drawOne(highlight));
        EXPECT_NEAR(box.minPoint().x, fromX, 1e-6);
        EXPECT_NEAR(box.maxPoint().x, toX, 1e-6);
        EXPECT_NEAR(-box.minPoint().y, right, 1e-6);
        EXPECT_NEAR(box.maxPoint().y, left, 1e-6);
    }
};

constexpr int red = 1, yellow = 2, green = 3, cyan = 4, blue = 5;

} // namespace

TEST_F(CorridorHighlight, ShowsARegionWithWhatItAimsAt) {
    RvcCorridorRegionHighlightDrawable highlight(id, 0, 0);
    EXPECT_TRUE(highlight.isRegion(id, 0, 0));
    constexpr int stations = 3, lanes = 2;
    EXPECT_EQ(coloursOf(highlight), (std::map<int, int>{{cyan, stations * lanes * 2}, {blue, 1}}));
    expectBox(highlight, 0, 20, 5);

    highlight.boundary.enabled = true;
    highlight.boundary.color = CxCmColor::index(yellow);
    EXPECT_EQ(coloursOf(highlight)[yellow], 1);
    Highlight::highlightLinkCodes() = {"Top", "Other"};
    highlight.codeLinks.enabled = true;
    EXPECT_EQ(coloursOf(highlight)[green], stations * lanes);

    corridor->setRegionVisible(0, 0, false);
    EXPECT_EQ(coloursOf(highlight)[cyan], stations * lanes * 2) << "whoever edits a hidden region sees it";
    RvcCorridorRegionHighlightDrawable missing(id, 0, 7);
    EXPECT_TRUE(drawOne(missing).empty());
}

TEST_F(CorridorHighlight, ShowsOneSubassemblyAndItsTargets) {
    RvcCorridorTargetMappingHighlightDrawable highlight(id, 0, 0, second);
    highlight.subassembly.enabled = highlight.horTargets.enabled = true;
    EXPECT_EQ(coloursOf(highlight)[yellow], 0) << "the other one aims at the line";
    RvcCorridorTargetMappingHighlightDrawable other(id, 0, 0, first);
    other.subassembly.enabled = other.horTargets.enabled = true;
    EXPECT_EQ(coloursOf(other)[yellow], 1);
}

TEST_F(CorridorHighlight, ShowsStretchesOfABaseline) {
    Highlight baseline(Highlight::kBaseline, id, 0);
    EXPECT_TRUE(baseline.setStationRange(20, 60));
    expectBox(baseline, 20, 60, 0);
    EXPECT_FALSE(baseline.setStationRange(40, 1000));
    expectBox(baseline, 20, 60, 0);
    EXPECT_TRUE(baseline.setStationRange(CxGePoint3d{30, 7, 99}, {10, -7, 0}));
    expectBox(baseline, 10, 30, 0);
    EXPECT_EQ(coloursOf(baseline), (std::map<int, int>{{red, 1}}));
    EXPECT_FALSE(Highlight(Highlight::kRegion, id, 0).setStationRange(0, 10));
}

TEST_F(CorridorHighlight, IsAsWideAsItsLineweightWhereDrawingsDoNotShowThat) {
    Highlight forced(id, {{0, 0, 0}, {9, 0, 0}}, true), plain(id, {{0, 0, 0}, {9, 0, 0}}, false);
    EXPECT_GT(drawOne(forced).at(0).width, 0);
    EXPECT_EQ(drawOne(plain).at(0).width, 0);
    Highlight alone({}, {{0, 0, 0}, {9, 0, 0}}, false);
    EXPECT_EQ(drawOne(alone).size(), 1u) << "no corridor is needed";
    const auto kerb = drawing.add(std::make_unique<CxDbPolyline>());
    kerb->vertices = {{{0, 0}}, {{9, 0}}};
    kerb->constantWidth = 0.3;
    const WorkingDatabase working(&drawing);
    Highlight ownWidth(kerb->objectId(), true);
    EXPECT_EQ(drawOne(ownWidth).at(0).width, 0.3);
    drawing.setShowsLineweights(false);
    EXPECT_GT(drawOne(plain).at(0).width, 0);
    EXPECT_NE(drawOne(ownWidth).at(0).width, 0.3);
}

TEST_F(CorridorHighlight, KeepsAFeatureLineThatARebuildReplaces) {
    auto line = std::make_unique<RvcCorridorFeatureLine>();
    for (const double x : {0.0, 5.0, 8.0, 9.0})
        line->points.push_back({.station = x, .location = {x, 1, 0}, .endsPiece = x == 5});
    Highlight highlight(id, *line, false);
    line.reset();
    const Picture picture = drawOne(highlight);
    ASSERT_EQ(picture.size(), 2u) << "with its gap";
    EXPECT_EQ(picture[1].points, (CxGePoint3dArray{{8, 1, 0}, {9, 1, 0}}));
}

TEST_F(CorridorHighlight, ShowsWhateverCanBeATarget) {
    const auto surface = drawing.add(std::make_unique<RvcDbSurfaceTin>());
    surface->editSurface().addPointArray(CxGePoint3dArray{{0, 0, 1}, {9, 0, 1}, {0, 9, 1}});
    const CxDbObjectId line = drawing.add(std::make_unique<CxDb3dPolyline>(CxGePoint3dArray{{0, 0, 0}, {9, 9, 9}}))
                                  ->objectId(),
                       text = drawing.add(std::make_unique<CxDbMText>())->objectId();
    const struct {
        CxDbObjectId target;
        bool isShown;
    } cases[] = {
        {road.alignment, true}, {surface->objectId(), true}, {line, true}, {edge, true}, {text, false}, {{}, false}};
    for (const auto& [target, isShown] : cases) {
        Highlight highlight(target, false);
        EXPECT_EQ(!drawOne(highlight).empty(), isShown) << (&target - &cases[0].target);
    }
}

TEST_F(CorridorHighlight, PlantsFlagsWhereTransitionsBeginAndEnd) {
    using Transition = RvcCorridorTransitionHighlightDrawable;
    Transition highlight(id, *corridor->getBaselineGuid(0));
    EXPECT_EQ(highlight.alignmentId(), road.alignment);
    highlight.addStation(10, Transition::Role::start, RvcTransitionSide::right);
    highlight.addStation(30, Transition::Role::end, RvcTransitionSide::right);
    highlight.addStation(999, Transition::Role::start, RvcTransitionSide::left);
    highlight.setRegionBindings({{*corridor->getRegionGuid(0, 0), first}});
    EXPECT_TRUE(drawOne(highlight).empty());

    highlight.setShow(true, false);
    const Picture flags = drawOne(highlight);
    ASSERT_EQ(flags.size(), 2u);
    constexpr double height = 70;
    EXPECT_TRUE(flags[0].points.at(1).isEqualTo({10, -height, 0}));
    EXPECT_TRUE(flags[0].points.at(2).isEqualTo({10 + 0.075 * height, 10 - height, 0})) << "towards the other one";
    EXPECT_TRUE(flags[1].points.at(2).isEqualTo({30 - 0.075 * height, 10 - height, 0}));
    highlight.setShow(false, true);
    const size_t pieces = drawOne(highlight).size();
    EXPECT_GT(pieces, 3u);
    Highlight::highlightLinkCodes() = {"Top"};
    EXPECT_EQ(drawOne(highlight).size(), pieces) << "nobody asked for emphasised links";
}

TEST_F(CorridorHighlight, PlantsFlagsThatAreHigherThanTheRoadIsWide) {
    open<CxDbPolyline>(edge, Access::write)->vertices = {{{0, -100}}, {{20, -100}}};
    corridor->rebuildAll(true);
    for (const double station : {10.0, 14.0}) { // the latter between two cross-sections
        RvcCorridorTransitionHighlightDrawable highlight(id, *corridor->getBaselineGuid(0));
        highlight.addStation(station, RvcCorridorTransitionHighlightDrawable::Role::start, RvcTransitionSide::right);
        highlight.setShow(true, false);
        EXPECT_GT(-drawOne(highlight).at(0).points.at(1).y, 100) << station;
    }
}

TEST_F(CorridorHighlight, PreviewsASurfaceInsideItsBoundary) {
    Recording recording;
    const DrawContext out(recording);
    TesStreamCxGi stream(&out);
    const CxGePoint3dArray corners{{0, 0, 0}, {10, 0, 1}, {10, 10, 2}, {0, 10, 1}};
    drawTinPreview(stream, corners, {{-1, -1, 0}, {11, -1, 0}, {11, 11, 0}, {-1, 11, 0}}, {});
    ASSERT_EQ(recording.picture.size(), 1u);
    EXPECT_EQ(recording.picture[0].faces.size(), 2u * 4);
    drawTinPreview(stream, corners, {{20, 20, 0}, {30, 20, 0}, {30, 30, 0}}, {});
    EXPECT_EQ(recording.picture.size(), 1u);
}
