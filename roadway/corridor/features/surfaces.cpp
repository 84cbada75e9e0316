// The surfaces of a corridor: finding and changing them.
#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/settings/settings.h"
#include "platform/styles/style.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/common/numbered_name.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

// ---- Finding

CorridorSurface* RvcImpCorridor::surfaceAt(uint32_t surface) {
    // Null stands for an index out of range. Setters such as setSurfaceSecondId hand it on to
    // store instead of checking the index themselves.
    return surface < surfaceDefinitions.size() ? &surfaceDefinitions[surface] : nullptr;
}

// Searches from the front and gives the first match, comparing one field of each surface with the
// value. The index holds only until a surface before it is removed.
template <class Field, class V>
static std::optional<uint32_t> indexOf(const std::vector<CorridorSurface>& surfaces, Field field, const V& value) {
    const auto found = std::ranges::find(surfaces, value, field);
    if (found == surfaces.end()) return {};
    return static_cast<uint32_t>(found - surfaces.begin());
}

std::optional<uint32_t> RvcImpCorridor::surfaceIndexFromGuid(const Guid& guid) const {
    return indexOf(surfaceDefinitions, &CorridorSurface::guid, guid);
}

/// Takes over how users rename, describe and restyle a surface where they see it, in the drawing. One that is not shown
/// there gets a number when another one has taken its name.
void RvcImpCorridor::refreshSurfaces() {
    // With the old masks in a map of their own, an exchange works: if A and B swap names, the
    // masks of A go into the new map as B, while those of B still wait in the old map under B. In
    // a single map the two would meet under one key.
    auto masks = std::exchange(surfaceMasks, {}); // surfaces may have exchanged their names
    std::set<std::string> taken;
    // Needs surface.name to be still the old name, because the masks are found by it. The new name
    // counts as taken even for a surface without masks, so the return comes after that.
    const auto rename = [&](CorridorSurface& surface, const std::string& name) {
        auto own = masks.extract(surface.name);
        surface.name = numberedName(name, [&](const std::string& each) { return taken.contains(each); });
        taken.insert(surface.name);
        if (!own) return;
        own.key() = surface.name;
        surfaceMasks.insert(std::move(own));
    };
    // Hidden surfaces wait until all shown ones have their names. If a shown surface was renamed
    // to the name of a hidden one, it is therefore the hidden one that gets the number, wherever
    // the two stand in the list.
    std::vector<CorridorSurface*> hidden;
    for (CorridorSurface& surface : surfaceDefinitions) {
        const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::read);
        if (!shown) {
            hidden.push_back(&surface);
            continue;
        }
        rename(surface, shown->name());
        surface.description = shown->description();
        surface.styleId = shown->styleId();
    }
    for (CorridorSurface* surface : hidden)
        rename(*surface, surface->name);
    // merge does not replace what is there: masks left over under a name that is now in use stay
    // behind in the old map and go with it.
    surfaceMasks.merge(masks); // those of surfaces that are gone
}

// Changes the definition and the key of its masks, not the entity in the drawing; callers see to
// that and to the name being free.
void RvcImpCorridor::renameSurface(CorridorSurface& surface, const std::string& name) {
    if (auto masks = surfaceMasks.extract(surface.name)) {
        masks.key() = name;
        // insert would not replace an entry under the new name, so masks left there by an earlier
        // surface have to go first.
        surfaceMasks.erase(name);
        surfaceMasks.insert(std::move(masks));
    }
    surface.name = name;
}

// Covers the addresses that the corridor itself holds: those of the feature lines its masks refer
// to, and both sides of each slope pattern.
void RvcImpCorridor::editOwnLineAddresses(const EditAddress& edit) {
    for (auto& [surface, masks] : surfaceMasks)
        masks.editEach([&](SurfaceMask& mask) {
            for (RvcFeatureLineReference& reference : mask.references)
                edit(reference.address);
        });
    slopePatterns.editEach([&](SlopePattern& pattern) {
        edit(pattern.upper.address);
        edit(pattern.lower.address);
    });
}

// Goes on to the feature lines in the drawing that belong to this corridor. They name it by its
// id, so without an entity or an id there are none to look for.
void RvcImpCorridor::editLineAddresses(const EditAddress& edit) {
    editOwnLineAddresses(edit);
    if (!entity() || entity()->objectId().isNull()) return;
    for (const CxDbObjectId id : objectsOf<RvcDbAutoCorridorFeatureLine>(database()))
        if (const auto line = open<RvcDbAutoCorridorFeatureLine>(id, Access::write);
            line && line->getCorridorId() == entity()->objectId())
            line->editAddresses(edit);
}

const std::vector<CorridorSurface>& RvcDbCorridor::surfaces() const { return readable(*this).surfaceDefinitions; }

// Compares first and asks for write access only if something differs, so a call without news
// records nothing. A single recorded change covers names, descriptions and styles together.
void RvcDbCorridor::followSurfaces() {
    const auto looksOther = [](const CorridorSurface& surface) {
        const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::read);
        // A surface whose entity cannot be opened has nothing to take over and does not count as
        // different.
        return shown && (surface.name != shown->name() || surface.description != shown->description() ||
                         surface.styleId != shown->styleId());
    };
    if (std::ranges::none_of(imp().surfaceDefinitions, looksOther)) return;
    const WriteAccess access(*this);
    if (!access) return;
    recordChange(ChangeCode::surfaceName);
    imp().refreshSurfaces();
}

uint32_t RvcDbCorridor::surfaceCount(bool onlyKept) const {
    const auto& all = readable(*this).surfaceDefinitions;
    return static_cast<uint32_t>(onlyKept ? std::ranges::count(all, true, &CorridorSurface::keepsSurface) : all.size());
}

std::optional<uint32_t> RvcDbCorridor::surfaceIndexFromGuid(const Guid& guid) const {
    return readable(*this).surfaceIndexFromGuid(guid);
}
std::optional<uint32_t> RvcDbCorridor::surfaceIndexFromName(std::string_view name) const {
    // Names compare exactly, with upper and lower case apart.
    return indexOf(surfaces(), &CorridorSurface::name, name);
}
// The definition keeps the id of an erased entity, so a surface is also found by that.
std::optional<uint32_t> RvcDbCorridor::surfaceIndexFromEntity(CxDbObjectId entity) const {
    return indexOf(surfaces(), &CorridorSurface::surfaceEntityId, entity);
}

// Fills in only what is missing, in the definition that is passed. A corridor outside a drawing
// takes its defaults from the working one.
void RvcImpCorridor::provideLook(CorridorSurface& surface) const {
    CxDbDatabase* drawing = database() ? database() : CxDbDatabase::working();
    if (surface.styleId.isNull()) surface.styleId = defaultStyle(styles::surface, drawing, true);
    if (surface.renderMaterialId.isNull())
        surface.renderMaterialId = setting(drawing, corridorSettings, attr::material, CxDbObjectId());
    // Comes last because it also catches a default that is null and a material that has been
    // erased since it was chosen.
    if (!surface.renderMaterialId.isAlive() && drawing) surface.renderMaterialId = drawing->currentMaterial();
}

// ---- Changing. The surface in the drawing follows.

Crvx::ErrorStatus RvcDbCorridor::renameSurfaceAt(uint32_t index, const std::string& name) {
    if (index >= surfaces().size()) return Crvx::eInvalidInput;
    CorridorSurface& surface = imp().surfaceDefinitions[index];
    // Has to come before the search for the name, which would find the surface itself and refuse.
    if (surface.name == name) return Crvx::eOk;
    const bool isShown = surface.surfaceEntityId.isAlive();
    // A name must be free within the corridor. In the drawing it matters only for a surface that
    // is shown, and its own entity is left out of that search.
    if (surfaceIndexFromName(name) ||
        (isShown && RvcDbSurfaceTin::isNameTaken(*database(), name, surface.surfaceEntityId)))
        return Crvx::eInvalidInput;
    recordChange(ChangeCode::surfaceName);
    imp().renameSurface(surface, name);
    // Definition and entity must end up with the same name, or followSurfaces would see a
    // difference and take the old one back from the entity.
    if (const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::write)) shown->setName(name);
    return Crvx::eOk;
}

bool RvcDbCorridor::setSurfaceDescription(uint32_t index, const std::string& description) {
    if (index >= surfaces().size()) return false;
    CorridorSurface& surface = imp().surfaceDefinitions[index];
    store(*this, ChangeCode::surfaceDescription, {}, &surface, &CorridorSurface::description, description,
          Effect::none);
    // The entity has to follow at once: followSurfaces trusts the entity, and would bring the old
    // description back into the definition.
    if (const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::write))
        shown->setDescription(description);
    return true;
}

bool RvcDbCorridor::setSurfaceStyle(uint32_t index, CxDbObjectId style) {
    if (index >= surfaces().size()) return false;
    CorridorSurface& surface = imp().surfaceDefinitions[index];
    store(*this, ChangeCode::surfaceStyle, {}, &surface, &CorridorSurface::styleId, style, Effect::none);
    // As with the description, an entity left with the old style would win at the next
    // followSurfaces.
    if (const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::write)) shown->setStyleId(style);
    return true;
}

bool RvcDbCorridor::setSurfaceMaterial(uint32_t index, CxDbObjectId material) {
    CorridorSurface* surface = imp().surfaceAt(index);
    // An index out of range arrives here as null and must end in this return, since the surface is
    // used right after it. Unlike name, description and style, a material changed at the entity is
    // not taken over by followSurfaces.
    if (!store(*this, ChangeCode::surfaceMaterial, {}, surface, &CorridorSurface::renderMaterialId, material,
               Effect::none))
        return false;
    if (const auto shown = open<RvcDbSurfaceTin>(surface->surfaceEntityId, Access::write))
        setValue(*shown, attr::material, material);
    return true;
}
bool RvcDbCorridor::setSurfaceSecondId(uint32_t surface, CxDbObjectId id) {
    return store(*this, ChangeCode::surfaceSecondId, {}, imp().surfaceAt(surface), &CorridorSurface::secondId, id,
                 Effect::none);
}
bool RvcDbCorridor::setSurfaceSecondFlag(uint32_t surface, bool on) {
    return store(*this, ChangeCode::surfaceSecondFlag, {}, imp().surfaceAt(surface), &CorridorSurface::secondFlag, on,
                 Effect::none);
}
// The entity is not touched. The mode is part of signatureOfCodes, and so of the numbers by which
// surfaces in the drawing tell that their definition has changed.
bool RvcDbCorridor::setSurfaceLinkMergeMode(uint32_t surface, LinkMerge mode) {
    return store(*this, ChangeCode::surfaceLinkMergeMode, {}, imp().surfaceAt(surface), &CorridorSurface::linkMergeMode,
                 mode, Effect::none);
}

// ---- The codes that a surface is made from

namespace {

/// The codes of a surface and the changes of them, a row for each of SurfaceCodes.
struct CodeChanges {
    // A pointer to a member, so that adding, removing and changing an option need one function
    // each for the three kinds of codes.
    CorridorSurface::Codes CorridorSurface::*codes;
    ChangeCode added, removed, option;
};
// The order of the rows must be that of the values of SurfaceCodes, which serve as index. Point
// codes have no change code of their own for the option and use that of adding.
constexpr CodeChanges codeChanges[] = {
    {&CorridorSurface::linkCodes, ChangeCode::surfaceLinkCode, ChangeCode::surfaceLinkCodeRemoved,
     ChangeCode::surfaceLinkCodeOption},
    {&CorridorSurface::pointCodes, ChangeCode::surfacePointCode, ChangeCode::surfacePointCodeRemoved,
     ChangeCode::surfacePointCode},
    {&CorridorSurface::featureLineCodes, ChangeCode::surfaceFeatureLineCode, ChangeCode::surfaceFeatureLineCodeRemoved,
     ChangeCode::surfaceFeatureLineCodeOption},
};
const CodeChanges& changesOf(RvcImpCorridor::SurfaceCodes kind) { return codeChanges[static_cast<size_t>(kind)]; }

} // namespace

// A code that is there already is refused and keeps its option; setSurfaceCodeOption is the way to
// change that.
bool RvcDbCorridor::addSurfaceCode(uint32_t index, SurfaceCodes kind, const std::string& code, bool option) {
    assertReadEnabled();
    CorridorSurface* surface = imp().surfaceAt(index);
    if (!surface || (surface->*changesOf(kind).codes).contains(code)) return false;
    // Recorded only once nothing can refuse the call any more, and before the codes change.
    // Removing keeps the same order.
    recordChange(changesOf(kind).added);
    (surface->*changesOf(kind).codes)[code] = option;
    return true;
}

bool RvcDbCorridor::removeSurfaceCode(uint32_t index, SurfaceCodes kind, const std::string& code) {
    assertReadEnabled();
    CorridorSurface* surface = imp().surfaceAt(index);
    if (!surface || !(surface->*changesOf(kind).codes).contains(code)) return false;
    recordChange(changesOf(kind).removed);
    (surface->*changesOf(kind).codes).erase(code);
    return true;
}

// False means that the surface or the code does not exist. An option that already has the value
// gives true, with no change recorded.
bool RvcDbCorridor::setSurfaceCodeOption(uint32_t index, SurfaceCodes kind, const std::string& code, bool option) {
    assertReadEnabled();
    CorridorSurface* surface = imp().surfaceAt(index);
    if (!surface) return false;
    const auto entry = (surface->*changesOf(kind).codes).find(code);
    if (entry == (surface->*changesOf(kind).codes).end()) return false;
    if (entry->second == option) return true;
    recordChange(changesOf(kind).option);
    entry->second = option;
    return true;
}
