#include "roadway/module/land_answers.h"

#include "platform/land/hooks.h"
#include "platform/surface/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/intersection.h"
#include "roadway/subassembly/label_styles.h"

namespace {

std::vector<HookEntry>& answers() {
    static std::vector<HookEntry> entries;
    return entries;
}

bool corridorSurfaceSignature(CxDbObjectId id, const Guid& surface, uint64_t& signature) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto found = corridor ? corridor->imp().computeSurfaceSourceSignatureByGuid(surface) : std::nullopt;
    signature = found.value_or(signature);
    return found.has_value();
}

/// For a surface that is out of date.
bool copyCorridorSurface(RvcDbSurfaceTin& surface, CxDbObjectId id, Guid definition) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    RvcSurfaceTin triangles = surface.surface();
    if (!corridor || !corridor->getSurfaceTinByGuid(definition, triangles)) return false;
    surface.editSurface() = std::move(triangles);
    return true;
}

} // namespace

void answerLandLibrary() {
    answers().push_back(landHooks().corridorSurfaceSignature.set(corridorSurfaceSignature));
    answers().push_back(landHooks().copyCorridorSurface.set(copyCorridorSurface));
    answers().push_back(landHooks().initLabelStyle.add(fillSubassemblyLabelStyle));
    answers().push_back(landHooks().labelAnchors.add(subassemblyLabelAnchors));
    answers().push_back(landHooks().labelAttributes.add(appendSubassemblyLabelSettings));
    answers().push_back(landHooks().isIntersectionOfCorridor.set(IsIntersectionOfCorridor));
    answers().push_back(landHooks().isRegionUpdateOn.set(IsRegionUpdateOnForCorridorRegion));
    answers().push_back(landHooks().isDependencyCyclic.set(IsIntersectionDependencyCyclic));
}
void stopAnsweringLandLibrary() { answers().clear(); }
