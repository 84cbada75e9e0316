// Finding the stations of a corridor that lie near a line in plan.

#include "roadway/corridor/model/region_boundary.h"

#include <algorithm>

const RvcCorridorRegionSearch::Tree* RvcImpCorridor::searchTree(uint32_t baselineIndex, uint32_t regionIndex,
                                                                std::string_view offset) const {
    const CorridorRegion* region = regionAt(baselineIndex, regionIndex);
    const OffsetBaseline* info = region && !offset.empty() ? region->findOffsetBaseline(offset) : nullptr;
    if (!region || (!offset.empty() && !info)) return nullptr;
    auto& tree = baselines[baselineIndex].findingsInPlan(*region).searchTrees[info ? info->key : Guid()];
    if (tree.root) return &tree;

    const RegionBoundary& boundary = regionBoundary(baselines[baselineIndex], *region, offset);
    std::vector<double> stations = info ? info->stations() : static_cast<const StationMap*>(region)->stations();
    std::vector<CxDbExtents> ground;
    for (const double station : stations) {
        CxDbExtents& box = ground.emplace_back();
        const auto place = findStation(boundary, station);
        if (place == boundary.end()) continue;
        const PlanBox& inPlan = place->second.ground;
        box = {{inPlan.low.x, inPlan.low.y, 0}, {inPlan.high.x, inPlan.high.y, 0}};
    }
    tree = RvcCorridorRegionSearch::makeTree(std::move(stations), ground);
    return &tree;
}
