// Finding the few stations of a region that lie near a line in plan.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/ge/extents.h"
#include "platform/windows/guid.h"

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class RvcRoadwayStateData;

class RvcCorridorRegionSearch {
public:
    /// A leaf covers the ground of some neighbouring stations, an inner node that of its two children.
    struct Node {
        CxDbExtents box;    // in plan
        int32_t index = -1; // of a leaf: which stations, see `Tree`
        std::unique_ptr<Node> left, right;
    };
    /// Pairs neighbours, level by level; an odd last one moves up as it is. So the order of the leaves, the stations
    /// along the region, decides what lies together. Null without leaves.
    static std::unique_ptr<Node> buildTree(std::vector<std::unique_ptr<Node>> leaves);

    /// From the leftmost to the rightmost point of these subassemblies, as their sections lie; none without a point.
    struct OffsetRange {
        double lowest = 0, highest = 0;
        bool operator==(const OffsetRange&) const = default;
    };
    static std::optional<OffsetRange> offsetRange(const RvcRoadwayStateData& result,
                                                  std::span<const CxDbObjectId> subassemblies);

    /// How many stations a leaf of new trees covers. Only a number above 0 is stored; gives the one in force.
    static int32_t setIntervalSize(int32_t stations);

    /// Leaf k covers the stations k * intervalSize and following of a list, and the one before them, so that
    /// neighbours touch.
    struct Tree {
        std::unique_ptr<Node> root;
        int32_t intervalSize = 0;
    };
    /// Of the ground at each station; what has none is an empty box.
    static Tree makeTree(const std::vector<CxDbExtents>& stations);
    /// By the GUID of the assembly baseline; the main one has the null GUID.
    using Trees = std::map<Guid, Tree>;
};
