// What a corridor keeps for its stations: questions about all of it, and edits of whole results, with undo.

#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/region_queries.h"
#include "roadway/corridor/model/result_places.h"

#include <algorithm>

using Scope = RvcDbCorridor::ResultScope;

namespace {

const CorridorRegion& regionOf(const RvcDbCorridor& corridor, const ChangeKeys& place) {
    return *corridor.imp().regionAt(place.baseline, place.region);
}

/// The regions in the scope, as places without a station.
std::vector<ChangeKeys> regionsIn(const RvcDbCorridor& corridor, const Scope& scope) {
    std::vector<ChangeKeys> regions;
    const auto& baselines = readable(corridor).baselines;
    for (uint32_t b = 0; b < baselines.size(); ++b)
        for (uint32_t r = 0; r < baselines[b].regions.size() && scope.baseline.value_or(b) == b; ++r)
            if (scope.region.value_or(r) == r) regions.push_back({b, r});
    return regions;
}

/// Clears the results in the scope that need it, and leaves the others alone.
template <class Needs, class Clear>
void clearIn(RvcDbCorridor& corridor, ChangeCode code, const Scope& scope, Needs needs, Clear clear) {
    corridor.imp().changeTogether([&] {
        for (const ChangeKeys& each : regionsIn(corridor, scope)) {
            if (scope.station || regionOf(corridor, each).entriesAway.empty()) continue;
            corridor.recordChange(ChangeCode::baselineBuildState,
                                  {.baseline = each.baseline, .regions = {each.region}});
            for (auto& [station, result] : corridor.imp().editRegion(each.baseline, each.region)->entriesAway)
                clear(result);
        }
        for (const ChangeKeys& place : placesIn(corridor, scope)) {
            if (!std::invoke(needs, regionOf(corridor, place).dataAtStation(place.station))) continue;
            corridor.recordChange(code, place);
            clear(*corridor.imp().editRegion(place.baseline, place.region)->dataAtStationForWrite(place.station));
            corridor.imp().regionChanged(place.baseline, place.region);
        }
    });
}

RvcRoadwayStateData::Flag stored(RvcDbCorridor::StationFlag flag) {
    return flag == RvcDbCorridor::StationFlag::usesRunParams ? RvcRoadwayStateData::usesRunParams
                                                             : RvcRoadwayStateData::keepsMarked;
}

template <class Clear> void forEachRecord(RvcRoadwayStateData& result, CxDbObjectId only, Clear clear) {
    for (const CxDbObjectId id : result.getKeyedSubassemblyIds())
        if (only.isNull() || id == only) clear(*result.getSubassemblyData(id));
}

} // namespace

std::vector<ChangeKeys> placesIn(const RvcDbCorridor& corridor, const Scope& scope) {
    std::vector<ChangeKeys> places;
    for (const ChangeKeys& each : regionsIn(corridor, scope)) {
        const CorridorRegion& region = regionOf(corridor, each);
        if (!scope.station)
            for (const auto& [station, result] : region.stationData())
                places.push_back({each.baseline, each.region, station});
        else if (region.dataAtStation(*scope.station) &&
                 (scope.region || !corridor.imp().baselines[each.baseline].isBehindAnother(each.region, scope.station)))
            places.push_back({each.baseline, each.region, *scope.station});
    }
    return places;
}

// ---- Marks: what was changed by hand

bool RvcDbCorridor::isMarked(const ResultScope& scope) const {
    return std::ranges::any_of(placesIn(*this, scope), [&](const ChangeKeys& place) {
        return regionOf(*this, place).hasStationEdits(place.station);
    });
}

std::vector<double> RvcDbCorridor::getMarkedStations(uint32_t baseline) const {
    std::set<double> stations;
    for (const ChangeKeys& place : placesIn(*this, {.baseline = baseline}))
        if (regionOf(*this, place).hasStationEdits(place.station)) stations.insert(place.station);
    return {stations.begin(), stations.end()};
}

void RvcDbCorridor::clearMarks(const ResultScope& scope) {
    clearIn(*this, ChangeCode::marksCleared, scope, &RvcRoadwayStateData::isMarked, [&](RvcRoadwayStateData& result) {
        if (scope.subassembly.isNull()) {
            result.set(RvcRoadwayStateData::edited, false);
            result.set(RvcRoadwayStateData::lacksSubassembly, false);
        }
        forEachRecord(result, scope.subassembly, [](RvcSubassemblyData& record) { record.clearMarks(); });
    });
}

// ---- Parameters that are overruled

std::map<double, bool> RvcDbCorridor::getOverriddenStations(uint32_t baseline) const {
    std::map<double, bool> stations;
    for (const ChangeKeys& place : placesIn(*this, {.baseline = baseline})) {
        const RvcRoadwayStateData& result = *regionOf(*this, place).dataAtStation(place.station);
        if (result.hasEnteredParameters())
            stations.emplace(place.station, result.has(RvcRoadwayStateData::usesRunParams));
    }
    return stations;
}

void RvcDbCorridor::clearOverrides(const ResultScope& scope) {
    clearIn(*this, ChangeCode::overridesCleared, scope, &RvcRoadwayStateData::hasEnteredParameters,
            [&](RvcRoadwayStateData& result) {
                forEachRecord(result, scope.subassembly, [](RvcSubassemblyData& record) { record.clearParams(true); });
                result.set(RvcRoadwayStateData::hasNewParams);
                if (scope.station || result.hasEnteredParameters()) return; // a range goes on around one station
                result.set(RvcRoadwayStateData::holdsAhead, false);
                result.set(RvcRoadwayStateData::holdsBack, false);
            });
}

// ---- Whole results

bool RvcDbCorridor::hasStationFlag(uint32_t baseline, double station, StationFlag flag) const {
    const auto places = placesIn(*this, {.baseline = baseline, .station = station});
    return !places.empty() && std::ranges::all_of(places, [&](const ChangeKeys& place) {
        return regionOf(*this, place).dataAtStation(station)->has(stored(flag));
    });
}

void RvcDbCorridor::setStationFlag(uint32_t baseline, double station, StationFlag flag, bool on) {
    auto places = placesIn(*this, {.baseline = baseline, .station = station});
    std::erase_if(places, [&](const ChangeKeys& place) {
        return regionOf(*this, place).dataAtStation(station)->has(stored(flag)) == on;
    });
    for (const ChangeKeys& place : places) {
        recordChange(flag == StationFlag::usesRunParams ? ChangeCode::stationUsesRunParams
                                                        : ChangeCode::stationKeepsMarked,
                     place);
        imp().editRegion(baseline, place.region)->dataAtStationForWrite(station)->set(stored(flag), on);
        imp().regionChanged(baseline, place.region);
    }
}

bool RvcDbCorridor::storeStateDataAtStation(uint32_t baseline, double station, const RvcRoadwayStateData& result,
                                            std::optional<uint32_t> hint) {
    const auto* record = readable(*this).baselineAt(baseline);
    if (!record) return false;
    const auto isIn = [&](const RegionRange& range) { return range.covers(station, CxGeContext::gTol.equalPoint); };
    const std::vector<RegionRange> ranges = record->regionRanges();
    auto found = hint && *hint < ranges.size() ? ranges.begin() + *hint : ranges.end();
    if (found == ranges.end() || !isIn(*found)) found = std::ranges::find_if(ranges, isIn);
    if (found == ranges.end()) return false;
    const auto region = static_cast<uint32_t>(found - ranges.begin());
    recordChange(ChangeCode::stationDataStored, {baseline, region, station});
    imp().editRegion(baseline, region)->putStationData(station, result);
    imp().resultChanged(baseline, region);
    return true;
}

bool RvcDbCorridor::moveStateDataToRegion(uint32_t baseline, uint32_t from, uint32_t to, double station) {
    if (from == to || regionIndexAtStation(baseline, station) != to) return false;
    CorridorRegion* source = imp().editRegion(baseline, from);
    const RvcRoadwayStateData* result = source ? source->dataAtStation(station) : nullptr;
    if (!result) return false;
    for (const uint32_t region : {to, from})
        recordChange(ChangeCode::stationDataStored, {baseline, region, station});
    imp().editRegion(baseline, to)->putStationData(station, *result);
    source->removeStationData(station);
    for (const uint32_t region : {to, from})
        imp().resultChanged(baseline, region);
    return true;
}

// ---- Codes and offset baselines

bool RvcDbCorridor::usesCode(ElementKind kind, std::string_view code) const {
    const auto hasCode = [&](const RvcSubassemblyData& record) {
        switch (kind) {
        case ElementKind::point: return record.hasPointWithCode(code);
        case ElementKind::link: return record.hasLinkWithCode(code);
        case ElementKind::shape: return record.hasShapeWithCode(code);
        }
        return false;
    };
    return std::ranges::any_of(placesIn(*this, {}), [&](const ChangeKeys& place) {
        const auto& records = regionOf(*this, place).dataAtStation(place.station)->records();
        return std::ranges::any_of(records, [&](auto& entry) { return hasCode(entry.second); });
    });
}

std::map<CxDbObjectId, std::vector<uint32_t>> RvcImpCorridor::collectUncoded(ElementKind kind) const {
    const auto uncodedOf = [&](const RvcRoadwayStateData& result) {
        switch (kind) {
        case ElementKind::point: return result.collectUncodedPoints();
        case ElementKind::link: return result.collectUncodedLinks();
        case ElementKind::shape: return result.collectUncodedShapes();
        }
        return RvcRoadwayStateData::ElementsBySubassembly();
    };
    RvcRoadwayStateData::ElementsBySubassembly all;
    for (const CorridorBaseline& baseline : baselines)
        for (const CorridorRegion& region : baseline.regions)
            for (const auto& [station, result] : region.stationData())
                all.merge(uncodedOf(result));
    return all;
}

std::optional<std::string> RvcDbCorridor::offsetNameAtStationForAlignment(uint32_t baseline, double station,
                                                                          CxDbObjectId alignment) const {
    const auto region = regionIndexAtStation(baseline, station);
    return region ? findRegionOffsetBaselineNameByAlignment(*this, baseline, *region, alignment) : std::nullopt;
}

std::vector<FeatureLineOwner> RvcDbCorridor::getOffsetBaselineKeysAtStation(uint32_t baseline, double station) const {
    const auto places = placesIn(*this, {.baseline = baseline, .station = station});
    std::vector<FeatureLineOwner> owners;
    if (places.empty()) return owners;
    for (const auto& lines : imp().baselines[baseline].featureLines)
        if (!lines.owner.isMain && std::ranges::any_of(places, [&](const ChangeKeys& place) {
                const auto& assembly = regionOf(*this, place).dataAtStation(station)->getAssemblyData();
                return assembly.getOffsetBaselineByGuid(lines.owner.guid);
            }))
            owners.push_back(lines.owner);
    return owners;
}

std::vector<std::string> RvcDbCorridor::getFeatureLineCodesAtStation(uint32_t baseline, double station) const {
    const auto* record = readable(*this).baselineAt(baseline);
    std::vector<std::string> codes;
    if (!record || record->regions.empty()) return codes;
    for (const auto& lines : record->featureLines)
        if (lines.owner.isMain)
            for (const auto& [code, line] : lines.linesByCode)
                codes.push_back(code);
    if (record->regions.size() == 1) return codes;

    const auto places = placesIn(*this, {.baseline = baseline, .station = station});
    std::erase_if(codes, [&](const std::string& code) {
        return std::ranges::none_of(places, [&](const ChangeKeys& place) {
            return regionOf(*this, place).dataAtStation(station)->anyPointHasCode(code);
        });
    });
    return codes;
}
