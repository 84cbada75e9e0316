#include "roadway/corridor/model/added_stations.h"

#include "platform/land/alignment.h"
#include "platform/math/fuzzy.h"

#include <algorithm>

namespace {
bool isSame(double a, double b) { return RvcGeUtils::fuzzyEqual(a, b, corridorTolerance); }
} // namespace

void AddedStation::fields(FieldList& file) {
    file.value(station);
    file.value(description);
}

void sortAddedStations(std::vector<AddedStation>& stations) {
    std::ranges::stable_sort(stations, {}, &AddedStation::station);
    const auto isRepeated = [](const AddedStation& a, const AddedStation& b) {
        return RvcGeUtils::fuzzyEqual(a.station, b.station, CxGeContext::gTol.equalPoint) &&
               a.description == b.description;
    };
    stations.erase(std::unique(stations.begin(), stations.end(), isRepeated), stations.end());
}

std::vector<AddedStation> RvcHAStationRefCollection::getStations() const {
    std::vector<AddedStation> stations;
    for (const Place& place : places_)
        stations.push_back({place.reference->station(), place.description});
    return stations;
}

void RvcHAStationRefCollection::setStations(const std::vector<AddedStation>& stations, CxDbObjectId alignment) {
    if (kind_ == StationReferenceKind::geometryLocations) {
        merge(stations, alignment);
        return;
    }
    places_.clear();
    for (const AddedStation& each : stations)
        places_.push_back({makeStationReference(kind_, each.station, alignment), each.description});
}

void RvcHAStationRefCollection::merge(const std::vector<AddedStation>& stations, CxDbObjectId alignment) {
    for (const AddedStation& each : stations) {
        const auto known = std::ranges::find_if(
            places_, [&](const Place& place) { return isSame(place.reference->station(), each.station); });
        if (known != places_.end())
            known->description = each.description;
        else
            places_.push_back({makeStationReference(kind_, each.station, alignment), each.description});
    }
    std::vector<Guid> released;
    std::erase_if(places_, [&](const Place& place) {
        const double station = place.reference->station();
        if (std::ranges::any_of(stations, [&](auto& each) { return isSame(station, each.station); })) return false;
        released.push_back(place.reference->locationKey());
        return true;
    });
    releaseGeometryLocations(alignment, released);
}

void RvcHAStationRefCollection::convert(StationReferenceKind kind, CxDbObjectId alignment) {
    kind_ = kind;
    for (Place& place : places_)
        place.reference = makeStationReference(kind, place.reference->station(), alignment);
}

void RvcHAStationRefCollection::collectLocationKeys(std::vector<Guid>& keys) const {
    for (const Place& place : places_)
        if (const Guid key = place.reference->locationKey(); !key.isNull()) keys.push_back(key);
}

void RvcHAStationRefCollection::updateFromAlignment(const RvcDbAlignment& alignment) {
    for (Place& place : places_)
        place.reference->follow(alignment);
}

void RvcHAStationRefCollection::fields(FieldList& file, bool withoutDescriptions) {
    const auto filePlace = [&](Place& place) {
        place.reference->fields(file);
        if (!withoutDescriptions) file.value(place.description);
    };
    const uint32_t count = file.count(places_.size());
    if (!file.reading()) {
        std::ranges::for_each(places_, filePlace);
        return;
    }
    places_.clear();
    for (uint32_t i = 0; i < count; ++i) {
        Place place{makeStationReference(kind_, 0, {}), {}};
        filePlace(place);
        if (!file) return;
        places_.push_back(std::move(place));
    }
}

Crvx::ErrorStatus releaseGeometryLocations(CxDbObjectId alignment, const std::vector<Guid>& keys) {
    if (keys.empty()) return Crvx::eInvalidInput;
    const auto opened = open<RvcDbAlignment>(alignment, Access::write);
    return opened ? opened->releaseLocations(keys) : Crvx::eInvalidInput;
}
