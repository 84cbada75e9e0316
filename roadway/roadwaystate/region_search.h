// Finding the few stations of a region that lie near a line in plan.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/ge/extents.h"

#include <memory>
#include <optional>
#include <vector>

class RvcRoadwayStateData;

class RvcCorridorRegionSearch {
public:
    /// A leaf covers the ground of some neighbouring stations, an inner node that of its two children.
    struct Node {
        CxDbExtents box;    // in plan
        int32_t index = -1; // of a leaf: which stations, as its maker counts them
        std::unique_ptr<Node> left, right;
    };
    /// Pairs neighbours, level by level; an odd last one moves up as it is. So the order of the leaves, the stations
    /// along the region, decides what lies together. Null without leaves.
    static std::unique_ptr<Node> buildTree(std::vector<std::unique_ptr<Node>> leaves);

    struct Range {
        double low, high;
        bool operator==(const Range&) const = default;
    };
    /// The smallest and the largest offset of the points of some subassemblies; none when they have no points.
    static std::optional<Range> offsetRange(const RvcRoadwayStateData& result, const CxDbObjectIdArray& subassemblies);
};
