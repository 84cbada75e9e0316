#include "roadway/corridor/model/station_map.h"

#include <atomic>
#include <cmath>

std::vector<double> StationMap::stations() const {
    std::vector<double> stations;
    stations.reserve(data_.size());
    for (const auto& [station, data] : data_)
        stations.push_back(station);
    return stations;
}

const std::vector<double>& StationMap::stationsWithEntries() const {
    auto& known = findings_.stationsWithEntries;
    if (known) return *known;
    known.emplace();
    for (const auto& [station, result] : data_)
        if (result.hasEntries()) known->push_back(station);
    return *known;
}

uint64_t StationMap::stamp() const {
    static std::atomic<uint64_t> last = 0;
    if (findings_.stamp == 0) findings_.stamp = ++last;
    return findings_.stamp;
}

const RvcRoadwayStateData* StationMap::dataAtStation(double station, double tolerance) const {
    const auto found = findStation(data_, station, tolerance > 0 ? tolerance : corridorTolerance);
    return found == data_.end() ? nullptr : &found->second;
}

RvcRoadwayStateData* StationMap::dataAtStationForWrite(double station) {
    const auto found = findStation(write(), station);
    return found == data_.end() ? nullptr : &found->second;
}

RvcRoadwayStateData& StationMap::setDataAtStation(double station, RvcRoadwayStateData data) {
    removeDataAtStation(station);
    return write().emplace(station, std::move(data)).first->second;
}

bool StationMap::removeDataAtStation(double station) {
    bool removed = false;
    for (auto found = findStation(data_, station); found != data_.end(); found = findStation(data_, station)) {
        write().erase(found);
        removed = true;
    }
    return removed;
}

void StationMap::updateForStations(const std::set<double>& stations) {
    std::erase_if(write(), [&](const auto& entry) { return findStation(stations, entry.first) == stations.end(); });
}

void StationMap::clearComputed() {
    std::erase_if(write(), [](auto& entry) { return !entry.second.hasEntries(); });
    for (auto& [station, data] : data_)
        if (!data.isMarked()) data.resetAllRecords();
}

void StationMap::fileResults(FieldList& file, StationData& results) {
    const uint32_t count = file.count(results.size());
    if (!file.reading()) {
        for (auto& [station, data] : results) {
            file.value(station);
            data.fields(file);
        }
        return;
    }
    results.clear();
    for (uint32_t i = 0; i < count; ++i) {
        double station = 0;
        RvcRoadwayStateData data;
        file.value(station);
        data.fields(file);
        if (!std::isfinite(station)) file.fail(Crvx::eDamaged);
        if (!file) return;
        results.emplace_hint(results.end(), station, std::move(data));
    }
}
