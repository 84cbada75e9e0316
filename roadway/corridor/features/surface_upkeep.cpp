// Adding and removing surfaces of a corridor, and the ones in the drawing that show them.

#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

namespace {

// `except` leaves one surface out of the search, so that a surface that comes back does not
// collide with its own name.
std::string freeName(CxDbDatabase& drawing, const std::string& name, CxDbObjectId except = {}) {
    return TakenNames(desc<RvcDbSurface>(), &drawing, except).freeName(name);
}

} // namespace

// ---- For those who want the triangles

bool RvcImpCorridor::getSurfaceTinAt(uint32_t index, RvcSurfaceTin& surface) const {
    // A surface that is not kept has no triangles to give, the same rule by which
    // surfaceDefinitionsRevision passes over it.
    if (index >= surfaceDefinitions.size() || !surfaceDefinitions[index].keepsSurface) return false;
    surface = buildSurfaceIntoTin(surfaceDefinitions[index], surface);
    return true;
}

// A guid stays with its surface, while an index moves when an earlier surface is removed. One
// baseline that cannot place its results is enough for false, and the tin is then left as it was.
bool RvcImpCorridor::getSurfaceTinByGuid(const Guid& guid, RvcSurfaceTin& surface) const {
    const auto index = surfaceIndexFromGuid(guid);
    return index && std::ranges::all_of(baselines, &CorridorBaseline::canPlaceResults) &&
           getSurfaceTinAt(*index, surface);
}

// ---- The surface in the drawing

CxDbObjectId RvcImpCorridor::buildSurfaceTin(uint32_t index, const std::string& name, bool follows, CxDbObjectId style,
                                             CxDbObjectId material) const {
    CxDbDatabase* drawing = database();
    if (!drawing || index >= surfaceDefinitions.size()) return {};
    const CorridorSurface& surface = surfaceDefinitions[index];
    const CxDbObjectId made = RvcDbSurfaceTin::create(*drawing, name, style, material);
    const auto entity = open<RvcDbSurfaceTin>(made, Access::write);
    if (!entity) return {};
    entity->editSurface() = buildSurfaceIntoTin(surface, entity->surface());
    // Without `follows` the new surface gets the triangles of this moment and no link to the
    // corridor. The id only goes back to the caller; showSurface is what keeps it in the
    // definition.
    if (follows) {
        entity->setCorridorSource(this->entity()->objectId(), surface.guid);
        entity->setAutoRebuild(true);
    }
    return made;
}

// Takes one of two ways: an entity that the definition already knows is brought back under its old
// id, otherwise a new one is built. The index is not checked here, so callers must pass one within
// surfaceDefinitions.
bool RvcImpCorridor::showSurface(uint32_t index) {
    CorridorSurface& surface = surfaceDefinitions[index];
    if (const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::write, {.acceptErased = true})) {
        if (shown->erase(false) != Crvx::eOk) return false;
        shown->setName(freeName(*database(), surface.name, shown->objectId())); // another one may have it by now
        shown->setDescription(surface.description);
        shown->setStyleId(surface.styleId);
        return true;
    }
    if (!database()) return false;
    // Must come before the build, which hands style and material on to the new entity.
    provideLook(surface);
    const std::string name = freeName(*database(), surface.name);
    surface.surfaceEntityId = buildSurfaceTin(index, name, true, surface.styleId, surface.renderMaterialId);
    changed(Change::settings); // so that the corridor is asked anew which surfaces it names
    // When the drawing already had the name, the definition takes over the one that was found
    // instead, and its masks move along, since they are kept by name.
    if (name != surface.name) renameSurface(surface, name);
    return !surface.surfaceEntityId.isNull();
}

// With true, erases the entities of kept surfaces; with false, shows them again. keepsSurface is
// the memory between the two calls.
void RvcImpCorridor::eraseSurfaces(bool erasing) {
    for (uint32_t i = 0; i < surfaceDefinitions.size(); ++i) {
        const bool isThere = surfaceDefinitions[i].surfaceEntityId.isAlive();
        if (isThere && !erasing) owningCorridor()->setSurfaceKeepsSurface(i, true, false); // it came back before
        if (!surfaceDefinitions[i].keepsSurface) continue;
        if (!erasing)
            showSurface(i);
        else if (const auto shown = open<RvcDbSurfaceTin>(surfaceDefinitions[i].surfaceEntityId, Access::write)) {
            // The flag is set after the erasure, not before, as the erasure may clear it. Left
            // off, the surface would be passed over when the corridor comes back.
            shown->erase();
            surfaceDefinitions[i].keepsSurface = true; // the corridor hears of it as if a user had erased the surface
        }
    }
}

// The flag changes first and stays changed even when the drawing cannot follow. With `update`,
// false can thus also mean that no entity was erased or shown.
bool RvcImpCorridor::setSurfaceKeepsSurface(uint32_t index, bool keeps, bool update) {
    CorridorSurface* surface = surfaceAt(index);
    if (!surface) return false;
    surface->keepsSurface = keeps;
    changed(Change::settings);
    if (!update) return true;
    if (!keeps) {
        const auto shown = open<RvcDbSurfaceTin>(surface->surfaceEntityId, Access::write);
        return shown && shown->erase() == Crvx::eOk;
    }
    if (!showSurface(index)) return false;
    // Also those that wait for their user, who wants to see the road as it is now.
    const SurfaceOperation source = RvcSurfaceOpCreatedFromCorridor{entity()->objectId(), surface->guid};
    // The whole list of operations must be this one creation. A surface with a second operation,
    // or made from another surface of the same corridor, does not compare equal and is not
    // rebuilt.
    for (const CxDbObjectId id : dependentsOf(entity()->objectId(), desc<RvcDbSurfaceTin>()))
        if (const auto shown = open<RvcDbSurfaceTin>(id, Access::write);
            shown && std::ranges::equal(shown->operations(), std::span(&source, 1)))
            shown->rebuild();
    return true;
}

// The entity goes first, while the index still fits; failing to erase it does not stop the
// removal. Later surfaces move down: when 1 of 0, 1 and 2 is removed, the old 2 is found at 1.
bool RvcImpCorridor::removeSurface(uint32_t index) {
    if (!surfaceAt(index)) return false;
    setSurfaceKeepsSurface(index, false, true);
    surfaceMasks.erase(surfaceDefinitions[index].name);
    surfaceDefinitions.erase(surfaceDefinitions.begin() + index);
    return true;
}

void RvcImpCorridor::restoreSurfaces() {
    for (uint32_t i = 0; i < surfaceDefinitions.size(); ++i) {
        CorridorSurface& surface = surfaceDefinitions[i];
        // The id of an erased entity is not null, so a surface that was erased is not brought back
        // here.
        if (surface.keepsSurface && surface.surfaceEntityId.isNull()) showSurface(i);
        if (const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::read))
            surface.description = shown->description(); // which others may have changed
    }
}

// ---- With undo

uint32_t RvcDbCorridor::addSurface(const std::string& name, CxDbObjectId style, CxDbObjectId material) {
    // The old count is both the index of the new surface and the sign of refusal: with two
    // surfaces, success gives 3, an empty or used name gives 2.
    const auto count = static_cast<uint32_t>(surfaces().size());
    if (name.empty() || surfaceIndexFromName(name)) return count;
    recordChange(ChangeCode::surfaceAdded);
    CorridorSurface& added = imp().surfaceDefinitions.emplace_back();
    added.name = name;
    added.styleId = style;
    added.renderMaterialId = material;
    imp().showSurface(count);
    return count + 1;
}

bool RvcDbCorridor::removeSurface(uint32_t surface) {
    if (surface >= surfaces().size()) return false;
    recordChange(ChangeCode::surfaceRemoved);
    return imp().removeSurface(surface);
}

bool RvcDbCorridor::setSurfaceKeepsSurface(uint32_t surface, bool keeps, bool update) {
    if (surface >= surfaces().size()) return false;
    // When the flag is the same already, nothing is recorded and `update` has no effect.
    if (imp().surfaceDefinitions[surface].keepsSurface == keeps) return true;
    recordChange(ChangeCode::surfaceKept);
    return imp().setSurfaceKeepsSurface(surface, keeps, update);
}

bool RvcDbCorridor::getSurfaceTinAt(uint32_t surface, RvcSurfaceTin& tin) const {
    return readable(*this).getSurfaceTinAt(surface, tin);
}

bool RvcDbCorridor::getSurfaceTinByGuid(const Guid& surface, RvcSurfaceTin& tin) const {
    return readable(*this).getSurfaceTinByGuid(surface, tin);
}

bool RvcDbCorridor::getSurfaceTinByName(std::string_view surface, RvcSurfaceTin& tin) const {
    const auto index = surfaceIndexFromName(surface);
    return index && getSurfaceTinAt(*index, tin);
}

CxDbObjectId RvcDbCorridor::buildSurfaceTin(uint32_t surface, const std::string& name, bool follows, CxDbObjectId style,
                                            CxDbObjectId material) const {
    return readable(*this).buildSurfaceTin(surface, name, follows, style, material);
}
