// Which subassemblies share a piece of code, who uses them, and whether that code is there.
#pragma once

#include "roadway/subassembly/subassembly.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace RvcZBRSubassemblyPathUtils {

/// Subassemblies that run the same class of the same code file.
struct SubassembliesAtCallback {
    std::string className;
    std::string displayName;  // of the first subassembly, else the class
    RvcFilename assemblyFile; // the code file
    std::string packageFile;  // "Road.pkt", also for a code pair in the folder "Road"
    std::string displayText;
    CxDbObjectIdArray subassemblies;

    /// Shows the file, and behind it the version of the code unless that is empty.
    void updatePktFileAndVersion(const std::string& version);

    struct Users {
        std::set<CxDbObjectId> assemblies, corridors;
    };
    /// The assemblies from which the subassemblies hang, and the corridors that apply those assemblies.
    Users consumingAssembliesAndCorridors() const;
};
/// Groups subassemblies by code file, then by class. Looks for the code of each of them first.
std::vector<SubassembliesAtCallback> GroupSubassembliesByCallback(const CxDbObjectIdArray& subassemblies);

using CodeFileState = RvcDbSubassembly::CodeFileState;
/// The subassemblies among some objects, those of the assemblies among them, and those of every assembly that a region
/// of a corridor among them applies.
std::set<CxDbObjectId> subassembliesOf(const CxDbObjectIdArray& objects);

// ---- What only other modules call
/// The subassemblies of assemblies and corridors whose code is in this state, in the order of their ids.
CxDbObjectIdArray GetSubassembliesForStatusFrom(const CxDbObjectIdArray& assembliesAndCorridors, CodeFileState state);

} // namespace RvcZBRSubassemblyPathUtils
