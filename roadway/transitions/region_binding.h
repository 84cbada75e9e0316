// Which subassemblies a transition group drives along its baseline.
#pragma once

#include "roadway/assembly/side_lists.h"
#include "roadway/transitions/region_table.h"
#include "roadway/transitions/transition.h"

/// Judges region bindings against the regions that a baseline has now. A binding holds as long as its region is there
/// and applies an assembly with the subassembly.
class RvcCorridorTransitionEvaluator {
public:
    /// See RvcTransitionContinuity for the two options, which are those of the corridor.
    RvcCorridorTransitionEvaluator(RvcCorridorRegionTable regions, RvcTransitionContinuity::Order order,
                                   bool shareLast);

    /// Drops what no longer holds, and binds regions that have no binding: to what continues the subassemblies of the
    /// regions beside them; where nothing is bound at all, by name, side and parameter. False and unchanged: the group
    /// has no complete transition, or every region is bound.
    bool rebindGroup(RvcCorridorTransitionGroup& group) const;
    bool extendBindings(const SubassemblyKey& key, std::string_view parameter, RegionBindings& bindings) const;

    /// The stretches of a transition along which each subassembly is driven.
    std::map<CxDbObjectId, std::vector<StationSpan>> rangesPerSubassembly(const RegionBindings& bindings,
                                                                          const StationSpan& transition) const;
    /// The stretches of a transition that lie in no bound region.
    std::vector<StationSpan> uncoveredRanges(const RegionBindings& bindings, const StationSpan& transition) const;
    /// No region without a binding lies between two that have one.
    bool boundRegionsContiguous(const RegionBindings& bindings) const;

private:
    using IdsByRegion = std::map<uint32_t, CxDbObjectIdArray>;
    const RvcCorridorRegionTableEntry& entryOf(uint32_t region) const { return regions_.at(guids_.at(region)); }
    IdsByRegion validBindings(const RegionBindings& bindings) const;
    IdsByRegion propagate(const IdsByRegion& bound, uint32_t start, const SubassemblyKey& key) const;
    CxDbObjectIdArray candidates(uint32_t region, const SubassemblyKey& key, std::string_view parameter) const;

    RvcCorridorRegionTable regions_;
    std::map<uint32_t, Guid> guids_; // by the places of the regions
    RvcTransitionContinuity::Order order_;
    bool shareLast_;
};
