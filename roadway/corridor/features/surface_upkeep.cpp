// Adding and removing surfaces of a corridor, and the ones in the drawing that show them.

#include "platform/host/db/database.h"
#include "platform/surface/surface_entity.h"
#include "roadway/corridor/features/surface_definitions.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/frame/numbered_name.h"

#include <algorithm>

using Imp = RvcImpCorridor;
using Surface = Imp::SURFACE_DEFINITION;

namespace {

std::string freeName(const CxDbDatabase& drawing, const std::string& name, CxDbObjectId except = {}) {
    return numberedName(name,
                        [&](const std::string& each) { return RvcDbSurfaceTin::isNameTaken(drawing, each, except); });
}

} // namespace

// ---- For those who want the triangles

bool Imp::getSurfaceTinAt(uint32_t index, RvcSurfaceTin& surface) {
    if (!surfaceAt(index)) return false;
    surface = *buildSurfaceIntoTin(surfaceDefinitions[index], surface);
    return true;
}

bool Imp::getSurfaceTinByGuid(const Guid& guid, RvcSurfaceTin& surface) {
    const auto index = surfaceIndexFromGuid(guid);
    return index && getSurfaceTinAt(*index, surface);
}

// ---- The surface in the drawing

Crvx::ErrorStatus Imp::buildSurfaceTin(uint32_t index) {
    CxDbDatabase* drawing = database();
    Surface* surface = surfaceAt(index);
    if (!drawing || !surface) return Crvx::eInvalidInput;
    if (surface->styleId.isNull() || surface->renderMaterialId.isNull()) createSurfaceTin(*surface, true);
    const CxDbObjectId shown = RvcDbSurfaceTin::create(*drawing, freeName(*drawing, surface->name), surface->styleId,
                                                       surface->renderMaterialId);
    const auto entity = open<RvcDbSurfaceTin>(shown, Access::write);
    if (!entity) return entity.status();
    surface->surfaceEntityId = shown;
    if (entity->name() != surface->name) renameSurface(*surface, entity->name());
    getSurfaceTinAt(index, entity->editSurface());
    entity->setCorridorSource(this->entity()->objectId(), surface->guid);
    entity->setAutoRebuild(true);
    return Crvx::eOk;
}

bool Imp::setSurfaceKeepsSurface(uint32_t index, bool keeps, bool update) {
    Surface* surface = surfaceAt(index);
    if (!surface) return false;
    surface->keepsSurface = keeps;
    changed(Change::settings);
    if (!update) return false;
    const auto shown = open<RvcDbSurfaceTin>(surface->surfaceEntityId, Access::write, {.acceptErased = true});
    if (!keeps) return shown && shown->erase() == Crvx::eOk;
    if (!shown) return buildSurfaceTin(index) == Crvx::eOk;
    if (shown->erase(false) != Crvx::eOk) return false;
    shown->setName(freeName(*database(), shown->name(), shown->objectId())); // another one may have it by now
    return shown->rebuild();
}

bool Imp::removeSurface(uint32_t index) {
    if (!surfaceAt(index)) return false;
    setSurfaceKeepsSurface(index, false, true);
    surfaceMasks.erase(surfaceDefinitions[index].name);
    surfaceDefinitions.erase(surfaceDefinitions.begin() + index);
    return true;
}

uint32_t Imp::purgeOrphanMasks() {
    return static_cast<uint32_t>(std::erase_if(surfaceMasks, [&](const auto& masks) {
        return std::ranges::find(surfaceDefinitions, masks.first, &Surface::name) == surfaceDefinitions.end();
    }));
}

void Imp::restoreSurfaces() {
    for (uint32_t i = 0; i < surfaceDefinitions.size(); ++i)
        if (surfaceDefinitions[i].keepsSurface && surfaceDefinitions[i].surfaceEntityId.isNull()) buildSurfaceTin(i);
}

// ---- With undo

uint32_t RvcDbCorridor::addSurface(const std::string& name, CxDbObjectId style, CxDbObjectId material) {
    const auto count = static_cast<uint32_t>(surfaces().size());
    if (name.empty() || surfaceIndexFromName(name)) return count;
    recordChange(ChangeCode::surfaceAdded);
    Surface& added = imp().surfaceDefinitions.emplace_back();
    added.name = name;
    added.styleId = style;
    added.renderMaterialId = material;
    imp().buildSurfaceTin(count);
    return count + 1;
}

bool RvcDbCorridor::removeSurface(uint32_t surface) {
    if (surface >= surfaces().size()) return false;
    recordChange(ChangeCode::surfaceRemoved);
    return imp().removeSurface(surface);
}

bool RvcDbCorridor::setSurfaceKeepsSurface(uint32_t surface, bool keeps, bool update) {
    if (surface >= surfaces().size()) return false;
    if (imp().surfaceDefinitions[surface].keepsSurface == keeps) return true;
    recordChange(ChangeCode::surfaceKept);
    return imp().setSurfaceKeepsSurface(surface, keeps, update);
}

bool RvcDbCorridor::getSurfaceTinAt(uint32_t surface, RvcSurfaceTin& tin) const {
    assertReadEnabled();
    return const_cast<Imp&>(imp()).getSurfaceTinAt(surface, tin);
}
