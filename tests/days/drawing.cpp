#include "tests/days/drawing.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/feature_line_alignment.h"
#include "platform/profiles/profile.h"
#include "platform/profiles/profile_view.h"
#include "platform/sections/sample_line.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/session.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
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
    const uint32_t region =
        corridor.insertRegion(baseline, assembly, RvcRegionFrequency::ofDrawing(corridor.database()));
    RvcVantrelParamValue target(ParamType::object);
    target.set(ground);
    const auto& regions = corridor.imp().baselineAt(baseline)->regions;
    for (const CxDbObjectId id : regions[region].assemblyData.getSubassemblyIds())
        corridor.setRegionTarget({baseline, region, id, ParamKind::surface}, "Ground", target);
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

} // namespace

void fillDrawing(CxDbDatabase& drawing) {
    if (site.isInFeet) setLinearUnit(drawing, unit::foot);
    const SampleCorridor sample = addSampleCorridor(drawing, placeOf(site));
    const SampleJunctions junctions = addSampleJunctions(drawing, sample);
    addSampleSections(drawing, sample.road,
                      std::array{sample.corridor, junctions.junctionCorridor, junctions.sideRoadCorridor}, 125);
    rebuild(drawing);
    addFollowers(drawing, sample);
    rebuild(drawing);
    addSolids(drawing, sample.corridor);
    countEarthworks(drawing);
    drawing.add(std::make_unique<RvcDbProfileView>(sample.road.alignment, CxGePoint2d{0, 500}));
}

void beginDay(CxDbDatabase& drawing) {
    const CxDbObjectId editor = openSectionEditor(RvcDbCorridor::getAllCorridorIds(&drawing).front());
    open<RvcCSVEditorData>(editor, Access::write)->moveToStation(200);
    drawing.undo().clear();
}
