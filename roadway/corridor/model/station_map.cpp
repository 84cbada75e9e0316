#include "roadway/corridor/model/station_map.h"

#include <cmath>

using StationMap = RvcImpCorridor::ROADWAY_STATE_DATA_AT_STATIONS;

std::vector<double> StationMap::stations() const {
    std::vector<double> stations;
    stations.reserve(data_.size());
    for (const auto& [station, data] : data_)
        stations.push_back(station);
    return stations;
}

const RvcRoadwayStateData* StationMap::dataAtStation(double station, double tolerance) const {
    const auto found = findStation(data_, station, tolerance > 0 ? tolerance : corridorTolerance);
    return found == data_.end() ? nullptr : &found->second;
}

RvcRoadwayStateData* StationMap::dataAtStationForWrite(double station) {
    return const_cast<RvcRoadwayStateData*>(dataAtStation(station));
}

RvcRoadwayStateData& StationMap::setDataAtStation(double station, RvcRoadwayStateData data) {
    removeDataAtStation(station);
    return data_.emplace(station, std::move(data)).first->second;
}

bool StationMap::removeDataAtStation(double station) {
    bool removed = false;
    for (auto found = findStation(data_, station); found != data_.end(); found = findStation(data_, station)) {
        data_.erase(found);
        removed = true;
    }
    return removed;
}

void StationMap::trimStationData(const StationSpan& span) {
    data_.erase(data_.begin(), data_.lower_bound(span.start));
    data_.erase(data_.upper_bound(span.end), data_.end());
}

void StationMap::updateForStations(std::set<double>& stations, bool allEdited) {
    for (auto entry = data_.begin(); entry != data_.end();) {
        auto& [station, data] = *entry;
        const auto wanted = findStation(stations, station);
        if (wanted == stations.end() || !(allEdited || data.isMarked() || data.hasRunParameters())) {
            entry = data_.erase(entry);
            continue;
        }
        stations.erase(wanted);
        stations.insert(station);
        if (!allEdited && !data.isMarked()) data.resetAllRecords();
        ++entry;
    }
}

void StationMap::fields(FieldList& file) {
    const uint32_t count = file.count(data_.size());
    if (!file.reading()) {
        for (auto& [station, data] : data_) {
            file.value(station);
            data.fields(file);
        }
        return;
    }
    data_.clear();
    for (uint32_t i = 0; i < count; ++i) {
        double station = 0;
        RvcRoadwayStateData data;
        file.value(station);
        data.fields(file);
        if (!std::isfinite(station)) file.fail(Crvx::eDamaged);
        if (!file) return;
        if (findStation(data_, station) == data_.end()) data_.emplace_hint(data_.end(), station, std::move(data));
    }
}
