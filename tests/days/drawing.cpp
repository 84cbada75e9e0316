#include "tests/days/drawing.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/gi/picture.h"
#include "platform/profiles/feature_line_alignment.h"
#include "platform/profiles/profile.h"
#include "platform/profiles/profile_view.h"
#include "platform/sections/sample_line.h"
#include "platform/sections/section_view.h"
#include "platform/settings/layers.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/styles/style.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/location_label.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/sectioncorridor/point_labeling.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/session.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/subassembly/subassembly.h"
#include "sample/cross_sections.h"
#include "sample/junctions.h"

Site site;

static SamplePlace placeOf(const Site& site) {
    return site.isFarAway ? SamplePlace{{3512345.678, 5398765.432}, 0.6} : SamplePlace();
}

CxGeMatrix3d Site::placement() const {
    const auto [start, direction] = placeOf(*this);
    return CxGeMatrix3d::translation({start.x, start.y, 0}) * CxGeMatrix3d::rotation(direction, {0, 0, 1});
}

namespace {

void rebuild(CxDbDatabase& drawing) {
    const CommandScope command(drawing, "REBUILD");
    rebuildCorridorsInDependencyOrder(drawing, false);
}

/// Adds a baseline to a corridor, with one region along all of it that aims at the ground.
void addPath(RvcDbCorridor& corridor, CxDbObjectId source, const AlignmentAndProfile& line, CxDbObjectId assembly,
             CxDbObjectId ground) {
    const bool isFeatureLine = source != line.alignment;
    const uint32_t baseline = corridor.addBaseline(source, isFeatureLine);
    if (isFeatureLine) corridor.setBaselineAlignment(baseline, line.alignment);
    corridor.setBaselineProfile(baseline, line.profile);
    aimAtGround(corridor, baseline,
                corridor.insertRegion(baseline, assembly, RvcRegionFrequency::ofDrawing(corridor.database())), ground);
}

/// Adds a corridor of two lines that follow the road: its left edge in open country, and its surface.
void addFollowers(CxDbDatabase& drawing, const SampleCorridor& sample) {
    const FollowedStretch edge{.line = {.code = "Hinge"}, .pick = FollowedStretch::all};
    const auto line =
        drawing.add(std::make_unique<RvcDbAutoCorridorFeatureLine>(std::vector<CxGePoint3d>(), sample.corridor, edge));
    line->setName("Edge of the road");
    line->updateFromCorridor();
    const CxDbObjectId lineId = line->objectId();

    const auto road = open<RvcDbAlignment>(sample.road.alignment, Access::read);
    const auto wall = drawing.add(std::make_unique<RvcDbAlignment>(*road->curve().parallel(20, 300, 2)));
    wall->setName("Wall");
    const auto level = drawing.add(std::make_unique<RvcDbVAlignment>(wall->objectId()));
    level->setName("Level of the wall");
    const auto main = open<RvcDbCorridor>(sample.corridor, Access::read);
    level->sampleSurface(main->surfaces()[0].surfaceEntityId);

    const CxDbObjectId assembly = addCyclePathAssembly(drawing);
    const auto paths = drawing.add(std::make_unique<RvcDbCorridor>());
    paths->setName("Paths");
    addPath(*paths, lineId, createFromFeatureLine(lineId, {}, "Path", "0"), assembly, sample.road.ground);
    addPath(*paths, wall->objectId(), {wall->objectId(), level->objectId()}, assembly, sample.road.ground);
}

/// Turns the pavement of the first region into solids that follow the corridor.
void addSolids(CxDbDatabase& drawing, CxDbObjectId corridor) {
    RvcCorridorSolidExportRequest request(corridor);
    request.exportLinks = false;
    request.selectGroup(0, 0, {.required = {"Pave1"}});
    exportSolids(request);
    open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(drawing, true), Access::write)
        ->keep(corridor, request.settings, std::move(request.results));
}

/// Lets all sample lines count what is cut and filled.
void countEarthworks(CxDbDatabase& drawing) {
    const CxDbObjectId criteria = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(&drawing, true);
    for (const CxDbObjectId id : objectsOf<RvcDbSampleLineGroup>(&drawing))
        open<RvcDbSampleLineGroup>(id, Access::write)->setMaterialLists({makeMaterialList(criteria, id)});
}

/// The lane that a region has on the left; on both sides it is called the same.
CxDbObjectId leftLane(const RvcDbCorridor& corridor, uint32_t region) {
    for (const CxDbObjectId id : corridor.imp().baselineAt(0)->regions[region].assemblyData.getSubassemblyIds())
        if (const auto part = open<RvcDbSubassembly>(id, Access::read);
            part->side() == SubassemblySide::left && part->subassemblyName().starts_with("Lane"))
            return id;
    return {};
}
/// The marker under which the first feature line of a code is drawn.
int64_t markerOf(RvcDbCorridor& corridor, std::string_view code) {
    for (const Primitive& piece : drawOne(corridor))
        if (const auto line = corridor.featureLineAtMarker(piece.traits.marker); line && line->code == code)
            return piece.traits.marker;
    return 0;
}

/// Lets the left lanes reach to lines: in the country to those on a layer, in the village up to the level of one.
void addTargets(CxDbDatabase& drawing, RvcDbCorridor& corridor, const RvcDbAlignment& road) {
    const auto along = [&](double from, double to, double offset, double level) {
        CxGePoint3dArray points;
        for (const double station : {from, (from + to) / 2, to})
            points.push_back(*road.pointAt(station, offset) + CxGeVector3d{0, 0, level});
        return points;
    };
    const CxDbObjectId layer = provideLayer("Edges", &drawing);
    drawing.add(std::make_unique<CxDb3dPolyline>(along(200, 260, -5, 0)))->setLayer(layer);
    corridor.setRegionTargetLayers({0, 0, leftLane(corridor, 0), ParamKind::offsetTargets}, "Lane Edge", {layer});
    const auto kerb = drawing.add(std::make_unique<RvcDbFeatureLine>(along(380, 470, -3.5, 105)));
    kerb->setName("Level of the kerb");
    corridor.setRegionTarget({0, 1, leftLane(corridor, 1), ParamKind::elevationTargets}, "Lane Edge Elevation",
                             {kerb->objectId()});
}
/// Enters values at single cross-sections, and changes one by hand.
void changeSections(RvcDbCorridor& corridor, CxDbObjectId lane) {
    const auto& results = corridor.imp().baselineAt(0)->regions[0].stationData();
    const double station = results.lower_bound(270)->first;
    corridor.overrideSubassemblyParamAtStation({0, station, leftLane(corridor, 0)}, "Width", ParamKind::real)->set(4.0);
    corridor.splitLinkAtStation({0, results.lower_bound(170)->first, lane}, "Cable");
}
/// Cuts a shaft and a ditch out of the formation, and lets lines run down the left slope.
void addMasks(RvcDbCorridor& corridor, const RvcDbAlignment& road) {
    const std::string formation = corridor.surfaces()[1].name;
    std::vector<CxGePoint3d> shaft;
    for (const auto& [station, offset] : {std::pair{305.0, 1.0}, {308.0, 1.0}, {308.0, 3.0}, {305.0, 3.0}})
        shaft.push_back(*road.pointAt(station, offset));
    corridor.addSurfacePolygonMask(formation, "Shaft", shaft, 0);
    const uint32_t ditch = corridor.addSurfaceMask(formation, {.name = "Ditch", .flags = 0}) - 1;
    for (const char* code : {"Ditch_In", "Ditch_Out"}) {
        const CxGePoint3d pick = *road.pointAt(code == std::string_view("Ditch_In") ? 10 : 350);
        corridor.addPickedFeatureLineToMask(formation, ditch, markerOf(corridor, code), {pick.x, pick.y});
    }
    corridor.addSlopePattern(markerOf(corridor, "Hinge"), markerOf(corridor, "Daylight"), {});
    corridor.setSlopePatternEnd(0, false, 330);
}
/// Sets on the road what users set beside its design.
void enterDetails(CxDbDatabase& drawing, const SampleCorridor& sample) {
    const CommandScope command(drawing, "DETAILS");
    {
        const auto road = open<RvcDbAlignment>(sample.road.alignment, Access::write);
        road->setSuperelevation(
            {.stations = {{.station = 200, .left = {.outsideLane = -0.025}, .right = {.outsideLane = -0.025}},
                          {.station = 240, .left = {.outsideLane = 0.03}, .right = {.outsideLane = -0.03}},
                          {.station = 300, .left = {.outsideLane = -0.025}, .right = {.outsideLane = -0.025}}}});
        road->setStationEquations({{500, 1500}});
        const auto corridor = open<RvcDbCorridor>(sample.corridor, Access::write);
        addTargets(drawing, *corridor, *road);
        changeSections(*corridor, sample.countryLane);
        addMasks(*corridor, *road);
        corridor->setBaselineAddedStations(0, {{210.25, "Gate"}});
        corridor->setRegionAddedStations(0, 1, {{410.5, "Drain"}});
        corridor->setCodePayItems("ETW", {{"101"}});
        corridor->setFeatureLineCodeShown("Crown", false);
    }
    const FollowedStretch gutter{.line = {.code = "Flowline_Gutter"}, .pick = FollowedStretch::byRegion, .region = 1};
    const auto drain = drawing.add(
        std::make_unique<RvcDbAutoCorridorFeatureLine>(std::vector<CxGePoint3d>(), sample.corridor, gutter));
    drain->setName("Drain");
    drain->updateFromCorridor();
}
/// Labels the points of the road in the first section view, and drags the labels of junctions aside.
void addLabels(CxDbDatabase& drawing) {
    for (const CxDbObjectId id : objectsOf<RvcDbIntersectionLocationLabel>(&drawing))
        open<CxDbEntity>(id, Access::write)->subTransformBy(CxGeMatrix3d::translation({5, 3, 0}));
    const CxDbObjectId view = objectsOf<RvcDbSectionView>(&drawing).front();
    const auto line = open<RvcDbSampleLine>(open<RvcDbSectionView>(view, Access::read)->sampleLineId(), Access::read);
    for (const CxDbObjectId id : line->sections())
        if (id.runtimeClass()->derivesFrom(desc<RvcDbSectionCorridor>())) {
            const CxDbObjectId style = defaultStyle(styles::label(attr::sectionPointLabel), &drawing, true);
            createSectionCorridorPointLabeling(nullptr, style, id, view);
            return;
        }
}

} // namespace

void fillDrawing(CxDbDatabase& drawing) {
    if (site.isInFeet) setLinearUnit(drawing, unit::foot);
    if (site.hasLeftTraffic)
        setValue(*open<RvcDbSettings>(commandSettings(&drawing, createIntersectionSettings), Access::write),
                 attr::trafficSide, 1);
    const SampleCorridor sample = addSampleCorridor(drawing, placeOf(site));
    const SampleJunctions junctions = addSampleJunctions(drawing, sample);
    addSampleSections(drawing, sample.road,
                      std::array{sample.corridor, junctions.junctionCorridor, junctions.sideRoadCorridor}, 125);
    rebuild(drawing);
    addFollowers(drawing, sample);
    enterDetails(drawing, sample);
    rebuild(drawing);
    addSolids(drawing, sample.corridor);
    countEarthworks(drawing);
    addLabels(drawing);
    drawing.add(std::make_unique<RvcDbProfileView>(sample.road.alignment, CxGePoint2d{0, 500}));
}

void beginDay(CxDbDatabase& drawing) {
    const CxDbObjectId editor = openSectionEditor(RvcDbCorridor::getAllCorridorIds(&drawing).front());
    open<RvcCSVEditorData>(editor, Access::write)->moveToStation(200);
    drawing.undo().clear();
}
