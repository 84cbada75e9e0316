// Which subassemblies a transition group drives along its baseline.
#pragma once

#include "roadway/assembly/side_lists.h"
#include "roadway/transitions/region_table.h"
#include "roadway/transitions/transition.h"

#include <set>

/// Judges region bindings against the regions that a baseline has now. A binding holds as long as its region is there
/// and applies an assembly with the subassembly. While it applies another one, the binding waits.
class RvcCorridorTransitionEvaluator {
public:
    /// Takes the regions and the two options of the corridor, for which see RvcTransitionContinuity. `resting`: regions
    /// of the baseline that are not in the table now, but may come back; bindings to them stay.
    explicit RvcCorridorTransitionEvaluator(
        RvcCorridorRegionTable regions,
        RvcTransitionContinuity::Order order = RvcTransitionContinuity::Order::fromInside, bool shareLast = false,
        std::set<Guid> resting = {});

    /// The bindings of a group without what is gone, and with bindings for regions in which none holds: to what stands
    /// there in the place of what was driven under the assembly before; else to what continues the subassemblies of the
    /// regions beside them; where nothing is bound at all, by name, side and parameter. Regions that are left out stay
    /// so, and nothing goes on past them. None: the group has no complete transition, or there is nothing to change.
    std::optional<RegionBindings> reboundRegions(const RvcCorridorTransitionGroup& group) const;

    /// Gives the groups of a list what `reboundRegions` finds, and tells the regions where that is something else than
    /// they had. It looks once at groups that drive the same: on a long road they are many.
    std::set<Guid> rebindGroups(RvcCorridorTransitionGroupVector& groups) const;

    /// Gives values of transitions the type of the parameter that they drive: it may be a real one where a program has
    /// stored whole numbers.
    void matchParameterTypes(RvcCorridorTransitionGroupVector& groups) const;

    /// Adds bindings, by name, side and parameter, in the regions where transitions begin or end with a value, unless
    /// these have one or are left out. False: there was nothing to add.
    bool bindTransitionGroupRegions(RvcCorridorTransitionGroup& group) const;

    // ---- What only other modules call
    /// Gives a group, or bindings for a parameter, what `reboundRegions` finds. False and unchanged: that is nothing.
    bool rebindGroup(RvcCorridorTransitionGroup& group) const;
    bool extendBindings(const SubassemblyKey& key, std::string_view parameter, RegionBindings& bindings) const;
    /// Replaces all bindings: by name, side and parameter in the regions where the transitions begin and end; where
    /// there are none, in the first region that has such a subassembly.
    void resolveSubassemblies(RvcCorridorTransitionGroup& group) const;
    /// The one subassembly that the group drives at a station; without a station, or where it drives none there, the
    /// one that stands for all. Null: it drives nothing.
    CxDbObjectId subassemblyAtStation(const RvcCorridorTransitionGroup& group, std::optional<double> station) const;
    /// The stretch from the first to the last region that the group is bound in.
    std::optional<StationSpan> stationRange(const RvcCorridorTransitionGroup& group) const;
    /// The stretches of a transition along which each subassembly is driven.
    std::map<CxDbObjectId, std::vector<StationSpan>> rangesPerSubassembly(const RegionBindings& bindings,
                                                                          const StationSpan& transition) const;
    /// The stretches of a transition that lie in no bound region.
    std::vector<StationSpan> uncoveredRanges(const RegionBindings& bindings, const StationSpan& transition) const;
    /// Whether no region without a binding lies between two that have one.
    bool boundRegionsContiguous(const RegionBindings& bindings) const;

private:
    using IdsByRegion = std::map<uint32_t, CxDbObjectIdArray>;
    const RvcCorridorRegionTableEntry& entryOf(uint32_t region) const { return regions_.at(guids_.at(region)); }
    std::optional<RegionBindings> extended(const SubassemblyKey& key, std::string_view parameter,
                                           const RegionBindings& bindings) const;
    IdsByRegion validBindings(const RegionBindings& bindings) const;
    void addTo(RegionBindings& bindings, const IdsByRegion& found) const;
    std::optional<ParamType> parameterType(const RvcCorridorTransitionGroup& group, std::string_view parameter) const;
    std::set<uint32_t> leftOut(const RegionBindings& bindings) const;
    IdsByRegion propagate(const IdsByRegion& bound, const std::set<uint32_t>& closed, uint32_t start,
                          bool byCode) const;
    CxDbObjectIdArray candidates(uint32_t region, const SubassemblyKey& key, std::string_view parameter) const;
    std::optional<uint32_t> regionAt(std::optional<double> station) const;
    IdsByRegion candidatesForTransition(const RvcCorridorTransitionGroup& group,
                                        const RvcCorridorTransition& transition) const;
    IdsByRegion firstCandidates(uint32_t from, uint32_t to, const SubassemblyKey& key,
                                std::string_view parameter) const;

    RvcCorridorRegionTable regions_;
    std::map<uint32_t, Guid> guids_; // in the order of the stations of the regions
    std::set<Guid> resting_;
    RvcTransitionContinuity::Order order_;
    bool shareLast_;
};
