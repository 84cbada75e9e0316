#include "roadway/assembly/structure/structure_changes.h"

#include <algorithm>
#include <map>

namespace {

using Entry = RvcAssemblyReferencePair;

const RvcAssemblyBaseline* sameBaseline(const RvcAssemblyData& structure, const RvcAssemblyData::Place& place) {
    return place.isOnOffsetBaseline ? structure.getOffsetBaselineByGuid(place.baseline->guid)
                                    : &structure.getMainBaseline();
}

} // namespace

void noteReplacements(RvcAssemblyData& now, const RvcAssemblyData& older) {
    std::map<CxDbObjectId, CxDbObjectId> replacements; // null: the subassembly is gone without one
    const auto current = [&](CxDbObjectId id) {
        const auto replaced = replacements.find(id);
        return replaced == replacements.end() ? id : replaced->second;
    };
    for (const CxDbObjectId id : older.getSubassemblyIds()) { // parents come first
        if (id.isNull() || id.isAlive()) continue;
        const RvcAssemblyData::Place place = older.findSubassembly(id);
        const RvcAssemblyBaseline* baseline = sameBaseline(now, place);
        const RvcAssemblySAGroup* group = baseline ? baseline->findGroup(place.group->name) : nullptr;
        CxDbObjectId& replacement = replacements[id];
        if (!group) continue;
        const CxDbObjectId parent = place.entry->parent.id();
        const auto isKnown = [&](CxDbObjectId other) {
            return older.findSubassembly(other) ||
                   std::ranges::any_of(replacements, [&](const auto& each) { return each.second == other; });
        };
        const auto takesItsPlace = [&](const Entry& entry) {
            // A parent that was replaced itself has other points.
            const bool isSamePoint = current(parent) != parent || entry.pointIndex == place.entry->pointIndex;
            return entry.parent.id() == current(parent) && isSamePoint && !isKnown(entry.subassembly.id());
        };
        const auto found = std::ranges::find_if(group->entries, takesItsPlace);
        if (found == group->entries.end()) continue;
        replacement = found->subassembly.id();
        Entry entry = *found;
        if (std::ranges::count(entry.replaced, id)) continue;
        entry.replaced.push_back(id);
        now.setSubassemblyEntry(replacement, entry);
    }
}

bool takeOverOffsetNames(RvcAssemblyData& older, const RvcAssemblyData& now) {
    bool hasChanged = false;
    for (uint32_t i = 0; i < older.offsetBaselineCount(); ++i) {
        const RvcAssemblyBaseline* renamed = now.getOffsetBaselineByGuid(older.offsetBaselineAt(i)->guid);
        if (!renamed || renamed->name == older.offsetBaselineAt(i)->name) continue;
        RvcAssemblyBaseline baseline = *older.offsetBaselineAt(i);
        baseline.name = renamed->name;
        older.setOffsetBaselineAt(i, baseline);
        hasChanged = true;
    }
    return hasChanged;
}
