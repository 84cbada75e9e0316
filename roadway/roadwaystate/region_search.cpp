/*
 * Groups the stations of a region into a binary tree of boxes, so that a search can pass over
 * whole stretches. The leaves are cut from the list of stations by an interval size that all
 * callers share, and are then paired up to a single root. A change of that size affects only trees
 * made later, as each tree keeps the size it was made with. The offset range of subassemblies is
 * worked out apart from the trees.
 */
#include "roadway/roadwaystate/region_search.h"

#include "platform/common/reset.h"
#include "roadway/roadwaystate/roadway_state_data.h"

#include <algorithm>

using Node = RvcCorridorRegionSearch::Node;

namespace {
struct IntervalSize {
    int32_t stations = 10;
};
} // namespace

std::unique_ptr<Node> RvcCorridorRegionSearch::buildTree(std::vector<std::unique_ptr<Node>> level) {
    while (level.size() > 1) {
        std::vector<std::unique_ptr<Node>> above;
        for (size_t i = 0; i + 1 < level.size(); i += 2) {
            auto parent = std::make_unique<Node>();
            parent->box = level[i]->box;
            parent->box.addExt(level[i + 1]->box);
            parent->left = std::move(level[i]);
            parent->right = std::move(level[i + 1]);
            above.push_back(std::move(parent));
        }
        // Five leaves become three nodes, then two, then one: the fifth leaf moves up twice before
        // it gets a partner.
        if (level.size() % 2) above.push_back(std::move(level.back()));
        level = std::move(above);
    }
    return level.empty() ? nullptr : std::move(level.front());
}

std::optional<RvcCorridorRegionSearch::OffsetRange>
RvcCorridorRegionSearch::offsetRange(const RvcRoadwayStateData& result, std::span<const CxDbObjectId> subassemblies) {
    CxDbExtents extents;
    // Subassemblies without data in this result are passed over; offsets are the y values of the
    // extents.
    for (const CxDbObjectId id : subassemblies)
        if (const RvcSubassemblyData* section = result.getSubassemblyData(id)) extents.addExt(section->getExtents());
    if (extents.isEmpty()) return {};
    return OffsetRange{extents.minPoint().y, extents.maxPoint().y};
}

int32_t RvcCorridorRegionSearch::setIntervalSize(int32_t stations) {
    int32_t& size = globalState<IntervalSize>().stations;
    // Only positive sizes are stored, because the loop over stations in `makeTree` would not
    // advance with 0.
    if (stations > 0) size = stations;
    return size;
}

RvcCorridorRegionSearch::Tree RvcCorridorRegionSearch::makeTree(std::vector<double> stations,
                                                                std::span<const CxDbExtents> ground) {
    const size_t size = globalState<IntervalSize>().stations;
    std::vector<std::unique_ptr<Node>> leaves;
    for (size_t first = 0; first < stations.size(); first += size) {
        auto leaf = std::make_unique<Node>();
        leaf->index = static_cast<int32_t>(leaves.size());
        const size_t end = std::min(first + size, stations.size());
        // Needs a box in `ground` for every station. With size 10 and 25 stations the leaves cover
        // 0 to 9, 9 to 19 and 19 to 24.
        for (size_t i = first > 0 ? first - 1 : 0; i < end; ++i)
            leaf->box.addExt(ground[i]);
        leaves.push_back(std::move(leaf));
    }
    return {buildTree(std::move(leaves)), static_cast<int32_t>(size), std::move(stations)};
}
