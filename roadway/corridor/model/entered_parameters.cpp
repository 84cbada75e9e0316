#include "roadway/corridor/model/entered_parameters.h"

#include <cmath>

namespace {

using Results = StationMap::StationData;

/// The next result of a region before a station or behind it; null: it has none there.
const Results::value_type* nextIn(const CorridorRegion& region, double station, RangeEnd side) {
    const Results& results = region.stationData();
    if (side == RangeEnd::end) {
        const auto behind = results.upper_bound(station);
        return behind == results.end() ? nullptr : &*behind;
    }
    const auto here = results.lower_bound(station);
    return here == results.begin() ? nullptr : &*std::prev(here);
}

/// What was entered at the next result on one side, also where that belongs to another region.
ParamsBySubassembly enteredBeside(const CorridorBaseline& baseline, const CorridorRegion& region, double station,
                                  RangeEnd side) {
    const Results::value_type* nearest = nextIn(region, station, side);
    if (!nearest)
        for (const CorridorRegion& other : baseline.regions) {
            const auto* next = nextIn(other, station, side);
            if (next && (!nearest || std::abs(next->first - station) < std::abs(nearest->first - station)))
                nearest = next;
        }
    const bool holds = nearest && nearest->second.has(RvcRoadwayStateData::usesRunParams);
    return holds ? enteredParameters(nearest->second) : ParamsBySubassembly();
}

/// The values that two sets have alike.
RvcVantrelRoadwayParams alikeIn(const RvcVantrelRoadwayParams& some, const RvcVantrelRoadwayParams& others) {
    RvcVantrelRoadwayParams alike = some;
    for (const ParamKind kind : {ParamKind::boolean, ParamKind::integer, ParamKind::real, ParamKind::text})
        for (const auto& [name, value] : some.map(kind).values())
            if (const auto* other = others.findParam(name, kind); !other || *other != value)
                alike.deleteParam(name, kind);
    return alike;
}

} // namespace

ParamsBySubassembly enteredParameters(const RvcRoadwayStateData& result) {
    ParamsBySubassembly all;
    for (const auto& [subassembly, record] : result.records()) {
        if (!record.hasEnteredParams()) continue;
        RvcSubassemblyData entered = record;
        entered.clearDrivenParams();
        entered.copyParams(all[subassembly.id()], RvcSubassemblyData::ParamSource::run);
    }
    return all;
}

ParamsBySubassembly enteredAround(const CorridorBaseline& baseline, const CorridorRegion& region, double station) {
    ParamsBySubassembly alike;
    const ParamsBySubassembly before = enteredBeside(baseline, region, station, RangeEnd::start);
    if (before.empty()) return alike;
    const ParamsBySubassembly behind = enteredBeside(baseline, region, station, RangeEnd::end);
    for (const auto& [subassembly, params] : before) {
        const auto other = behind.find(subassembly);
        if (other == behind.end()) continue;
        if (auto both = alikeIn(params, other->second); !both.isEmpty()) alike.emplace(subassembly, std::move(both));
    }
    return alike;
}

void enterAsAround(const CorridorBaseline& baseline, CorridorRegion& region, double station) {
    if (region.dataAtStation(station)) return;
    const ParamsBySubassembly entered = enteredAround(baseline, region, station);
    if (entered.empty()) return;
    RvcRoadwayStateData result;
    result.setAssemblyData(region.assemblyData);
    for (const auto& [subassembly, params] : entered)
        result.provideSubassemblyData(subassembly).setParams(params, Usage::both, Usage::both, true);
    region.setDataAtStation(station, std::move(result));
}
