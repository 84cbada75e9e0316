/*
 * Sorts subassemblies by the code they run and follows their ties to assemblies and corridors in
 * both directions. Grouping puts those with the same file and class together, and a group can then
 * look up who uses it. The other way round, chosen assemblies and corridors are resolved to their
 * subassemblies, which can be narrowed down to one state of the code. Nothing here writes to a
 * drawing.
 */
#include "roadway/missingcode/subassembly_groups.h"

#include "platform/host/db/database.h"
#include "roadway/assembly/assembly.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/run_code.h"

#include <algorithm>

namespace RvcZBRSubassemblyPathUtils {

// Needs `assemblyFile` to be set already, so call it after each change of the file. Package Lane
// with version 2.1 gives "Lane (2.1)"; without a version the brackets go too, and a file without a
// package name shows its title.
void SubassembliesAtCallback::updatePktFileAndVersion(const std::string& version) {
    const std::string package = ParsePktName(assemblyFile);
    displayText = package.empty() ? assemblyFile.title() : package;
    if (!version.empty()) displayText += " (" + version + ")";
}

/// The assemblies that the regions of a corridor apply.
static std::set<CxDbObjectId> assembliesOf(const RvcDbCorridor& corridor) {
    std::set<CxDbObjectId> ids;
    for (const auto& baseline : corridor.imp().baselines)
        for (const auto& region : baseline.regions)
            ids.insert(region.assemblyId);
    return ids;
}

SubassembliesAtCallback::Users SubassembliesAtCallback::consumingAssembliesAndCorridors() const {
    Users users;
    std::set<CxDbDatabase*> drawings;
    for (const CxDbObjectId id : subassemblies) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        // A subassembly that stands in no assembly has no users, and its drawing need not be
        // searched for its sake.
        if (!subassembly || !subassembly->assemblyId().isValid()) continue;
        users.assemblies.insert(subassembly->assemblyId());
        drawings.insert(subassembly->database());
    }
    // Corridors do not know their users from this side, so all those in the drawings concerned are
    // searched. One region with one of the assemblies is enough.
    for (CxDbDatabase* drawing : drawings)
        for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(drawing)) {
            const auto corridor = open<RvcDbCorridor>(id, Access::read);
            const auto isUsed = [&](CxDbObjectId assembly) { return users.assemblies.contains(assembly); };
            if (corridor && std::ranges::any_of(assembliesOf(*corridor), isUsed)) users.corridors.insert(id);
        }
    return users;
}

std::vector<SubassembliesAtCallback> GroupSubassembliesByCallback(const CxDbObjectIdArray& subassemblies) {
    // The versions are needed only until the display text is made.
    struct Group : SubassembliesAtCallback {
        std::set<std::string> versions;
    };
    // The order of this map is that of the answer: groups of one file stand side by side, which
    // the warnings rely on to say a reason once.
    std::map<std::pair<std::string, std::string>, Group> groups; // by file and class
    for (const CxDbObjectId id : subassemblies) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (!subassembly) continue;
        const RvcFilename& stored = subassembly->imp().code.assemblyPath;
        const RvcFilename& file = hasStandIn(*subassembly) ? stored : resolveCodeFile(*subassembly);
        const std::string& className = subassembly->imp().code.className;
        Group& group = groups[{file.key(), className}];
        // The first subassembly of a group gives it its names; later ones add only their id and
        // version.
        if (group.subassemblies.empty()) {
            group.className = className;
            group.displayName = subassembly->subassemblyName();
            if (group.displayName.empty()) group.displayName = className;
            group.assemblyFile = file;
            group.packageFile = ParsePktName(file) + ".pkt";
        }
        group.subassemblies.push_back(id);
        group.versions.insert(valueOf(*subassembly, attr::subassemblyCodeVersion, ""));
    }
    std::vector<SubassembliesAtCallback> ordered;
    for (auto& [key, group] : groups) {
        // A version is shown only when all agree. With 1.0 and 1.1 in the group there is none, and
        // a subassembly without the attribute counts as a version of its own, the empty one.
        group.updatePktFileAndVersion(group.versions.size() == 1 ? *group.versions.begin() : "");
        // Only the base part moves into the list; the set of versions stays behind.
        ordered.push_back(std::move(group));
    }
    return ordered;
}

std::set<CxDbObjectId> subassembliesOf(const CxDbObjectIdArray& objects) {
    std::set<CxDbObjectId> ids;
    for (const CxDbObjectId id : objects) {
        // The class of the id decides, without opening the object, so callers must still check
        // that a subassembly opens.
        if (id.runtimeClass() == desc<RvcDbSubassembly>()) {
            ids.insert(id);
        } else if (const auto assembly = open<RvcDbAssembly>(id, Access::read)) {
            const CxDbObjectIdArray own = assembly->getSubassemblyIdsByGroup();
            ids.insert(own.begin(), own.end());
        } else if (const auto corridor = open<RvcDbCorridor>(id, Access::read)) {
            const std::set<CxDbObjectId> assemblies = assembliesOf(*corridor);
            // The recursion goes one step deep, as assemblies are resolved without a further call.
            ids.merge(subassembliesOf({assemblies.begin(), assemblies.end()}));
        }
    }
    return ids;
}

CxDbObjectIdArray GetSubassembliesForStatusFrom(const CxDbObjectIdArray& assembliesAndCorridors, CodeFileState state) {
    CxDbObjectIdArray found;
    // The ids come from a set, so a subassembly reached through both its assembly and a corridor
    // is listed once.
    for (const CxDbObjectId id : subassembliesOf(assembliesAndCorridors)) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (subassembly && subassembly->getCodeFileState() == state) found.push_back(id);
    }
    return found;
}

} // namespace RvcZBRSubassemblyPathUtils
