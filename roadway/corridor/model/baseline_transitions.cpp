/*
 * Binds the transition groups of a baseline to subassemblies, evaluates them at stations and finds
 * the regions whose results they change. Storing groups sets aside what equals the stored ones,
 * rebinds the rest to the regions as they are now, evaluates the old and the new, and marks the
 * regions that differ before the new groups take their place. Reading a table and binding a picked
 * subassembly only prepare groups for the caller and leave the corridor alone. The check for stale
 * regions goes the other way: it holds the parameters in stored results against a fresh
 * evaluation.
 */
#include "roadway/corridor/model/baseline_transitions.h"

#include "platform/alignments/alignment.h"
#include "platform/common/equal_ends.h"
#include "platform/geometry/path_boxes.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/continuing_subassemblies.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/transitions/region_binding.h"

#include <algorithm>
#include <tuple>

RvcCorridorRegionTable collectBaselineRegionTable(const RvcDbCorridor& corridor, const Guid& guid) {
    RvcCorridorRegionTable table;
    const auto index = corridor.baselineIndexFromGuid(guid);
    const CorridorBaseline* baseline = index ? corridor.imp().baselineAt(*index) : nullptr;
    if (!baseline) return table;
    const auto alignment = open<RvcDbAlignment>(baseline->alignmentId, Access::read);
    if (!alignment) return table;
    const StationSpan whole{alignment->startStation(), alignment->endStation()};
    for (uint32_t number = 0; const uint32_t place : baseline->regionsByStation()) {
        const CorridorRegion& region = baseline->regions[place];
        // Counted before the checks below, so that regions left out still use up their number. If
        // the second of three has no assembly, the others have 0 and 2.
        const uint32_t index = number++;
        // Only the part on the alignment counts: on an alignment from 0 to 100, a region from 50
        // to 150 goes into the table as 50 to 100.
        const auto span = intersectRanges(region.stations.range.span(), whole);
        const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
        if (!span || !assembly) continue;
        table[region.stations.guid] = {index, *span, region.assemblyId, assembly->getSubassemblyIdsByGroup()};
    }
    return table;
}

RvcCorridorTransitionEvaluator evaluatorOfTransitions(const RvcDbCorridor& corridor, uint32_t baseline) {
    using Order = RvcTransitionContinuity::Order;
    const CorridorBaseline& record = *corridor.imp().baselineAt(baseline);
    RvcCorridorRegionTable table = collectBaselineRegionTable(corridor, record.guid);
    // The regions that the table left out, so that the evaluator can tell them from guids that are
    // not in the baseline at all. They must be collected before the table is moved away below.
    std::set<Guid> resting;
    for (const CorridorRegion& region : record.regions)
        if (!table.contains(region.stations.guid)) resting.insert(region.stations.guid);
    return RvcCorridorTransitionEvaluator(std::move(table),
                                          corridor.imp().optionWord ? Order::fromOutside : Order::fromInside,
                                          corridor.imp().optionFlagA, std::move(resting));
}

namespace {

/// What the results of a baseline take from transitions: values, and the stations at their ends.
struct DrivenResults {
    DrivenResults(const RvcDbCorridor& corridor, uint32_t baseline, const RvcCorridorTransitionGroupVector& groups)
        : values(RvcCorridorTransitionUtils::evaluateGroupsAlongBaseline(corridor, baseline, groups)) {
        for (const RvcCorridorTransitionGroup& group : groups)
            for (const RvcCorridorTransition& transition : group.transitions)
                if (transition.isComplete()) ends.insert({*transition.startStation, *transition.endStation});
    }
    RvcCorridorTransitionUtils::ValuesByRegion values;
    std::set<double> ends;
};

/// Binds groups that come from a table without bindings. They get none by themselves before one of their transitions is
/// complete, but only to a group that drives something people can add transitions.
void bindUnfinished(RvcCorridorTransitionGroupVector& groups, const RvcCorridorTransitionEvaluator& evaluator) {
    for (RvcCorridorTransitionGroup& group : groups)
        if (group.saByRegion.empty()) evaluator.bindTransitionGroupRegions(group);
}

} // namespace

std::optional<std::vector<uint32_t>> storeTransitionGroups(RvcDbCorridor& corridor, const Guid& baseline,
                                                           RvcCorridorTransitionGroupVector groups) {
    corridor.assertWriteEnabled(false);
    RvcImpCorridor& model = corridor.imp();
    const auto index = model.baselineIndexFromGuid(baseline);
    if (!index) return {};
    // Stays empty when the baseline exists but no region is affected, which callers can tell from
    // the missing value returned above.
    std::vector<uint32_t> changed;
    const RvcCorridorTransitionGroupVector& stored = corridor.getTransitionGroups(baseline);
    const EqualEnds alike(stored, groups);
    RvcCorridorTransitionGroupVector before = alike.between(stored), after = alike.between(groups);
    // A group of another baseline cannot be among those set aside as equal to stored ones, so
    // filtering the differing stretch is enough.
    after.eraseIf([&](const RvcCorridorTransitionGroup& group) { return group.baseline != baseline; });
    normalizeTransitionGroups(after); // as they will be read from the text
    // Compared before anything is rebound: groups that have not changed return here and keep the
    // bindings they have, with no undo record.
    if (after == before) return changed;

    const RvcCorridorTransitionEvaluator evaluator = evaluatorOfTransitions(corridor, *index);
    evaluator.matchParameterTypes(after);
    evaluator.rebindGroups(after);
    // Comes after the rebinding, because it fills only those groups that are still without
    // bindings then.
    bindUnfinished(after, evaluator);
    for (RvcCorridorTransitionGroup& group : after)
        group.saByRegion.shareRepeated();
    alike.setBetween(groups, after);

    // Both are evaluated on the corridor as it is, before anything is stored. `before` has its
    // stored bindings and `after` the new ones, so a changed binding shows up as well.
    const DrivenResults old(corridor, *index, before), now(corridor, *index, after);
    const std::set<Guid> guids = RvcCorridorTransitionUtils::compareEvaluations(old.values, now.values).regions();
    std::vector<double> otherEnds;
    // Leaves the ends that only one side has: if a transition from 100 to 200 becomes 100 to 250,
    // these are 200 and 250. The sets are sorted, as the algorithm requires.
    std::ranges::set_symmetric_difference(old.ends, now.ends, std::back_inserter(otherEnds));
    const RegionList& regions = model.baselines[*index].regions;
    for (uint32_t region = 0; region < regions.size(); ++region) {
        const auto isInside = [&](double end) { return RvcCorridorTransitionUtils::isStationOf(regions[region], end); };
        // Equal values are not enough to leave a region alone: an end that appeared or vanished
        // inside it changes the stations at which it is built.
        if (guids.contains(regions[region].stations.guid) || std::ranges::any_of(otherEnds, isInside))
            changed.push_back(region);
    }
    // The record must come before the marks below, since undo files the regions as they still are.
    // An empty list would stand for all regions there, so nothing is recorded when none changed.
    if (!changed.empty()) model.record(ChangeCode::baselineBuildState, {.baseline = *index, .regions = changed});
    for (const uint32_t region : changed)
        model.editRegion(*index, region)->build.inputChanged();
    // Done even when no region is affected, since the groups may differ in ways that change no
    // result.
    model.setTransitionGroupsForBaseline(baseline, std::move(groups));
    return changed;
}

/// What a table says about a group and what it drives.
static auto labelOf(const RvcCorridorTransitionGroup& group) {
    return std::tuple(nameInTable(group), group.saName, group.nameType, group.parameterAt(0), group.side());
}

RvcCorridorTransitionDataCodecCsv readTransitionTable(const RvcDbCorridor& corridor, const Guid& guid,
                                                      std::string_view file) {
    std::set<CxDbObjectId> assemblies; // each once: their subassemblies are asked for their parameters
    CxDbObjectIdArray subassemblies;
    const auto index = corridor.baselineIndexFromGuid(guid);
    // Without such a baseline the loop does not run. The table is still decoded, but with no
    // subassemblies to go by.
    for (uint32_t region = 0; index && region < corridor.regionCount(*index); ++region) {
        const CxDbObjectId id = *corridor.regionAssembly(*index, region);
        const auto assembly = open<RvcDbAssembly>(id, Access::read);
        if (assembly && assemblies.insert(id).second)
            std::ranges::copy(assembly->getSubassemblyIdsByGroup(), std::back_inserter(subassemblies));
    }
    RvcCorridorTransitionDataCodecCsv codec(subassemblies);
    codec.decode(file);
    // Several groups can share a label, and each extraction below uses up one entry. If two stored
    // groups and three in the table look alike, the first two take over the bindings in stored
    // order and the third gets none.
    std::multimap<decltype(labelOf({})), RegionBindings> known;
    for (const RvcCorridorTransitionGroup& group : corridor.getTransitionGroups(guid))
        known.emplace(labelOf(group), group.saByRegion);
    for (RvcCorridorTransitionGroup& group : codec.groups) {
        group.baseline = guid;
        if (auto stored = known.extract(labelOf(group))) group.saByRegion = std::move(stored.mapped());
    }
    return codec;
}

bool bindSubassembly(RvcCorridorTransitionGroup& group, const RvcDbCorridor& corridor, const Guid& baselineGuid,
                     const Guid& regionGuid, CxDbObjectId subassembly, RvcCorridorTransitionGroup::NameType nameType) {
    const auto index = corridor.baselineIndexFromGuid(baselineGuid);
    const auto picked = index ? corridor.regionIndexFromGuid(*index, regionGuid) : std::nullopt;
    const bool byCode = nameType == RvcCorridorTransitionGroup::NameType::code;
    const SubassemblyKey key = describeSubassembly(subassembly, byCode);
    // Everything that can fail is checked before the group is touched, so that it is unchanged
    // when this gives false.
    if (!picked || key.name.empty()) return false;
    group.baseline = baselineGuid;
    group.saName = key.name;
    group.nameType = nameType;
    // Earlier bindings would otherwise remain beside those of the picked subassembly.
    group.saByRegion.clear();

    const CorridorBaseline& baseline = *corridor.imp().baselineAt(*index);
    // The regions come as places in the baseline, but are bound by guid, which still holds when
    // places shift. A region without ids adds no binding.
    for (const auto& [region, ids] : propagateAcrossRegions(baseline, *picked, subassembly, byCode))
        for (const CxDbObjectId id : ids)
            group.saByRegion.emplace(baseline.regions[region].stations.guid, id);
    return true;
}

namespace RvcCorridorTransitionUtils {

bool isStationOf(const CorridorRegion& region, double end) {
    const double tolerance = CxGeContext::gTol.equalPoint;
    return RvcGeUtils::fuzzyGreaterThan(end, region.stations.range.start(), tolerance) &&
           RvcGeUtils::fuzzyLessThan(end, region.stations.range.end(), tolerance);
}

/// The stretch from the first start to the last end of transitions; none when no transition has an effect.
static std::optional<StationSpan> stretchOf(const RvcCorridorTransitionGroupVector& groups) {
    std::optional<StationSpan> whole;
    for (const RvcCorridorTransitionGroup& group : groups)
        for (const RvcCorridorTransition& transition : group.transitions) {
            if (!transition.isComplete()) continue;
            const StationSpan span = *transition.span();
            // Gaps are included: transitions from 100 to 200 and from 400 to 500 give 100 to 500.
            whole = whole ? StationSpan{std::min(whole->start, span.start), std::max(whole->end, span.end)} : span;
        }
    return whole;
}

ValuesByRegion evaluateGroupsAlongBaseline(const RvcDbCorridor& corridor, uint32_t index,
                                           const RvcCorridorTransitionGroupVector& groups) {
    const CorridorBaseline* baseline = corridor.imp().baselineAt(index);
    const std::optional<StationSpan> stretch = stretchOf(groups);
    if (!baseline || !stretch) return {};
    std::set<double> stations;
    // Stations outside the stretch are dropped, since no transition has an effect there. The set
    // keeps a station once when it is both a result and added by a user.
    const auto add = [&](double station) {
        if (stretch->covers(station)) stations.insert(station);
    };
    for (const AddedStation& added : baseline->addedStations.stations())
        add(added.station);
    std::vector<RegionRange> ranges = baseline->regionRanges();
    std::vector<PlanBox> spans;
    // `ranges[i]` and `regions[i]` are taken to be the same region, here and in the lookup below,
    // so `regionRanges` has to keep the order of the regions.
    for (size_t i = 0; i < ranges.size(); ++i) {
        // Results are sorted by station, so the walk can start near the stretch and stop at the
        // first station that it does not cover.
        const auto& results = baseline->regions[i].stationData();
        for (auto at = results.lower_bound(stretch->start - corridorTolerance);
             at != results.end() && stretch->covers(at->first); ++at)
            add(at->first);
        ranges[i].includesStart = true; // there the region has a result of its own
        spans.push_back({{ranges[i].start, 0}, {ranges[i].end, 0}});
        // Stations serve as x with y at 0. The margin keeps rounding from hiding a region whose
        // end lies at the station; a box too large does no harm, since `contains` decides.
        spans.back().expandBy(2 * corridorTolerance);
    }
    const PlanBoxTree tree(spans);
    // The tree only narrows the candidates. A station can give several regions, or none where it
    // falls in a gap.
    const auto regionsAt = [&](double station) {
        std::vector<Guid> regions;
        for (const size_t i : boxesTouching(tree, {{station, 0}, {station, 0}}))
            if (ranges[i].contains(station)) regions.push_back(baseline->regions[i].stations.guid);
        return regions;
    };
    return evaluateGroups(stations, true, regionsAt, groups);
}

ValuesByRegion evaluateBaseline(const RvcDbCorridor& corridor, uint32_t baseline) {
    const auto guid = corridor.getBaselineGuid(baseline);
    return guid ? evaluateGroupsAlongBaseline(corridor, baseline, corridor.getTransitionGroups(*guid))
                : ValuesByRegion();
}

bool isStationStateCurrent(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station,
                           const ValuesByRegion& values) {
    const CorridorRegion* record = corridor.imp().regionAt(baseline, region);
    const RvcRoadwayStateData* result = record ? record->dataAtStation(station) : nullptr;
    const auto there = record ? values.find(record->stations.guid) : values.end();
    // No values for the region, or no stored records at the station, counts as not current. This
    // also has to come before `there` is dereferenced.
    if (there == values.end() || !result || result->records().empty()) return false;
    const auto here = findStation(there->second, station);
    return here != there->second.end() && std::ranges::all_of(result->records(), [&](const auto& record) {
               RvcVantrelRoadwayParams overruled;
               // A subassembly without parameters from the run has nothing that transitions must
               // account for, and so does not make the station out of date.
               if (!record.second.copyParams(overruled, RvcSubassemblyData::ParamSource::run)) return true;
               const size_t count = overruled.paramCount(Usage::input);
               const auto own = here->second.find(record.second.subassemblyId());
               // The numbers of parameters are compared: with 3 overruled inputs, values for 3 or
               // more pass and values for 2 do not.
               return count == 0 || (own != here->second.end() && own->second.size() >= count);
           });
}

bool isRegionTransitionDataStale(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region) {
    const CorridorRegion* record = corridor.imp().regionAt(baseline, region);
    if (!record) return false;
    // Evaluated at the stations that the region has results for, so that each result below can
    // find its own station among the values.
    const std::vector<double> applied = record->StationMap::stations();
    const Guid& guid = record->stations.guid;
    const ValuesByRegion values{
        {guid, evaluateGroupsInRegion({applied.begin(), applied.end()}, guid,
                                      corridor.getTransitionGroups(*corridor.getBaselineGuid(baseline)))}};
    return std::ranges::any_of(record->stationData(), [&](const auto& entry) {
        // A single station is enough. Edits by hand count whatever the transitions say; without
        // them, only results with run parameters are compared. A region without results is not
        // stale.
        return record->hasStationEdits(entry.first) ||
               (entry.second.hasRunParameters() &&
                !isStationStateCurrent(corridor, baseline, region, entry.first, values));
    });
}

} // namespace RvcCorridorTransitionUtils
