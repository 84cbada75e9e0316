#include "roadway/sectioneditor/corridor_section_drawing.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/gi/draw_context.h"
#include "platform/labels/label_style.h"
#include "platform/settings/settings.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/style_classes.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"
#include "tests/support/road_lines.h"

namespace {

struct CorridorSectionDrawing : SectionTest {
    /// The picture that the corridor draws into the section view of a sample line.
    Picture draw(double station) { return drawView(addLine(station)); }
    Picture drawView(CxDbObjectId line) {
        const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(line))->objectId();
        Recording recording;
        const CxGiWorldDraw host(recording);
        TesStreamCxGi out(&host);
        out.setViewObject(view, ViewKind::section);
        drawRepresentation(*open<RvcDbCorridor>(id, Access::write), out);
        return recording.picture;
    }
    void labelLinks() {
        const CxDbObjectId labels = defaultStyle(styles::label(attr::linkLabel), &drawing, true);
        const CxDbObjectId codeSet = defaultStyle(styles::codeSet, &drawing, true);
        open<RvcDbRoadwayStyleSet>(codeSet, Access::write)->editStyles().of(ElementKind::link).unmatched.labelStyleId =
            labels;
    }
    void markEdges() {
        const CxDbObjectId style = findStyle(styles::featureLine, "Marked", &drawing, true);
        DisplayStyle& look = open<RvcDbStyle>(style, Access::write)->addDisplayComponent(1, StyleView::section);
        look.markerStyle = defaultStyle(styles::marker, &drawing, true);
        open<RvcDbCorridor>(id, Access::write)->setFeatureLineCodeStyle("Edge", style);
    }
    static std::vector<CxGePoint3dArray> linksOf(const Picture& picture) {
        constexpr uint16_t colourOfLinks = 153;
        std::vector<CxGePoint3dArray> links;
        for (const Primitive& each : picture)
            if (each.traits.trueColor.colorIndex() == colourOfLinks) links.push_back(each.points);
        return links;
    }
    static size_t circlesOf(const Picture& picture) {
        return std::ranges::count(picture, Primitive::Kind::arc, &Primitive::kind);
    }
};

} // namespace

TEST_F(CorridorSectionDrawing, StandsWhereTheRoadIs) {
    const auto link = linksOf(draw(15));
    ASSERT_EQ(link.size(), 1u);
    EXPECT_LT(link[0][0].distanceTo({15, 0, roadAt(15)}), 1e-6);
    EXPECT_LT(link[0][1].distanceTo({15, -4, roadAt(15) - 0.08}), 1e-6);
}

TEST_F(CorridorSectionDrawing, KnowsTheStationsOfPickedPiecesOnTheirOwnBaselines) {
    const std::vector<PlanVertex> beside{{{-5, 20}}, {{60, 20}}}, askew{{{-5, 40}}, {{60, 60}}};
    {
        const auto road = open<RvcDbCorridor>(id, Access::write);
        RvcRegionFrequency frequency;
        frequency.tangentFrequency = 10;
        for (const auto& line : {beside, askew}) {
            const auto alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath::through(line)));
            road->insertRegionWithRange(road->addBaseline(alignment->objectId()), addAssembly(), frequency, {0, 40});
        }
        road->rebuildAll(false);
    }
    labelLinks();
    const Picture picture = draw(10);
    EXPECT_EQ(linksOf(picture).size(), 3u);
    const auto road = open<RvcDbCorridor>(id, Access::read);
    std::map<uint32_t, double> stations;
    std::map<uint32_t, uint32_t> labelledLinks;
    for (const Primitive& piece : picture) {
        if (const auto picked = road->elementAtMarker(piece.traits.marker))
            stations[picked->at.baseline] = picked->at.station;
        if (const auto* label = road->labelAtMarker(piece.traits.marker))
            labelledLinks[label->element.baseline] = label->element.index;
    }
    EXPECT_EQ(labelledLinks, (std::map<uint32_t, uint32_t>{{0, 0}, {1, 0}, {2, noIndex}}));
    ASSERT_EQ(stations.size(), 2u) << "what is cut askew has no elements of the subassemblies";
    EXPECT_NEAR(stations[0], 10, 1e-6);
    EXPECT_NEAR(stations[1], 15, 1e-6);
}

TEST_F(CorridorSectionDrawing, HasLabelsThatReadFromItsPlane) {
    labelLinks();
    Picture texts = draw(10);
    std::erase_if(texts, [](const Primitive& each) { return each.kind != Primitive::Kind::text; });
    ASSERT_EQ(texts.size(), 1u);
    EXPECT_EQ(texts[0].words, "-2.00%");
    const CxGeVector3d reading = texts[0].points[1] - texts[0].points[0];
    const CxGeVector3d upwards = texts[0].points[2] - texts[0].points[0];
    EXPECT_TRUE(reading.hasDirectionOf({0, -1, -0.02})) << "to the right of the road, along the link";
    EXPECT_TRUE(upwards.hasDirectionOf({0, -0.02, 1}));
    EXPECT_NEAR((texts[0].points[0] + reading * 0.5).y, -2, 0.01);
    const auto road = open<RvcDbCorridor>(id, Access::read);
    const auto* drawn = road->labelAtMarker(texts[0].traits.marker);
    ASSERT_TRUE(drawn);
    EXPECT_EQ(drawn->text, "Top");
    EXPECT_EQ(drawn->side, 1);

    CxDbDatabase other;
    const WorkingDatabase elsewhere(&other);
    EXPECT_EQ(std::ranges::count(draw(10), std::string("-2.00%"), &Primitive::words), 1) << "nothing can be picked";
}

TEST_F(CorridorSectionDrawing, TellsGradesAsEachBaselineSeesThem) {
    labelLinks();
    const CxDbObjectId toTheLeft = addStraight(drawing, {0, 20}, 100);
    const CxDbObjectId profile = addProfile(drawing, toTheLeft, {{0, 50}, {100, 50}});
    {
        const auto road = open<RvcDbCorridor>(id, Access::write);
        road->addBaseline(toTheLeft);
        const uint32_t second = road->baselineCount() - 1;
        road->setBaselineProfile(second, profile);
        RvcRegionFrequency frequency;
        frequency.tangentFrequency = 10;
        road->insertRegionWithRange(second, addAssembly(), frequency, {0, 20});
        road->rebuildAll(false);
    }
    std::vector<std::string> grades;
    for (const Primitive& each : draw(10))
        if (each.kind == Primitive::Kind::text) grades.push_back(each.words);
    EXPECT_EQ(grades, (std::vector<std::string>{"-2.00%", "-2.00%"}));
}

TEST_F(CorridorSectionDrawing, HasACircleWhereNoRegionIs) {
    const Picture beyond = draw(60);
    EXPECT_TRUE(linksOf(beyond).empty());
    EXPECT_EQ(circlesOf(beyond), 1u);
}

TEST_F(CorridorSectionDrawing, FindsItsStationFromTheLinesOfAnotherAlignment) {
    const CxDbObjectId beside = addStraight(drawing, {-50, 5}, 200);
    const CxDbObjectId others = drawing.add(std::make_unique<RvcDbSampleLineGroup>(beside))->objectId();
    open<RvcDbSampleLineGroup>(others, Access::write)->addSource({{id}, RvcSampledObjectInfo::corridor});
    const auto drawAt = [&](double station) {
        const CxDbObjectId line = drawing.add(std::make_unique<RvcDbSampleLine>(others, station, 20, 20))->objectId();
        return drawView(line);
    };
    const Picture road = drawAt(60);
    EXPECT_EQ(linksOf(road).size(), 1u);
    EXPECT_EQ(circlesOf(road), circlesOf(draw(10))) << "there is a region at station 10 of the road";
    markEdges();
    EXPECT_EQ(circlesOf(drawAt(60)), circlesOf(draw(10))) << "and a point of the edge";
    const Picture beyond = drawAt(110);
    const auto circle = std::ranges::find(beyond, Primitive::Kind::arc, &Primitive::kind);
    ASSERT_NE(circle, beyond.end());
    EXPECT_LT(circle->points[0].distanceTo({60, 0, roadAt(60)}), 1e-6);
}

TEST_F(CorridorSectionDrawing, ShowsTheAssemblyThatTheEditorWatches) {
    const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::create(id), Access::write);
    RvcCSVEditorState state = editor->state();
    state.watchedObjectId = addAssembly(2);
    editor->setState(state);
    EXPECT_EQ(linksOf(draw(10)).size(), 2u);
    open<RvcDbAssembly>(state.watchedObjectId, Access::write)->erase();
    EXPECT_EQ(linksOf(draw(10)).size(), 1u);
}

TEST_F(CorridorSectionDrawing, LabelsAWatchedAssemblyLikeTheRoadItself) {
    labelLinks();
    const CxDbObjectId back =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{40, 0}, std::numbers::pi, 0, {{40}}}))->objectId();
    const CxDbObjectId same = addAssembly();
    {
        const auto road = open<RvcDbCorridor>(id, Access::write);
        road->setBaselineAlignment(baseline, back);
        road->setBaselineProfile(baseline, addProfile(drawing, back, {{0, 10}, {40, 10}}));
        road->rebuildAll(true);
    }
    const auto labels = [&] {
        std::vector<std::pair<std::string, CxGePoint3dArray>> labels;
        for (const Primitive& each : draw(10))
            if (each.kind == Primitive::Kind::text) labels.emplace_back(each.words, each.points);
        return labels;
    };
    const auto ofRoad = labels();
    const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::create(id), Access::write);
    RvcCSVEditorState state = editor->state();
    state.watchedObjectId = same;
    editor->setState(state);
    const auto ofAssembly = labels();
    ASSERT_EQ(ofRoad.size(), 1u);
    ASSERT_EQ(ofAssembly.size(), 1u);
    EXPECT_EQ(ofAssembly[0].first, ofRoad[0].first);
    for (size_t corner = 0; corner < 3; ++corner)
        EXPECT_LT(ofAssembly[0].second[corner].distanceTo(ofRoad[0].second[corner]), 1e-6);
}

TEST_F(CorridorSectionDrawing, MarksFeatureLinesThatPass) {
    markEdges();
    const size_t withPoints = circlesOf(draw(10)), between = circlesOf(draw(15));
    EXPECT_EQ(withPoints, between + 1) << "the corridor has points at station 10 only";
}
