#include "roadway/corridor/display/corridor_drawing.h"

#include "platform/framework/collected_graphics.h"
#include "platform/framework/display.h"
#include "platform/host/gi/picture.h"
#include "roadway/common/draw_hooks.h"
#include "roadway/corridor/features/link_areas.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "roadway/styles/style_classes.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

/// Two regions of 20, each with three sections: a link, and a point at the crown and at the edge.
struct CorridorDrawing : RebuildTest {
    CorridorDrawing() {
        const CxDbObjectId assembly = addAssembly();
        addRoad({assembly, assembly});
        corridor->rebuildAll(false);
    }

    Picture draw(const View& view = {}) { return drawOne(*corridor, view); }
    /// The drawn pieces whose marker stands for one of this kind.
    template <class Piece> std::vector<std::pair<Piece, Primitive>> drawn(const View& view = {}) {
        std::vector<std::pair<Piece, Primitive>> pieces;
        for (const Primitive& piece : draw(view)) {
            const CorridorMarker* marker = model.markers.find(piece.traits.marker);
            if (const Piece* named = marker ? marker->as<Piece>() : nullptr) pieces.emplace_back(*named, piece);
        }
        return pieces;
    }
    RvcCodeStyles& stylesOf(ElementKind kind) {
        return open<RvcDbRoadwayStyleSet>(model.codeSetStyleId, Access::write)->editStyles().of(kind);
    }
    CxDbObjectId linkStyle(const char* name, uint16_t colour) {
        const CxDbObjectId id = findStyle(styles::link, name, &drawing, true);
        open<RvcDbStyle>(id, Access::write)->displayComponent(0, StyleView::plan)->colour = colour;
        return id;
    }
    void showAreas() {
        RvcCodeStyleEntry top = stylesOf(ElementKind::link).unmatched;
        top.areaStyleId = defaultStyle(styles::shape, &drawing, true);
        top.areaMaterialId = drawing.currentMaterial();
        stylesOf(ElementKind::link).add("Top", top);
    }
    void showRegions(std::initializer_list<int> components) {
        const auto style = open<RvcDbStyle>(model.styleId, Access::write);
        for (const int component : components)
            style->displayComponent(component, StyleView::plan)->visible = true;
    }
};

} // namespace

TEST_F(CorridorDrawing, EveryPieceIsFoundByItsMarker) {
    showRegions({RvcDbCorridorStyle::regionOutline, RvcDbCorridorStyle::allStations});
    std::map<std::string, int> kinds;
    for (const Primitive& piece : draw()) {
        const int64_t marker = piece.traits.marker;
        if (const auto picked = corridor->elementAtMarker(marker)) {
            ++kinds["element"];
            const auto* section = corridor->resultAtStation(picked->at);
            ASSERT_TRUE(section && section->link(picked->at.index));
            EXPECT_EQ(piece.points.front().planDistanceTo({picked->at.station, 0, 0}), 0);
        } else if (const auto line = corridor->featureLineAtMarker(marker)) {
            ++kinds["line"];
            const uint32_t region = corridor->regionAtMarker(marker)->region;
            EXPECT_EQ(piece.points, corridor->getFeatureLinePoints(*line, region, 0));
        } else {
            ASSERT_TRUE(corridor->regionAtMarker(marker));
            ++kinds["region"];
        }
    }
    EXPECT_EQ(kinds["element"], 6);
    EXPECT_EQ(kinds["line"], 2 * 2);
    EXPECT_EQ(kinds["region"], 2 + 6);
    EXPECT_EQ(corridor->subassemblyMarkers(region(0, 0).assemblyData.getSubassemblyIds()[0]).size(), 6u);
}

TEST_F(CorridorDrawing, FillsShapesWithinTheirOutlinesAtCornersToo) {
    struct Slab : Subassembly::Code {
        void draw(Subassembly::CrossSection& section) const override {
            const Subassembly::CrossSection::Point corners[] = {section.point(0, 0), section.point(4, 0),
                                                                section.point(4, -1), section.point(0, -1)};
            section.shape({section.link({corners[0], corners[1]}), section.link({corners[1], corners[2]}),
                           section.link({corners[2], corners[3]}), section.link({corners[3], corners[0]})},
                          {"Slab"});
        }
    };
    RvcDotNetUtils::offer(code, {{"Lane", Subassembly::makeCode<Slab>}});
    corridor->setStationReferenceKind(StationReferenceKind::plainStations);
    const std::vector<PlanVertex> bend{{{0, 0}}, {{10, 0}}, {{10, 30}}};
    open<RvcDbAlignment>(road.alignment, Access::write)->setPath(AlignmentPath::through(bend));
    corridor->rebuildAll(true);
    View model;
    model.eyeToWorld = CxGeMatrix3d::rotation(1, {1, 0, 0});
    std::map<int64_t, CxGePoint3dArray> outlines;
    const Picture picture = draw(model);
    for (const Primitive& piece : picture)
        if (piece.kind == Primitive::Kind::polyline) outlines[piece.traits.marker] = piece.points;
    int corners = 0;
    for (const Primitive& piece : picture) {
        if (piece.kind != Primitive::Kind::fill) continue;
        for (const CxGePoint3d& point : piece.points)
            corners += std::ranges::any_of(outlines[piece.traits.marker],
                                           [&](const CxGePoint3d& corner) { return corner.isEqualTo(point, 1e-6); });
    }
    EXPECT_EQ(corners, 6 * 5) << "each loop is closed";
}

TEST_F(CorridorDrawing, TwiceIsTheSameAndForgetsTheFirst) {
    const Picture first = draw(), second = draw();
    ASSERT_EQ(first.size(), second.size());
    for (size_t i = 0; i < first.size(); ++i) {
        EXPECT_EQ(first[i].points, second[i].points);
        EXPECT_LT(first.back().traits.marker, second[i].traits.marker) << "an old number never names another piece";
    }
    EXPECT_EQ(model.markers.table(1)->size(), first.size());

    collectGraphics(*corridor);
    EXPECT_TRUE(model.markers.find(second[0].traits.marker)) << "nobody has drawn the view anew";
}

TEST_F(CorridorDrawing, ShowsLinksAsTheirCodesSay) {
    const auto linksIn = [&](uint16_t colour) {
        return std::ranges::count_if(
            draw(), [&](const Primitive& drawn) { return drawn.traits.trueColor == CxCmColor::index(colour); });
    };
    EXPECT_EQ(linksIn(153), 6);
    stylesOf(ElementKind::link).add("Top", {.styleId = linkStyle("Red", 1)});
    EXPECT_EQ(linksIn(1), 6);
    EXPECT_EQ(linksIn(153), 0);
    corridor->addCodeAtStation(ElementKind::link, {0, 10, region(0, 0).assemblyData.getSubassemblyIds()[0]}, "Road");
    EXPECT_EQ(linksIn(1), 6);
    EXPECT_EQ(linksIn(153), 1) << "a link looks like each of its codes";
    corridor->setCodeOn(ElementKind::link, "Top", false);
    EXPECT_EQ(linksIn(1), 0);
}

TEST_F(CorridorDrawing, ModelsShowMoreThanPlans) {
    View model;
    model.eyeToWorld = CxGeMatrix3d::rotation(1, {1, 0, 0});
    std::map<ElementKind, int> seen;
    for (const auto& [element, piece] : drawn<CorridorMarker::Element>(model))
        ++seen[element.kind];
    EXPECT_EQ(seen[ElementKind::link], 6);
    EXPECT_EQ(seen[ElementKind::point], 3 * 12) << "a circle with a cross each";
}

TEST_F(CorridorDrawing, FeatureLinesAreCutAtRegions) {
    using Line = CorridorMarker::Line;
    const auto lines = drawn<Line>();
    ASSERT_EQ(lines.size(), 4u);
    EXPECT_EQ(lines[0].second.points.back(), lines[1].second.points.front()) << "without a gap";
    EXPECT_TRUE(corridor->setFeatureLineCodeShown("Crown", false));
    EXPECT_EQ(drawn<Line>().size(), 2u);
    corridor->setFeatureLineCodeStyle("Edge", {});
    EXPECT_TRUE(drawn<Line>().empty());
}

TEST_F(CorridorDrawing, HiddenRegionsAreLeftOut) {
    showRegions({RvcDbCorridorStyle::regionOutline, RvcDbCorridorStyle::allStations});
    const CxDbObjectId style = defaultStyle(styles::slopePattern, &drawing, true);
    const size_t withoutPattern = draw().size();
    SlopePattern& pattern = model.slopePatterns.emplace_back();
    pattern.upper.address.code = "Crown";
    pattern.lower.address.code = "Edge";
    pattern.styleId = style;
    EXPECT_GT(draw().size(), withoutPattern + 2);
    region(0, 0).shown = false;
    for (const Primitive& piece : draw())
        for (const CxGePoint3d& point : piece.points)
            EXPECT_GE(point.x, 20);
    EXPECT_FALSE(draw().empty());
    region(0, 1).shown = false;
    EXPECT_TRUE(draw().empty());
}

TEST_F(CorridorDrawing, PatternsAlsoFollowAlignmentsThatRunAgainstTheRoad) {
    const AlignmentPath path{{20, 0}, std::numbers::pi, 0, {{20}}};
    const CxDbObjectId alignment = drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
    auto& offset = region(0, 0).offsetBaselines.emplace_back(model.stationReferenceKind, road.alignment);
    offset.offsetAlignmentId = alignment;
    offset.stationValues = {{0, 20}, {10, 10}, {20, 0}};
    const auto lineAt = [](double y) {
        RvcCorridorFeatureLine line;
        for (const double x : {0, 10, 20})
            line.points.push_back({.station = 20 - x, .location = {x, y, 0}});
        return std::vector{line};
    };
    const FeatureLineOwner owner{false, alignment};
    model.baselines[0].featureLines = {{owner, {{"Top", lineAt(0)}, {"Foot", lineAt(-4)}}}};
    model.slopePatterns.push_back({.upper = {.address = {.owner = owner, .code = "Top"}},
                                   .lower = {.address = {.owner = owner, .code = "Foot"}},
                                   .styleId = defaultStyle(styles::slopePattern, &drawing, true),
                                   .span = {10, 20},
                                   .fromStart = false,
                                   .toEnd = false});
    size_t lines = 0;
    for (const Primitive& piece : draw()) {
        if (piece.traits.marker > 0) continue;
        ++lines;
        EXPECT_GE(piece.points.front().x, 10);
    }
    EXPECT_GT(lines, 3u);
}

TEST_F(CorridorDrawing, PatternsStayOnTheirLegOfAHairpin) {
    const std::vector<PlanVertex> there{{{0, 0}}, {{100, 0}}, {{100, -20}}, {{0, -20}}};
    model.baselines[0].alignmentId =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath::through(there)))->objectId();
    const CxDbObjectId path =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, -9}, 0, 7, {{20}}}))->objectId();
    auto& offset =
        region(0, 0).offsetBaselines.emplace_back(model.stationReferenceKind, model.baselines[0].alignmentId);
    offset.offsetAlignmentId = path;
    offset.stationValues = {{0, 7}, {20, 27}};
    const auto lineAt = [](double y, double start) {
        RvcCorridorFeatureLine line;
        for (const double x : {0, 10, 20})
            line.points.push_back({.station = start + x, .location = {x, y, 0}});
        return std::vector{line};
    };
    const FeatureLineOwner beside{false, path};
    model.baselines[0].featureLines = {{{}, {{"Top", lineAt(-4, 0)}}},
                                       {beside, {{"Foot", lineAt(-12, 7)}}}}; // 8 from the other leg
    const uint32_t other = corridor->addBaseline(path);
    model.baselines[other].featureLines = {{{}, {{"Foot", lineAt(-12, 7)}}}};
    const CxDbObjectId style = defaultStyle(styles::slopePattern, &drawing, true);
    for (const FeatureLineAddress& foot :
         {FeatureLineAddress{.owner = beside, .code = "Foot"}, FeatureLineAddress{.baseline = other, .code = "Foot"}}) {
        model.slopePatterns = {{.upper = {.address = {.code = "Top"}}, .lower = {.address = foot}, .styleId = style}};
        size_t lines = 0;
        for (const Primitive& piece : draw()) {
            if (piece.traits.marker > 0) continue;
            ++lines;
            EXPECT_NEAR(piece.points.front().x, piece.points.back().x, 1e-9);
        }
        EXPECT_GT(lines, 3u);
    }
}

TEST_F(CorridorDrawing, MarksStationsThatWereChanged) {
    const CxDbObjectId lane = region(0, 0).assemblyData.getSubassemblyIds()[0];
    corridor->overrideSubassemblyParamAtStation({0, 10, lane}, "Width", ParamKind::real);
    corridor->addCodeAtStation(ElementKind::link, {0, 30, lane}, "Road");
    showRegions({RvcDbCorridorStyle::changedStations, RvcDbCorridorStyle::problemStations});
    using Piece = CorridorMarker::RegionPiece;
    const auto lines = drawn<Piece>();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].first.kind, Piece::Kind::overruledSection);
    EXPECT_EQ(lines[0].first.station, 10);
    EXPECT_EQ(lines[1].first.kind, Piece::Kind::markedSection);
    EXPECT_EQ(lines[1].first.station, 30);
}

TEST_F(CorridorDrawing, FillsTheAreasOfLinkCodesBelowAllElse) {
    showAreas();
    const auto fills = [&] {
        const Picture picture = draw();
        const auto isFill = [](const Primitive& piece) { return piece.kind == Primitive::Kind::fill; };
        const auto count = std::ranges::count_if(picture, isFill);
        EXPECT_EQ(std::ranges::find_if_not(picture, isFill) - picture.begin(), count);
        return count;
    };
    EXPECT_EQ(fills(), 2);
    double area = 0;
    View shaded;
    shaded.visualStyle = View::shaded;
    for (const Primitive& piece : draw(shaded)) {
        if (piece.kind != Primitive::Kind::shell) continue;
        EXPECT_EQ(piece.traits.material, drawing.currentMaterial());
        for (size_t i = 0; i < piece.faces.size(); i += 4) {
            const auto corner = [&](size_t k) { return piece.points[static_cast<size_t>(piece.faces[i + k])]; };
            area += (corner(2) - corner(1)).cross(corner(3) - corner(1)).length() / 2;
        }
    }
    EXPECT_NEAR(area, 40 * 4 * std::hypot(1, 0.02, 0.03), 1e-6);

    region(0, 0).shown = false;
    EXPECT_EQ(fills(), 1);
    corridor->setCodeOn(ElementKind::link, "Top", false);
    EXPECT_EQ(fills(), 0);
}

TEST_F(CorridorDrawing, GivesItsAreasToOtherModules) {
    showAreas();
    corridor->setName("Road");
    std::vector<size_t> areas; // how many points their outlines have
    const auto take = [&](size_t most) {
        areas.clear();
        return collectCorridorLinkCodeAreas("Road", [&](const CorridorArea& area) {
            areas.push_back(area.area.outline().size());
            EXPECT_EQ(area.material, drawing.currentMaterial());
            return areas.size() < most;
        });
    };
    EXPECT_TRUE(take(9));
    EXPECT_EQ(areas, (std::vector<size_t>{7, 7}));
    EXPECT_TRUE(take(1));
    EXPECT_EQ(areas.size(), 1u) << "it was told to stop";
    EXPECT_FALSE(collectCorridorLinkCodeAreas("road", [](auto&) { return true; }));
}

TEST_F(CorridorDrawing, OtherModulesAddToIt) {
    corridorDrawHooks().set("test", [](CxDbEntity&, TesStreamCxGi& out) { out.line({0, 0, 0}, {0, 0, 99}); });
    EXPECT_EQ(draw().back().points.back().z, 99);
    corridorDrawHooks().set("test", nullptr);
    EXPECT_NE(draw().back().points.back().z, 99);
}
