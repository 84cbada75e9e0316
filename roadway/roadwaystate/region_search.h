// Finding the few stations of a region that lie near a line in plan.
#pragma once

#include "platform/common/guid.h"
#include "platform/geometry/extents.h"
#include "platform/host/db/object_id.h"

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class RvcRoadwayStateData;

class RvcCorridorRegionSearch {
public:
    /// A node of a tree: leaves cover the ground of some neighbouring stations, inner nodes that of their children.
    struct Node {
        CxDbExtents box;    // in plan
        int32_t index = -1; // of a leaf: which stations it covers, see `Tree`
        std::unique_ptr<Node> left, right;
    };
    /// Builds a tree by pairing neighbours, level by level; an odd last one moves up as it is. So the order
    /// of the leaves, the stations along the region, decides what lies together. Null without leaves.
    static std::unique_ptr<Node> buildTree(std::vector<std::unique_ptr<Node>> leaves);

    /// The search tree of a list of stations. Leaf k covers the stations k * intervalSize and
    /// following, and the one before them, so that neighbours touch.
    struct Tree {
        std::unique_ptr<Node> root;
        int32_t intervalSize = 0;
        std::vector<double> stations;
    };
    /// Makes a tree of stations from the ground that each of them covers; an empty box stands for one without any.
    static Tree makeTree(std::vector<double> stations, std::span<const CxDbExtents> ground);
    /// The search trees by the GUID of their assembly baseline; the main one has the null GUID.
    using Trees = std::map<Guid, Tree>;

    // ---- What only other modules call
    /// The offsets between the leftmost and the rightmost point of some subassemblies; there are none without a point.
    struct OffsetRange {
        double lowest = 0, highest = 0;
        bool operator==(const OffsetRange&) const = default;
    };
    static std::optional<OffsetRange> offsetRange(const RvcRoadwayStateData& result,
                                                  std::span<const CxDbObjectId> subassemblies);
    /// Sets how many stations a leaf of new trees covers, unless the number is 0 or less; gives the one in force.
    static int32_t setIntervalSize(int32_t stations);
};
