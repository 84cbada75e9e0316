/*
 * Keeps one list of opened subassemblies for each baseline name and builds it again only when the
 * structure handed in differs from the one it was taken from. Callers share ownership of a
 * constant list, so one that they hold outlives its replacement here.
 */
#include "roadway/assembly/assembly_run.h"

AssemblyRun::Members AssemblyRun::members(const RvcAssemblyData& structure, const std::string& baselineName) {
    Baseline& baseline = baselines_[baselineName];
    // A new entry has no list yet, even if its blank structure equals the given one.
    const bool isCurrent = baseline.members && baseline.structure == structure;
    baseline.structure = structure; // shared now, so that the next comparison costs nothing
    if (isCurrent) return baseline.members;

    std::vector<Member> members;
    // An unknown baseline gives an empty list, not null, and that is kept too.
    if (const RvcAssemblyBaseline* found = structure.findBaseline(baselineName))
        for (const RvcAssemblySAGroup& group : found->groups)
            for (const RvcAssemblyReferencePair& entry : group.entries) {
                auto subassembly = open<RvcDbSubassembly>(entry.subassembly.id(), Access::read);
                std::string name = subassembly ? subassembly->subassemblyName() : std::string();
                members.push_back({entry, group.name, std::move(name), std::move(subassembly)});
            }
    baseline.members = std::make_shared<const std::vector<Member>>(std::move(members));
    return baseline.members;
}
