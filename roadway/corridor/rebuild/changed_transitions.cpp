#include "roadway/corridor/rebuild/changed_transitions.h"

#include "roadway/corridor/model/baseline_transitions.h"
#include "roadway/corridor/model/corridor.h"

bool applyTransitionGroups(RvcDbCorridor& corridor, const Guid& baseline, RvcCorridorTransitionGroupVector groups) {
    const bool wasUpToDate = !corridor.isOutOfDate();
    const auto changed = storeTransitionGroups(corridor, baseline, std::move(groups));
    if (!changed) return false;
    if (changed->empty()) return true;
    std::vector<RvcImpCorridor::RegionPlace> regions;
    for (const uint32_t region : *changed)
        regions.emplace_back(*corridor.baselineIndexFromGuid(baseline), region);
    corridor.rebuildRegions(regions, wasUpToDate);
    corridor.refreshWithUndo(false);
    return true;
}

bool setBaselineTransitionGroups(CxDbObjectId id, const Guid& baseline, RvcCorridorTransitionGroupVector groups) {
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    return corridor && applyTransitionGroups(*corridor, baseline, std::move(groups));
}
