/*
 * Gives the land library what only this module knows about corridors, their surfaces, sections,
 * styles and labels. The functions here, and others from the rest of the module, are entered into
 * the library's hooks by answerLandLibrary() and taken out by stopAnsweringLandLibrary(). The
 * longest answer fills surface objects with the triangles of a corridor surface and remembers for
 * each drawing which surface already shows them, so that a temporary copy need not compute them
 * again.
 */
#include "roadway/module/land_answers.h"

#include "platform/entities/references.h"
#include "platform/framework/drawing_data.h"
#include "platform/hooks/corridor_surface_revision.h"
#include "platform/hooks/land_hooks.h"
#include "platform/host/db/database.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/made_from.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/location_label.h"
#include "roadway/sectioncorridor/point_labeling.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioncorridor/section_creation.h"
#include "roadway/sectioncorridor/section_queries.h"
#include "roadway/sectioneditor/station_slider.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/label_styles.h"

#include <map>
#include <tuple>
#include <utility>

namespace {

// Holds the entries for as long as the module answers. Being local to the function, the list is
// made at its first use and does not depend on the order in which globals are set up.
std::vector<HookEntry>& answers() {
    static std::vector<HookEntry> entries;
    return entries;
}

bool updateCorridorSurfaceRevision(CxDbObjectId id, const Guid& surface, CorridorSurfaceRevision& made) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    // A corridor that cannot be opened and an unknown surface both end as an empty index, so the
    // next line tests for both before it uses the corridor.
    const auto index = corridor ? corridor->surfaceIndexFromGuid(surface) : std::nullopt;
    if (!index || !corridor->surfaces()[*index].keepsSurface) return false; // nobody gets its triangles
    return corridor->imp().updateSurfaceRevision(surface, made);
}

/// What the triangles of a corridor surface depend on beside the corridor.
auto settingsOf(const RvcSurfaceTin& surface) {
    // The tuple holds copies of the values, so two surfaces can be compared with a single ==. A
    // setting that changes the triangles has to be listed here, or a copy with another value would
    // be taken for equal.
    return std::tuple(surface.dataClip(), surface.getGeneralOptions(), surface.maximumAdjacentAngle,
                      surface.maximumSideLength, surface.excludePointsWithElevationsLessThan,
                      surface.excludePointsWithElevationsGreaterThan);
}

/// Which surfaces of the drawing show those of corridors just as these gave them. Who only cuts one takes a copy, and
/// its triangles are made once.
struct ShownSurfaces {
    struct Shown {
        CxDbObjectId surface;
        uint64_t revision;
        CorridorSurfaceRevision made;
    };
    // The key is the corridor with the Guid of its surface definition. One surface is kept for
    // each key; a later one that shows the same definition replaces it.
    std::map<std::pair<CxDbObjectId, Guid>, Shown> byDefinition;
};

/// Fills a surface object that is out of date with the triangles of its corridor surface.
bool copyCorridorSurface(RvcDbSurfaceTin& surface, CxDbObjectId id, Guid definition) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return false;
    auto& all = drawingData<ShownSurfaces>(*corridor->database()).byDefinition;
    // A surface with an object id is in a drawing and gets its own triangles; one without is
    // temporary and may copy.
    const bool isShown = !surface.objectId().isNull();
    const auto known = all.find({id, definition});
    const bool mayCopy = !isShown && known != all.end();
    // Starts from what was recorded with the shown surface, so that the comparison below tells
    // whether the corridor's surface has changed since. Without a candidate it starts blank.
    CorridorSurfaceRevision now = mayCopy ? known->second.made : CorridorSurfaceRevision();
    const bool isKnown = updateCorridorSurfaceRevision(id, definition, now);
    if (mayCopy && isKnown && known->second.made == now) {
        const auto shown = open<RvcDbSurfaceTin>(known->second.surface, Access::read);
        // The shown surface must not have been edited since it was recorded: noted with revision 7
        // and now at 8, it is passed over and the triangles are computed below.
        if (shown && shown->revision() == known->second.revision &&
            settingsOf(shown->surface()) == settingsOf(surface.surface())) {
            shown->surface().triangles(); // which the copy shares then
            surface.editSurface() = shown->surface();
            return true;
        }
    }
    // Works on a copy that carries the settings of the target. If the corridor cannot deliver the
    // surface, the target stays as it was.
    RvcSurfaceTin triangles = surface.surface();
    if (!corridor->getSurfaceTinByGuid(definition, triangles)) return false;
    surface.editSurface() = std::move(triangles);
    // Recorded after the assignment, so that the revision noted is the one the surface has with
    // its new triangles.
    if (isShown && isKnown)
        all.insert_or_assign({id, definition}, ShownSurfaces::Shown{surface.objectId(), surface.revision(), now});
    return true;
}

// ---- Lists for the user

Crvx::ErrorStatus codeSetStyles(CxDbObjectIdArray& styles, CxDbDatabase* drawing) {
    styles = styleIds(styles::codeSet, drawing);
    return Crvx::eOk;
}

/// Appends the corridors of a drawing; with an object in the filter only those that use it.
bool corridors(CxDbObjectIdArray& ids, CxDbDatabase* drawing, const RvcAttributeContext& filter) {
    CxDbObjectIdArray all = RvcDbCorridor::getAllCorridorIds(drawing);
    if (!filter.object.isNull() && !all.empty()) {
        // Read from a corridor that was found, so it holds for any drawing passed in; the test
        // above ensures that there is one. A filter object from another drawing is first exchanged
        // for its counterpart in this one.
        CxDbDatabase& home = *all.front().database();
        const bool isHere = filter.object.database() == &home;
        all = dependentsOf(isHere ? filter.object : counterpart(filter.object, home), desc<RvcDbCorridor>());
    }
    ids.insert(ids.end(), all.begin(), all.end());
    // Tells whether the list holds anything, including what the caller had put in before.
    return !ids.empty();
}

bool relatedCorridors(CxDbObjectIdArray& ids, CxDbObjectIdArray& related, CxDbDatabase* drawing,
                      const RvcAttributeContext& filter) {
    if (!drawing) drawing = CxDbDatabase::working();
    if (!drawing) return !ids.empty();
    for (const RelatedDrawing& each : relatedDrawings(*drawing)) {
        CxDbObjectIdArray found;
        corridors(found, each.drawing, filter);
        ids.insert(ids.end(), found.begin(), found.end());
        // Repeats the block once for each corridor, so that both lists grow by the same number:
        // three corridors in one drawing add its block three times.
        related.insert(related.end(), found.size(), each.block);
    }
    return !ids.empty();
}

void corridorSurfaceNames(CxDbObjectId id, std::vector<std::string>& names) {
    // Starts afresh and yields an empty list if the corridor cannot be opened, whereas
    // corridorSurfaceIds() appends. That one also skips surfaces without a valid entity, so the
    // positions in the two lists need not match.
    names.clear();
    if (const auto corridor = open<RvcDbCorridor>(id, Access::read))
        for (const CorridorSurface& surface : corridor->surfaces())
            names.push_back(surface.name);
}

void corridorSurfaceIds(CxDbObjectId id, CxDbObjectIdArray& surfaces) {
    if (const auto corridor = open<RvcDbCorridor>(id, Access::read))
        for (const CorridorSurface& surface : corridor->surfaces())
            if (surface.surfaceEntityId.isValid()) surfaces.push_back(surface.surfaceEntityId);
}

CxDbObjectId defaultShapeStyle(CxDbDatabase* drawing, bool create) {
    return defaultStyle(styles::shape, drawing, create);
}
CxDbObjectId shapeStyle(CxDbDatabase* drawing, const std::string& name, bool create) {
    return findStyle(styles::shape, name, drawing, create);
}

CxRxClass* classOf(uint32_t code) {
    constexpr uint32_t corridor = 0x40047600, sectionCorridor = 0x40047601;
    if (code == corridor) return desc<RvcDbCorridor>();
    return code == sectionCorridor ? desc<RvcDbSectionCorridor>() : nullptr;
}

CxDbObjectIdArray pointLabelGroupsOf(CxDbObjectId labelled) {
    return labelsOf(labelled, desc<RvcDbSectionCorridorPointLabeling>());
}
CxDbObjectIdArray drawnInProfileViews(CxDbObjectId alignment) {
    return dependentsOf(alignment, desc<RvcDbCSVStationSlider>());
}
void appendPointLabelingClass(std::vector<CxRxClass*>& classes) {
    classes.push_back(desc<RvcDbSectionCorridorPointLabeling>());
}

} // namespace

// Hooks filled by set() get one answer here, while those filled by add() collect several: label
// styles and anchors are answered for subassemblies, intersections and section points alike. Each
// entry goes into answers(), as it has to outlive this function.
void answerLandLibrary() {
    answers().push_back(landHooks().codeSetStyles.set(codeSetStyles));
    answers().push_back(landHooks().corridors.set(corridors));
    answers().push_back(landHooks().relatedCorridors.set(relatedCorridors));
    answers().push_back(landHooks().corridorSurfaceNames.set(corridorSurfaceNames));
    answers().push_back(landHooks().corridorSurfaceIds.set(corridorSurfaceIds));
    answers().push_back(landHooks().defaultShapeStyle.set(defaultShapeStyle));
    answers().push_back(landHooks().shapeStyle.set(shapeStyle));
    answers().push_back(landHooks().classOf.set(classOf));
    answers().push_back(landHooks().createSections.set(createSectionsForSampleLine));
    answers().push_back(landHooks().createSection.set(createSection));
    answers().push_back(landHooks().sectionShapes.set(collectSectionCorridorShapes));
    answers().push_back(landHooks().sectionSource.set(sectionCorridorSourceQuery));
    answers().push_back(landHooks().isSectionOf.set(isSectionOfCorridor));
    answers().push_back(landHooks().updateCorridorSurfaceRevision.set(updateCorridorSurfaceRevision));
    answers().push_back(landHooks().copyCorridorSurface.set(copyCorridorSurface));
    answers().push_back(landHooks().drawnInProfileViews.set(drawnInProfileViews));
    answers().push_back(landHooks().isSurfaceMadeFrom.set(isMadeFrom));
    answers().push_back(landHooks().initLabelStyle.add(fillSubassemblyLabelStyle));
    answers().push_back(landHooks().labelAnchors.add(subassemblyLabelAnchors));
    answers().push_back(landHooks().labelAttributes.add(appendSubassemblyLabelSettings));
    answers().push_back(landHooks().initLabelStyle.add(fillIntersectionLabelStyle));
    answers().push_back(landHooks().labelAnchors.add(intersectionLabelAnchors));
    answers().push_back(landHooks().initLabelStyle.add(fillSectionPointLabelStyle));
    answers().push_back(landHooks().labelAnchors.add(sectionPointLabelAnchors));
    answers().push_back(landHooks().labelAttributes.add(appendSectionPointLabelSettings));
    // The next two hooks are kept by class name, so these answers apply to the groups of section
    // point labels alone.
    const std::string pointLabels = desc<RvcDbSectionCorridorPointLabeling>()->name();
    answers().push_back(landHooks().labelGroupSettings[pointLabels].set(defaultPointLabelSettings));
    answers().push_back(landHooks().createLabelGroup[pointLabels].set(createSectionCorridorPointLabeling));
    answers().push_back(landHooks().labelGroupsOf.set(pointLabelGroupsOf));
    answers().push_back(landHooks().labelGroupClasses.add(appendPointLabelingClass));
    answers().push_back(landHooks().isIntersectionOfCorridor.set(IsIntersectionOfCorridor));
    answers().push_back(landHooks().isRegionUpdateOn.set(IsRegionUpdateOnForCorridorRegion));
    answers().push_back(landHooks().isDependencyCyclic.set(IsIntersectionDependencyCyclic));
}
// Destroying the entries withdraws the answers, which has to happen while the module's code is
// still in the process.
void stopAnsweringLandLibrary() { answers().clear(); }
