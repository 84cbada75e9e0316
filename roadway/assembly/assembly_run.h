// The subassemblies of an assembly, open to be run at many stations.
#pragma once

#include "platform/host/db/open.h"
#include "roadway/assembly/structure/assembly_data.h"
#include "roadway/subassembly/subassembly.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

/// What the stations at which one structure is applied share. It keeps the subassemblies open.
class AssemblyRun {
public:
    struct Member {
        RvcAssemblyReferencePair entry;
        std::string groupName, name;
        Opened<RvcDbSubassembly> subassembly; // closed when it could not be opened

        CxDbObjectId id() const { return entry.subassembly.id(); }
    };

    using Members = std::shared_ptr<const std::vector<Member>>;
    /// The subassemblies of one baseline, in the order in which they run. An empty name is the main one.
    ///
    /// Hold the list while you go through it: subassembly code may ask for a station with another structure, whose list
    /// takes the place of this one.
    Members members(const RvcAssemblyData& structure, const std::string& baselineName);

private:
    struct Baseline {
        RvcAssemblyData structure; // that the members were taken from
        Members members;
    };
    std::map<std::string, Baseline> baselines_;
};
