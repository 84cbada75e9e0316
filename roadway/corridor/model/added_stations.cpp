#include "roadway/corridor/model/added_stations.h"

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/transitions/transition.h"

#include <boost/container/flat_map.hpp>
#include <boost/container/flat_set.hpp>

#include <algorithm>
#include <iterator>

bool AddedStation::isOfTransition() const { return sameText(description, corridorTransitionStationText); }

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

std::vector<AddedStation> RvcHAStationRefCollection::getStations(const Stretch& stretch) const {
    std::vector<AddedStation> stations;
    for (const Place& place : places_)
        if (const double station = place.reference->station(); stretch(station))
            stations.push_back({station, place.description});
    return stations;
}

void RvcHAStationRefCollection::setStations(const std::vector<AddedStation>& stations, CxDbObjectId alignment,
                                            const Stretch& stretch) {
    if (kind_ == StationReferenceKind::geometryLocations) {
        merge(stations, alignment, stretch);
        return;
    }
    const auto isInside = [&](const Place& place) { return stretch(place.reference->station()); };
    const auto first = std::ranges::find_if(places_, isInside) - places_.begin();
    std::erase_if(places_, isInside);
    std::vector<Place> added;
    for (const AddedStation& each : stations)
        added.push_back({makeStationReference(kind_, each.station, alignment), each.description});
    places_.insert(places_.begin() + first, std::make_move_iterator(added.begin()),
                   std::make_move_iterator(added.end()));
}

void RvcHAStationRefCollection::merge(const std::vector<AddedStation>& stations, CxDbObjectId alignment,
                                      const Stretch& stretch) {
    boost::container::flat_multimap<double, size_t> known; // places of the stretch
    for (size_t i = 0; i < places_.size(); ++i)
        if (const double station = places_[i].reference->station(); stretch(station)) known.emplace(station, i);
    boost::container::flat_set<double> wanted;
    for (const AddedStation& each : stations) {
        wanted.insert(each.station);
        if (const auto there = findStation(known, each.station); there != known.end()) {
            places_[there->second].description = each.description;
            continue;
        }
        known.emplace(each.station, places_.size());
        places_.push_back({makeStationReference(kind_, each.station, alignment), each.description});
    }
    std::erase_if(places_, [&](const Place& place) {
        const double station = place.reference->station();
        return stretch(station) && findStation(wanted, station) == wanted.end();
    });
}

void RvcHAStationRefCollection::convert(StationReferenceKind kind, CxDbObjectId alignment) {
    kind_ = kind;
    for (Place& place : places_)
        place.reference = makeStationReference(kind, place.reference->station(), alignment);
}

void RvcHAStationRefCollection::moveStations(const StationMove& move) {
    for (Place& place : places_)
        place.reference->setStation(move(place.reference->station()));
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

void RvcHAStationRefCollection::keepOfTransitions(RvcHAStationRefCollection built) {
    const auto isEntered = [](const Place& place) { return !AddedStation{0, place.description}.isOfTransition(); };
    std::erase_if(places_, std::not_fn(isEntered));
    std::erase_if(built.places_, isEntered);
    std::ranges::move(built.places_, std::back_inserter(places_));
}
