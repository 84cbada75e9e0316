// Which subassembly of the next region continues one of this region.
#pragma once

#include "roadway/corridor/model/station_range.h"
#include "roadway/subassembly/subassembly.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

/// What the subassemblies that are followed have in common.
struct SubassemblyKey {
    std::string name;                    // letter case does not count; empty: none matches
    std::optional<SubassemblySide> side; // none: any
    bool matches(const RvcDbSubassembly& subassembly) const;
};

/// How far from the insertion point of its assembly a subassembly begins on each side; none where it does not lie.
struct SideExtents {
    std::optional<double> left, right;
};
SideExtents subassemblySideExtents(CxDbObjectId assembly, CxDbObjectId subassembly);

/// Subassemblies of one name in the regions along a baseline, ordered by their distance from the insertion point. Where
/// two regions apply different assemblies, those at the same place in their lists continue each other.
class RvcTransitionContinuity {
public:
    struct Region {
        StationSpan span;
        CxDbObjectId assemblyId;
        CxDbObjectIdArray subassemblyIds;
    };
    using Regions = std::map<uint32_t, Region>; // by their places

    enum class Order { fromInside, fromOutside };
    explicit RvcTransitionContinuity(Regions regions, Order order = Order::fromInside)
        : regions_(std::move(regions)),
          order_(order) {}

    void follow(SubassemblyKey key);

    struct Entry {
        CxDbObjectId subassembly;
        double distance;
    };
    /// A subassembly may lie on both sides.
    struct SideLists {
        std::vector<Entry> left, right;
    };
    /// Empty without such a region. Each region is measured once for what is followed.
    const SideLists& sideListsOfRegion(uint32_t region);

private:
    const Regions regions_;
    const Order order_;
    SubassemblyKey key_;
    std::map<uint32_t, SideLists> lists_;
};
