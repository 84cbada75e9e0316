#include "roadway/corridor/model/baseline_transitions.h"

#include "platform/land/alignment.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"

RvcCorridorRegionTable collectBaselineRegionTable(const RvcDbCorridor& corridor, const Guid& guid) {
    RvcCorridorRegionTable table;
    const auto index = corridor.baselineIndexFromGuid(guid);
    const CorridorBaseline* baseline = index ? corridor.imp().baselineAt(*index) : nullptr;
    if (!baseline) return table;
    const auto alignment = open<RvcDbAlignment>(baseline->alignmentId, Access::read);
    if (!alignment) return table;
    const StationSpan whole{alignment->startStation(), alignment->endStation()};
    for (uint32_t i = 0; i < baseline->regions.size(); ++i) {
        const CorridorRegion& region = baseline->regions[i];
        const auto span = intersectRanges({region.stations.range.start(), region.stations.range.end()}, whole);
        const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
        if (!span || !assembly) continue;
        table[region.stations.guid] = {i, *span, region.assemblyId, assembly->getSubassemblyIdsByGroup()};
    }
    return table;
}

namespace RvcCorridorTransitionUtils {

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

RvcCorridorTransitionStationValues evaluateGroupsAlongBaseline(const RvcDbCorridor& corridor, uint32_t baseline,
                                                               const RvcCorridorRegionTable& regions,
                                                               const RvcCorridorTransitionGroupVector& groups) {
    const auto regionAt = [&](double station) {
        const auto* region = regionAtStation(station, regions);
        return region ? region->first : Guid();
    };
    return evaluateGroups(baselineStations(corridor, baseline), true, regionAt, groups);
}

RvcCorridorTransitionStationValues evaluateBaseline(const RvcDbCorridor& corridor, uint32_t baseline) {
    const auto guid = corridor.getBaselineGuid(baseline);
    if (!guid) return {};
    return evaluateGroupsAlongBaseline(corridor, baseline, collectBaselineRegionTable(corridor, *guid),
                                       corridor.getTransitionGroups(*guid));
}

bool isStationStateCurrent(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station,
                           const RvcCorridorTransitionStationValues& values) {
    const auto there = values.find(station);
    const CorridorRegion* record = corridor.imp().regionAt(baseline, region);
    const RvcRoadwayStateData* result = record ? record->dataAtStation(station) : nullptr;
    if (there == values.end() || !result || result->records().empty()) return false;
    for (const auto& [reference, section] : result->records()) {
        RvcVantrelRoadwayParams overruled;
        if (!section.copyParams(overruled, RvcSubassemblyData::ParamSource::run)) continue;
        const size_t count = overruled.paramCount(Usage::input);
        const auto own = there->second.find(section.subassemblyId());
        if (count && (own == there->second.end() || own->second.size() < count)) return false;
    }
    return true;
}

} // namespace RvcCorridorTransitionUtils
