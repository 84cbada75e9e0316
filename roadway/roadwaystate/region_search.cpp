#include "roadway/roadwaystate/region_search.h"

#include "roadway/roadwaystate/roadway_state_data.h"

#include <algorithm>

using Node = RvcCorridorRegionSearch::Node;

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
        if (level.size() % 2) above.push_back(std::move(level.back()));
        level = std::move(above);
    }
    return level.empty() ? nullptr : std::move(level.front());
}

std::optional<RvcCorridorRegionSearch::Range>
RvcCorridorRegionSearch::offsetRange(const RvcRoadwayStateData& result, const CxDbObjectIdArray& subassemblies) {
    std::optional<Range> range;
    for (const CxDbObjectId id : subassemblies) {
        const RvcSubassemblyData* record = result.getSubassemblyData(id);
        if (!record) continue;
        for (const RvcSubassemblyPointData& point : record->points()) {
            if (!range) range = {point.y, point.y};
            range->low = std::min(range->low, point.y);
            range->high = std::max(range->high, point.y);
        }
    }
    return range;
}
