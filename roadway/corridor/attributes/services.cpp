/*
 * Each of the three functions looks up what it needs step by step and returns at the first lookup
 * that fails, before anything is changed. One copies the points of a feature line into a new
 * object, one sets mask polygons as boundaries of a given surface, one renames the corridor. They
 * share no state and need no order of calls.
 */
#include "roadway/corridor/attributes/services.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/corridor/model/surface_definitions.h"

MadeFeatureLine createFeatureLineEntity(const RvcDbCorridor& corridor, const FeatureLineAddress& address) {
    const auto alignmentId = corridor.baselineAlignmentId(address.baseline);
    if (!alignmentId) return {Crvx::eInvalidInput, nullptr};
    // Opened ahead of the points, so an alignment that does not open is reported with its own
    // status and not as eNotApplicable.
    const auto alignment = open<RvcDbAlignment>(*alignmentId, Access::read, {.otherClass = Crvx::eOtherClass});
    if (!alignment) return {alignment.status(), nullptr};
    const CxGePoint3dArray points = corridor.getFeatureLinePoints(address);
    if (points.empty()) return {Crvx::eNotApplicable, nullptr};
    return {Crvx::eOk, std::make_unique<RvcDbFeatureLine>(points)};
}

bool applySurfaceMasks(const RvcDbCorridor& corridor, const Guid& definition, RvcSurfaceTin& surface) {
    const auto index = corridor.surfaceIndexFromGuid(definition);
    if (!index) return false;
    const std::string name = corridor.surfaces()[*index].name;
    // The Guid finds the surface, but its masks are addressed by the surface's name and their
    // place.
    for (uint32_t i = 0; i < corridor.surfaceMaskCount(name); ++i) {
        const SurfaceMask& mask = *corridor.surfaceMaskAt(name, i);
        if (mask.flags != SurfaceMask::notApplied) continue;
        const CxGePoint3dArray polygon = corridor.getMaskPolygon(name, i);
        // A new Guid for each polygon makes several masks separate boundaries; a mask that yields
        // no polygon is passed over.
        if (!polygon.empty()) surface.setBoundary(Guid::create(), polygon, RvcSurfaceTin::show);
    }
    return true;
}

void nameCorridorByTemplate(CxDbObjectId id, CxDbObjectId settingsId) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return;
    if (settingsId.isNull()) settingsId = commandSettings(corridor->database(), corridorSettings);
    const auto settings = open<RvcDbSettings>(settingsId, Access::read);
    const std::string pattern = settings ? valueOf(*settings, attr::corridorNameTemplate, "") : "";
    const std::string name = expandToFreeName(pattern, *corridor, desc<RvcDbCorridor>(), corridor->database(), id);
    // Write access is asked for only after this test, so an empty or unchanged name leaves the
    // corridor open for reading alone.
    if (name.empty() || sameText(name, corridor->name())) return;
    const WriteAccess access(*corridor);
    if (access) corridor->setName(name);
}
