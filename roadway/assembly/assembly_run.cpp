#include "roadway/assembly/assembly_run.h"

const std::vector<AssemblyRun::Member>& AssemblyRun::members(const RvcAssemblyData& structure,
                                                             const std::string& baselineName) {
    const auto [place, isNew] = baselines_.try_emplace(baselineName);
    Baseline& baseline = place->second;
    const bool isCurrent = !isNew && baseline.structure == structure;
    baseline.structure = structure; // shared now, so that the next comparison costs nothing
    if (isCurrent) return baseline.members;

    baseline.members.clear();
    const RvcAssemblyBaseline* found = structure.findBaseline(baselineName);
    if (!found) return baseline.members;
    for (const RvcAssemblySAGroup& group : found->groups) {
        for (const RvcAssemblyReferencePair& entry : group.entries) {
            auto subassembly = open<RvcDbSubassembly>(entry.subassembly.id(), Access::read);
            std::string name = subassembly ? subassembly->subassemblyName() : std::string();
            baseline.members.push_back({entry, group.name, std::move(name), std::move(subassembly)});
        }
    }
    return baseline.members;
}
