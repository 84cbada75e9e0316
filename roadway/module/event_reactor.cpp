/*
 * Reacts to three events of the host: a drawing being saved, objects being cloned and objects
 * being erased. Saving writes path notes into the subassemblies; the other two pass on to the
 * solid manager, which keeps the solids in step with their corridors.
 */
#include "roadway/module/event_reactor.h"

#include "platform/files/files.h"
#include "platform/json/dom.h"
#include "roadway/codefiles/folder_variables.h"
#include "roadway/common/json_text.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"

#include <unordered_map>

void RvcRoadwayEventReactor::drawingSaving(CxDbDatabase& drawing, const std::string& path) {
    const RvcWin32Utils::FolderVariables folders = makeFolderVariableList(path);
    const auto placesOf = [&](const RvcFilename& file) -> std::string {
        if (!RvcWin32Utils::fileExists(file)) return {};
        const std::vector<std::string> places = RvcWin32Utils::express(file, folders);
        recordPathVariableUsage(places, file);
        return places.empty() ? std::string() : jsonToString(qjx::Array(places.begin(), places.end()), false);
    };

    // Keyed by code file, so that many subassemblies with the same file cost one look at the disk.
    // An empty text is remembered too: it marks a file that is missing or has no places, and
    // leaves the old note untouched.
    std::unordered_map<std::string, std::string> known;
    for (const CxDbObjectId id : RvcDbSubassembly::getAllSubassemblyIds(&drawing)) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::write);
        if (!subassembly) continue;
        const RvcFilename& file = subassembly->imp().code.assemblyPath;
        const auto [places, isNew] = known.try_emplace(file.key());
        if (isNew) places->second = placesOf(file);
        if (!places->second.empty()) subassembly->imp().noteAttribute({attr::subassemblyCodePaths, places->second});
    }
}

void RvcRoadwayEventReactor::objectsCloned(const IdMap& ids) { RvcDbCorridorSolidMgr::takeOverClones(ids); }

void RvcRoadwayEventReactor::objectErased(CxDbObject& object, bool erasing) {
    // Compares the exact class, so an object of a derived class does not count.
    const bool hasSolids = object.isA() == desc<RvcDbCorridor>() || object.isA() == desc<RvcDbCorridorSolidMgr>();
    if (erasing && hasSolids && object.isUndoing()) RvcDbCorridorSolidMgr::leaveWith(object);
}
