// Names of assemblies, finding them, and making new ones.
#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/references.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/attribute_ids.h"
#include "roadway/styles/attribute_ids.h"

// ---- Names

std::string RvcDbAssembly::acceptedName(std::string_view name) const {
    // Expands the template first, so that the validity check sees the text that would really be
    // stored. An empty result stands for a refused name, and makeUniqueName tests for it.
    const std::string written = expandTemplate(name, *this);
    return isValidName(written) ? written : std::string();
}

// Gives nothing when the name is refused, and otherwise a name that is free among the assemblies
// of this database. Nothing is stored here; setName does that.
std::optional<std::string> RvcDbAssembly::makeUniqueName(std::string_view name) const {
    const std::string wanted = acceptedName(name);
    if (wanted.empty()) return {};
    return TakenNames(desc<RvcDbAssembly>(), database(), objectId()).freeName(wanted);
}

// False means either that no usable name came out or that the attribute could not be set. In the
// first case the attribute is not touched.
bool RvcDbAssembly::setName(std::string_view name) {
    const auto unique = makeUniqueName(name); // before it has a handle: a name that nothing has had is free
    return unique && RvcDbBridgeImpl::setAttribute({attr::name, nameHandle(*unique)}, {});
}

Opened<CxDbObject> RvcDbAssembly::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    Opened<CxDbObject> made = RvcDbBridgeImpl::subDeepClone(owner, ids, primary);
    auto* clone = dynamic_cast<RvcDbAssembly*>(made.get());
    // The base class may give back nothing or an object of another class; the steps below need an
    // assembly.
    if (!clone) return made;
    // Sending the clone's own name through setName again makes it pass the search for a free name,
    // so that the copy does not end up sharing its name with another assembly.
    clone->setName(clone->name());
    if (ids.from == ids.to) clone->copySharedSubassemblies(ids);
    return made;
}

// ---- The assemblies of a drawing

CxDbObjectIdArray RvcDbAssembly::getAllAssemblyIds(CxDbDatabase* database) {
    return objectsOf<RvcDbAssembly>(database);
}

NameIndex RvcDbAssembly::fillAssemblyNameMap(CxDbDatabase* database) {
    return namesOf(desc<RvcDbAssembly>(), database);
}

CxDbObjectId RvcDbAssembly::FindAssemblyByName(std::string_view name, CxDbDatabase* database) {
    return findByName(name, desc<RvcDbAssembly>(), database);
}

std::vector<RvcDbAssembly::InDrawing> RvcDbAssembly::collectAssembliesOfDatabases(CxDbDatabase& database) {
    std::vector<InDrawing> found;
    for (const RelatedDrawing& related : relatedDrawings(database)) {
        for (const CxDbObjectId id : getAllAssemblyIds(related.drawing))
            found.push_back({id, related.block});
    }
    return found;
}

CxDbObjectId RvcDbAssembly::featureSettingsId(CxDbDatabase* database) {
    return commandSettings(database, "RvcAssembly");
}

// ---- Making an assembly

namespace {

constexpr std::string_view creationSettings = "RvcAssembly\\RvcCreateAssembly";

/// Finds a free place below all assemblies; without any below the roads or surfaces.
CxGePoint3d freePlace(CxDbDatabase& database) {
    // The order is a ranking: the first class with any extents decides, and later ones are not
    // looked at. If the assemblies span x from 0 to 40 and reach down to y = -5, the place is (20,
    // -15, 0).
    for (const CxRxClass* objects : {desc<RvcDbAssembly>(), desc<RvcDbAlignment>(), desc<RvcDbSurfaceTin>()}) {
        CxDbExtents all;
        for (const CxDbObjectId id : objectsOf(objects, &database)) {
            const auto entity = open<CxDbEntity>(id, Access::read);
            // Objects that do not open or have no extents are passed over. When that leaves the
            // box empty, the next class gets its turn.
            if (const auto extents = entity ? entity->getGeomExtents() : std::nullopt) all.addExt(*extents);
        }
        if (!all.isEmpty()) return {all.centre().x, all.minPoint().y - 10, 0};
    }
    return {};
}

} // namespace

CxDbObjectId RvcDbAssembly::create(CxDbDatabase* database, const std::optional<CxGePoint3d>& location) {
    // Checked before anything is added, so that this refusal leaves the drawing as it was.
    if (!database || commandSettings(database, creationSettings).isNull()) return {};
    // Settled before the new assembly is added; otherwise the search for a free place would come
    // across the new assembly too.
    const CxGePoint3d place = location ? *location : freePlace(*database);
    // Added before it is set up, because naming needs its database and its object id.
    const auto assembly = database->add(std::make_unique<RvcDbAssembly>());
    if (!assembly) return {};
    assembly->setDatabaseDefaults(database);
    assembly->setLocation(place);
    assembly->setName(setting(database, creationSettings, attr::assemblyNameTemplate, std::string()));
    assembly->setLayer("0");
    assembly->setStyleId(setting(database, creationSettings, attr::assemblyStyle, CxDbObjectId()));
    assembly->setCodeSetStyleId(setting(database, creationSettings, attr::codeSetStyle, CxDbObjectId()));
    return assembly->objectId();
}
