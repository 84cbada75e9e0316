#include "roadway/corridor/model/baseline_transitions.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/path_boxes.h"
#include "roadway/assembly/assembly.h"
#include "roadway/common/equal_ends.h"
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
        const uint32_t index = number++;
        const auto span = intersectRanges({region.stations.range.start(), region.stations.range.end()}, whole);
        const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
        if (!span || !assembly) continue;
        table[region.stations.guid] = {index, *span, region.assemblyId, assembly->getSubassemblyIdsByGroup()};
    }
    return table;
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

/// Groups from a table have no bindings, and get none by themselves before one of their transitions is complete. But
/// only to a group that drives something people can add transitions.
void bindUnfinishedGroups(RvcDbCorridor& corridor, const Guid& baseline) {
    const RvcCorridorTransitionGroupVector& stored = corridor.getTransitionGroups(baseline);
    if (std::ranges::none_of(stored, [](auto& group) { return group.saByRegion.empty(); })) return;
    const RvcCorridorTransitionEvaluator evaluator(collectBaselineRegionTable(corridor, baseline));
    RvcCorridorTransitionGroupVector groups = stored;
    bool isBound = false;
    for (RvcCorridorTransitionGroup& group : groups)
        isBound |= group.saByRegion.empty() && evaluator.bindTransitionGroupRegions(group);
    if (isBound) corridor.imp().setTransitionGroupsForBaseline(baseline, std::move(groups));
}

} // namespace

std::optional<std::vector<uint32_t>> storeTransitionGroups(RvcDbCorridor& corridor, const Guid& baseline,
                                                           RvcCorridorTransitionGroupVector groups) {
    corridor.assertWriteEnabled(false);
    RvcImpCorridor& model = corridor.imp();
    const auto index = model.baselineIndexFromGuid(baseline);
    if (!index) return {};
    std::vector<uint32_t> changed;
    if (groups == corridor.getTransitionGroups(baseline)) return changed;
    model.record(ChangeCode::baselineBuildState, {.baseline = *index});
    model.refreshBaselineTransitionGroups(*index); // undo takes away what a rebuild has bound, but not its results
    const EqualEnds alike(corridor.getTransitionGroups(baseline), groups);
    const DrivenResults old(corridor, *index, alike.between(corridor.getTransitionGroups(baseline)));
    model.setTransitionGroupsForBaseline(baseline, std::move(groups));
    model.refreshBaselineTransitionGroups(*index);
    bindUnfinishedGroups(corridor, baseline);

    const DrivenResults now(corridor, *index, alike.between(corridor.getTransitionGroups(baseline)));
    const auto guids = RvcCorridorTransitionUtils::compareEvaluations(old.values, now.values).regions();
    std::vector<double> otherEnds;
    std::ranges::set_symmetric_difference(old.ends, now.ends, std::back_inserter(otherEnds));
    std::vector<CorridorRegion>& regions = model.baselines[*index].regions;
    for (uint32_t region = 0; region < regions.size(); ++region) {
        const auto isInside = [&](double end) { return RvcCorridorTransitionUtils::isStationOf(regions[region], end); };
        if (!guids.contains(regions[region].stations.guid) && std::ranges::none_of(otherEnds, isInside)) continue;
        regions[region].build.inputChanged();
        changed.push_back(region);
    }
    return changed;
}

/// What a table says about a group and what it drives.
static auto labelOf(const RvcCorridorTransitionGroup& group) {
    return std::tuple(group.name, group.saName, group.nameType, group.parameterAt(0), group.side());
}

RvcCorridorTransitionDataCodecCsv readTransitionTable(const RvcDbCorridor& corridor, const Guid& guid,
                                                      std::string_view file) {
    std::set<CxDbObjectId> assemblies; // each once: their subassemblies are asked for their parameters
    CxDbObjectIdArray subassemblies;
    const auto index = corridor.baselineIndexFromGuid(guid);
    for (uint32_t region = 0; index && region < corridor.regionCount(*index); ++region) {
        const CxDbObjectId id = *corridor.regionAssembly(*index, region);
        const auto assembly = open<RvcDbAssembly>(id, Access::read);
        if (assembly && assemblies.insert(id).second)
            std::ranges::copy(assembly->getSubassemblyIdsByGroup(), std::back_inserter(subassemblies));
    }
    RvcCorridorTransitionDataCodecCsv codec(subassemblies);
    codec.decode(file);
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
    if (!picked || key.name.empty()) return false;
    group.baseline = baselineGuid;
    group.saName = key.name;
    group.nameType = nameType;
    group.saByRegion.clear();

    const CorridorBaseline& baseline = *corridor.imp().baselineAt(*index);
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

std::set<double> baselineStations(const RvcDbCorridor& corridor, uint32_t index) {
    std::set<double> stations;
    const CorridorBaseline* baseline = corridor.imp().baselineAt(index);
    if (!baseline) return stations;
    for (const CorridorRegion& region : baseline->regions)
        for (const auto& [station, result] : region.stationData())
            stations.insert(station);
    for (const AddedStation& added :
         corridor.getBaselineAdditionalStations(index).value_or(std::vector<AddedStation>()))
        stations.insert(added.station);
    return stations;
}

ValuesByRegion evaluateGroupsAlongBaseline(const RvcDbCorridor& corridor, uint32_t index,
                                           const RvcCorridorTransitionGroupVector& groups) {
    const CorridorBaseline* baseline = corridor.imp().baselineAt(index);
    if (!baseline || groups.empty()) return {};
    std::vector<RegionRange> ranges = baseline->regionRanges();
    std::vector<PlanBox> spans;
    for (RegionRange& range : ranges) {
        range.includesStart = true; // there the region has a result of its own
        spans.push_back({{range.start, 0}, {range.end, 0}});
        spans.back().expandBy(2 * corridorTolerance);
    }
    const PlanBoxTree tree(spans);
    const auto regionsAt = [&](double station) {
        std::vector<Guid> regions;
        for (const size_t i : boxesTouching(tree, {{station, 0}, {station, 0}}))
            if (ranges[i].contains(station)) regions.push_back(baseline->regions[i].stations.guid);
        return regions;
    };
    return evaluateGroups(baselineStations(corridor, index), true, regionsAt, groups);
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
    if (there == values.end() || !result || result->records().empty()) return false;
    const auto here = findStation(there->second, station);
    return here != there->second.end() && std::ranges::all_of(result->records(), [&](const auto& record) {
               RvcVantrelRoadwayParams overruled;
               if (!record.second.copyParams(overruled, RvcSubassemblyData::ParamSource::run)) return true;
               const size_t count = overruled.paramCount(Usage::input);
               const auto own = here->second.find(record.second.subassemblyId());
               return count == 0 || (own != here->second.end() && own->second.size() >= count);
           });
}

bool isRegionTransitionDataStale(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region) {
    const CorridorRegion* record = corridor.imp().regionAt(baseline, region);
    if (!record) return false;
    const std::vector<double> applied = record->StationMap::stations();
    const Guid& guid = record->stations.guid;
    const ValuesByRegion values{
        {guid, evaluateGroupsInRegion({applied.begin(), applied.end()}, guid,
                                      corridor.getTransitionGroups(*corridor.getBaselineGuid(baseline)))}};
    return std::ranges::any_of(record->stationData(), [&](const auto& entry) {
        return record->hasStationEdits(entry.first) ||
               (entry.second.hasRunParameters() &&
                !isStationStateCurrent(corridor, baseline, region, entry.first, values));
    });
}

} // namespace RvcCorridorTransitionUtils
