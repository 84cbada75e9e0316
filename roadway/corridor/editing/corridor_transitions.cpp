// The transitions of a corridor.

#include "platform/geometry/fuzzy.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/baseline_transitions.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/transitions/evaluation.h"
#include "roadway/transitions/region_binding.h"
#include "roadway/transitions/transition_json.h"

#include <ranges>

const RvcCorridorTransitionGroupVector& RvcImpCorridor::transitionGroupsForBaseline(const Guid& baseline) const {
    static const RvcCorridorTransitionGroupVector none;
    const auto found = transitionGroups_.find(baseline);
    return found == transitionGroups_.end() ? none : found->second;
}

bool RvcImpCorridor::setTransitionGroupsForBaseline(const Guid& baseline, RvcCorridorTransitionGroupVector groups) {
    if (!baselineIndexFromGuid(baseline)) return false;
    record(ChangeCode::transitions, {});
    transitionGroups_[baseline] = std::move(groups);
    return true;
}

RvcCorridorTransitionGroupVector RvcImpCorridor::allTransitionGroups() const {
    RvcCorridorTransitionGroupVector all;
    for (const CorridorBaseline& baseline : baselines)
        std::ranges::copy(transitionGroupsForBaseline(baseline.guid), std::back_inserter(all));
    return all;
}

void RvcImpCorridor::markDrivenParams(CorridorBaseline& baseline) const {
    std::multimap<double, CorridorRegion*> overruled;
    for (CorridorRegion& region : baseline.regions)
        for (const auto& [station, result] : region.stationData())
            if (result.hasRunParameters()) overruled.emplace(station, &region);
    if (overruled.empty()) return;
    const auto mark = [](CorridorRegion& region, double station, CxDbObjectId subassembly,
                         const RvcCorridorTransition& transition) {
        const ParamKind kind = transition.startValue->paramKind();
        if (!region.findParamAtStation(station, subassembly, transition.param, kind).isRunParam) return;
        RvcSubassemblyData& record = *region.dataAtStationForWrite(station)->getSubassemblyData(subassembly);
        record.changeParam(transition.param, kind)->isDriven = true;
        record.shareRepeated();
    };
    for (const RvcCorridorTransitionGroup& group : transitionGroupsForBaseline(baseline.guid))
        for (const RvcCorridorTransition& transition : group.transitions) {
            if (!transition.isComplete()) continue;
            const auto end = overruled.upper_bound(*transition.endStation + corridorTolerance);
            for (auto at = overruled.lower_bound(*transition.startStation - corridorTolerance); at != end; ++at) {
                const auto [first, last] = group.saByRegion.equal_range(at->second->stations.guid);
                for (auto binding = first; binding != last; ++binding)
                    mark(*at->second, at->first, binding->second, transition);
            }
        }
}

std::set<double> RvcImpCorridor::regionTransitionStations(uint32_t baseline, uint32_t region) const {
    const CorridorRegion* record = regionAt(baseline, region);
    if (!record) return {};
    std::set<double> stations;
    for (const RvcCorridorTransitionGroup& group : transitionGroupsForBaseline(baselines[baseline].guid))
        for (const RvcCorridorTransition& transition : group.transitions) {
            if (!transition.isComplete()) continue;
            for (const double station : {*transition.startStation, *transition.endStation})
                if (RvcCorridorTransitionUtils::isStationOf(*record, station)) stations.insert(station);
        }
    return stations;
}

void RvcImpCorridor::refreshBaselineTransitionGroups(uint32_t index) {
    const RvcDbCorridor* corridor = owningCorridor();
    CorridorBaseline* baseline = editBaseline(index);
    if (!corridor || !baseline) return;
    RvcCorridorTransitionGroupVector groups = transitionGroupsForBaseline(baseline->guid);
    if (groups.empty()) return;
    const std::set<Guid> driven = evaluatorOfTransitions(*corridor, index).rebindGroups(groups);
    if (driven.empty()) return;
    for (CorridorRegion& region : baseline->regions)
        if (driven.contains(region.stations.guid)) region.build.inputChanged();
    setTransitionGroupsForBaseline(baseline->guid, std::move(groups));
}

void RvcImpCorridor::renamePlace(const Guid& old, const Guid& now) {
    if (old == now) return;
    const CxDbObjectId corridor = entity() ? entity()->objectId() : CxDbObjectId();
    tellPlaceKeepers(corridor, [&](CorridorPlaceKeeper& keeper) { keeper.renamePlace(corridor, old, now); });
    if (transitionGroups_.empty()) return;
    record(ChangeCode::transitions, {});
    for (auto& [baseline, groups] : transitionGroups_)
        editBindings(groups, [&](RegionBindings& bindings) { bindings.renameRegion(old, now); });
    if (auto renamed = transitionGroups_.extract(old)) {
        for (RvcCorridorTransitionGroup& group : renamed.mapped())
            group.baseline = now;
        renamed.key() = now;
        transitionGroups_.insert(std::move(renamed));
    }
}

std::string RvcImpCorridor::transitionText() const {
    RvcCorridorTransitionDataCodecJson codec(database());
    codec.groups = allTransitionGroups();
    return codec.groups.empty() ? "" : codec.encode(false);
}

/// Files the transitions: here for all but drawings, which have their text among the attributes. One that cannot be
/// read stays there.
void RvcImpCorridor::fileTransitionGroups(FieldList& file) {
    if (file.kind() != FilerKind::file) return file.map(transitionGroups_);
    if (!file.reading()) return;
    RvcCorridorTransitionDataCodecJson codec(database());
    if (const RvcAttribute* text = attributes().find(attr::transitionGroups))
        codec.decode(text->get<std::string>().value_or(""));
    transitionGroups_.clear();
    for (RvcCorridorTransitionGroup& group : codec.groups)
        transitionGroups_[group.baseline].push_back(std::move(group));
    if (!transitionGroups_.empty()) noteAttribute(RvcAttribute(attr::transitionGroups));
    if (file.version() < 1220)
        for (CorridorBaseline& each : baselines)
            markDrivenParams(each);
}

const RvcCorridorTransitionGroupVector& RvcDbCorridor::getTransitionGroups(const Guid& baseline) const {
    assertReadEnabled();
    return imp().transitionGroupsForBaseline(baseline);
}

bool RvcDbCorridor::setTransitionGroups(const Guid& baseline, RvcCorridorTransitionGroupVector groups) {
    return storeTransitionGroups(*this, baseline, std::move(groups)).has_value();
}

void RvcDbCorridor::updateTransitionGroups(uint32_t index, uint32_t from, uint32_t to) {
    const auto baseline = getBaselineGuid(index), source = getRegionGuid(index, from),
               target = getRegionGuid(index, to);
    if (!baseline || !source || !target) return;
    RvcCorridorTransitionGroupVector groups = getTransitionGroups(*baseline);
    editBindings(groups, [&](RegionBindings& bindings) {
        const RegionBindings old = bindings;
        const auto [first, last] = old.equal_range(*source);
        for (auto binding = first; binding != last; ++binding)
            bindings.emplace(*target, binding->second);
    });
    setTransitionGroups(*baseline, std::move(groups));
}

uint32_t RvcDbCorridor::applyTransitionStationEntries(uint32_t baseline,
                                                      std::span<const RvcCorridorParameterReset> resets) {
    assertWriteEnabled(false);
    const CorridorBaseline* record = imp().baselineAt(baseline);
    uint32_t count = 0;
    for (const RvcCorridorParameterReset& reset : resets) {
        bool wasThere = false;
        for (uint32_t region = 0; record && region < record->regions.size(); ++region) {
            const StationElement at{baseline, reset.station, reset.subassembly, 0, region};
            const RvcSubassemblyData* result = resultAtStation(at);
            if (!result || !result->findParam(reset.name, reset.kind).isRunParam) continue;
            removeSubassemblyParamOverrideAtStation(at, reset.name, reset.kind);
            wasThere = true;
        }
        count += wasThere;
    }
    return count;
}
