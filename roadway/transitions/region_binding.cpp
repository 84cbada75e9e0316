#include "roadway/transitions/region_binding.h"

#include "platform/math/fuzzy.h"
#include "roadway/subassembly/subassembly.h"

#include <limits>

using namespace RvcGeUtils;

RvcCorridorTransitionEvaluator::RvcCorridorTransitionEvaluator(RvcCorridorRegionTable regions,
                                                               RvcTransitionContinuity::Order order, bool shareLast)
    : regions_(std::move(regions)),
      order_(order),
      shareLast_(shareLast) {
    for (const auto& [guid, entry] : regions_)
        guids_[entry.index] = guid;
}

auto RvcCorridorTransitionEvaluator::validBindings(const RegionBindings& bindings) const -> IdsByRegion {
    IdsByRegion valid;
    for (const auto& [guid, subassembly] : bindings) {
        const auto region = regions_.find(guid);
        if (region != regions_.end() && std::ranges::count(region->second.subassemblyIds, subassembly))
            valid[region->second.index].push_back(subassembly);
    }
    return valid;
}

/// From a bound region on, in both directions, as far as its subassemblies go on.
auto RvcCorridorTransitionEvaluator::propagate(const IdsByRegion& bound, uint32_t start,
                                               const SubassemblyKey& key) const -> IdsByRegion {
    RvcTransitionContinuity::Regions regions;
    for (const auto& [guid, entry] : regions_)
        regions[entry.index] = {entry.span, entry.assemblyId, entry.subassemblyIds};
    RvcTransitionContinuity continuity(std::move(regions), order_);
    continuity.follow(key);

    IdsByRegion reached;
    for (const int step : {-1, 1}) {
        CxDbObjectIdArray current = bound.at(start);
        for (uint32_t region = start; guids_.contains(region + step); region += step) {
            const auto next = continuity.continueSubassemblies(region, current, region + step, shareLast_);
            if (!next) break;
            reached[region + step] = current = *next;
        }
    }
    return reached;
}

/// Those that match; of several the ones that lie nearest to the insertion point of their assembly.
CxDbObjectIdArray RvcCorridorTransitionEvaluator::candidates(uint32_t region, const SubassemblyKey& key,
                                                             std::string_view parameter) const {
    const RvcCorridorRegionTableEntry& entry = entryOf(region);
    const auto has = [&](const RvcDbSubassembly& subassembly) {
        return parameter.empty() || subassembly.imp().findParam(parameter, ParamKind::real) ||
               subassembly.imp().findParam(parameter, ParamKind::integer);
    };
    std::vector<std::pair<double, CxDbObjectId>> found;
    for (const CxDbObjectId id : entry.subassemblyIds) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (!subassembly || !key.matches(*subassembly) || !has(*subassembly)) continue;
        constexpr double far = std::numeric_limits<double>::max();
        const SideExtents extents = subassemblySideExtents(entry.assemblyId, id);
        found.emplace_back(std::min(extents.left.value_or(far), extents.right.value_or(far)), id);
    }
    CxDbObjectIdArray nearest;
    if (found.empty()) return nearest;
    const double least = std::ranges::min(found, {}, &std::pair<double, CxDbObjectId>::first).first;
    for (const auto& [distance, id] : found)
        if (fuzzyEqual(distance, least, CxGeContext::gTol.equalPoint)) nearest.push_back(id);
    return nearest;
}

bool RvcCorridorTransitionEvaluator::extendBindings(const SubassemblyKey& key, std::string_view parameter,
                                                    RegionBindings& bindings) const {
    IdsByRegion bound = validBindings(bindings);
    if (bound.size() == guids_.size()) return false;

    size_t valid = 0;
    for (const auto& [region, ids] : bound)
        valid += ids.size();
    bool changed = valid != bindings.size();

    IdsByRegion added;
    if (bound.empty()) {
        for (const auto& [region, guid] : guids_)
            if (auto ids = candidates(region, key, parameter); !ids.empty()) added[region] = std::move(ids);
    } else {
        const uint32_t lowest = bound.begin()->first, highest = bound.rbegin()->first;
        const IdsByRegion fromLowest = propagate(bound, lowest, key), fromHighest = propagate(bound, highest, key);
        for (const auto& [region, ids] : fromLowest) {
            if (region < lowest) added[region] = ids;
            // Between bound regions only what both ends agree on
            const auto other = fromHighest.find(region);
            if (region <= lowest || region >= highest || bound.contains(region) || other == fromHighest.end()) continue;
            for (const CxDbObjectId id : ids)
                if (std::ranges::count(other->second, id)) added[region].push_back(id);
        }
        for (const auto& [region, ids] : fromHighest)
            if (region > highest) added[region] = ids;
    }
    changed |= !added.empty();
    if (!changed) return false;

    bindings.clear();
    bound.merge(added);
    for (const auto& [region, ids] : bound)
        for (const CxDbObjectId id : ids)
            bindings.emplace(guids_.at(region), id);
    return true;
}

bool RvcCorridorTransitionEvaluator::rebindGroup(RvcCorridorTransitionGroup& group) const {
    const auto first = std::ranges::find_if(group.transitions, &RvcCorridorTransition::isComplete);
    if (first == group.transitions.end()) return false;
    const SubassemblyKey key{group.saName, static_cast<SubassemblySide>(first->saSide),
                             group.nameType == RvcCorridorTransitionGroup::NameType::code};
    return extendBindings(key, first->param, group.saByRegion);
}

std::map<CxDbObjectId, std::vector<StationSpan>>
RvcCorridorTransitionEvaluator::rangesPerSubassembly(const RegionBindings& bindings,
                                                     const StationSpan& transition) const {
    std::map<CxDbObjectId, std::vector<StationSpan>> ranges;
    for (const auto& [region, ids] : validBindings(bindings)) {
        const auto covered = intersectRanges(entryOf(region).span, transition);
        if (!covered) continue;
        for (const CxDbObjectId id : ids) {
            std::vector<StationSpan>& spans = ranges[id];
            if (!spans.empty() && !fuzzyGreaterThan(covered->start, spans.back().end, CxGeContext::gTol.equalPoint))
                spans.back().end = covered->end;
            else
                spans.push_back(*covered);
        }
    }
    return ranges;
}

std::vector<StationSpan> RvcCorridorTransitionEvaluator::uncoveredRanges(const RegionBindings& bindings,
                                                                         const StationSpan& transition) const {
    std::vector<StationSpan> gaps;
    double reached = transition.start;
    for (const auto& [region, ids] : validBindings(bindings)) {
        const StationSpan& span = entryOf(region).span;
        if (!intersectRanges(span, transition)) continue;
        if (fuzzyLessThan(reached, span.start, corridorTolerance)) gaps.push_back({reached, span.start});
        reached = span.end;
    }
    if (fuzzyLessThan(reached, transition.end, corridorTolerance)) gaps.push_back({reached, transition.end});
    return gaps;
}

bool RvcCorridorTransitionEvaluator::boundRegionsContiguous(const RegionBindings& bindings) const {
    const IdsByRegion bound = validBindings(bindings);
    return !bound.empty() && bound.rbegin()->first - bound.begin()->first == bound.size() - 1;
}
