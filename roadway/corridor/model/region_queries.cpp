#include "roadway/corridor/model/region_queries.h"

#include "platform/entities/references.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/result_places.h"

#include <algorithm>

bool isStationInRegion(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station) {
    const CorridorBaseline* line = corridor.imp().baselineAt(baseline);
    return line && region < line->regions.size() && line->regionRanges()[region].contains(station);
}

std::map<Guid, double> filterStationsInRegion(const RvcDbCorridor& corridor, uint32_t baseline,
                                              const std::map<Guid, uint32_t>& regions,
                                              const std::map<Guid, double>& stations) {
    std::map<Guid, double> inside;
    for (const auto& [key, station] : stations) {
        const auto region = regions.find(key);
        if (region != regions.end() && isStationInRegion(corridor, baseline, region->second, station))
            inside.emplace(key, station);
    }
    return inside;
}

std::vector<bool> getBaselineEntryFlags(const RvcDbCorridor& corridor, uint32_t baseline) {
    std::vector<bool> flags;
    const CorridorBaseline* line = corridor.imp().baselineAt(baseline);
    if (!line) return flags;
    for (const auto* all : {&corridor.imp().stationRecords, &corridor.imp().singleStationRecords}) {
        const auto records = all->find(line->alignmentId);
        if (records == all->end()) continue;
        for (const auto& [station, record] : records->second)
            flags.push_back(!record.bendsSlopeOnly);
    }
    return flags;
}

std::optional<BuildState> baselineBuildStateAt(const RvcDbCorridor& corridor, uint32_t index) {
    const CorridorBaseline* baseline = corridor.imp().baselineAt(index);
    if (!baseline) return {};
    const SourceState source = sourceState(corridor);
    if (source == SourceState::none) return baseline->buildState();
    return source == SourceState::current ? BuildState::upToDate : BuildState::outOfDate;
}

std::optional<std::string> findRegionOffsetBaselineNameByAlignment(const RvcDbCorridor& corridor, uint32_t baseline,
                                                                   uint32_t region, CxDbObjectId alignment) {
    const CorridorRegion* record = corridor.imp().regionAt(baseline, region);
    if (!record || alignment.isNull()) return {};
    for (const std::string& name : record->offsetBaselineNames())
        if (record->findOffsetBaseline(name)->offsetAlignmentId == alignment) return name;
    return {};
}

bool isStationFreeOfStationRecords(const RvcDbCorridor& corridor, CxDbObjectId alignment, double station) {
    return corridor.imp().findAlignmentRanges(alignment, station).empty();
}

namespace {

const CorridorRegion* regionHolding(const RvcDbCorridor& corridor, uint32_t baseline, double station) {
    const auto region = corridor.regionIndexAtStation(baseline, station);
    return region ? corridor.imp().regionAt(baseline, *region) : nullptr;
}

/// The next result of a region. None: the station has a result of its own, or lies behind the last one.
const StationMap::StationData::value_type* nextResult(const CorridorRegion* region, double station) {
    if (!region || region->dataAtStation(station)) return nullptr;
    const auto next = region->stationData().upper_bound(station);
    return next == region->stationData().end() ? nullptr : &*next;
}

} // namespace

bool stationHasFlaggedSubassembly(const RvcDbCorridor& corridor, uint32_t baseline, double station) {
    return std::ranges::any_of(
        placesIn(corridor, {.baseline = baseline, .station = station}), [&](const ChangeKeys& place) {
            return corridor.imp().regionAt(place.baseline, place.region)->dataAtStation(station)->hasRunParameters();
        });
}

bool nextStationHasFlaggedSubassembly(const RvcDbCorridor& corridor, uint32_t baseline, double station) {
    const auto* next = nextResult(regionHolding(corridor, baseline, station), station);
    return next && next->second.has(RvcRoadwayStateData::usesRunParams) && next->second.hasRunParameters();
}

bool nextStationHasSubassemblyError(const RvcDbCorridor& corridor, uint32_t baseline, double station) {
    const CorridorRegion* region = regionHolding(corridor, baseline, station);
    const auto* next = nextResult(region, station);
    return next && next->second.has(RvcRoadwayStateData::keepsMarked) && region->hasStationEdits(next->first);
}
