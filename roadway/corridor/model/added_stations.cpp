#include "roadway/corridor/model/added_stations.h"

#include "platform/alignments/alignment.h"
#include "platform/common/equal_ends.h"
#include "platform/common/text.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/transitions/transition.h"

#include <algorithm>
#include <map>
#include <utility>

bool AddedStation::isOfTransition() const { return sameText(description, corridorTransitionStationText); }

void AddedStation::fields(FieldList& file) {
    file.value(station);
    file.value(description);
}

void sortAddedStations(AddedStations& stations) {
    std::vector<AddedStation> sorted(std::as_const(stations).begin(), std::as_const(stations).end());
    std::ranges::stable_sort(sorted, {}, &AddedStation::station);
    const auto isRepeated = [](const AddedStation& a, const AddedStation& b) {
        return RvcGeUtils::fuzzyEqual(a.station, b.station, CxGeContext::gTol.equalPoint) &&
               a.description == b.description;
    };
    sorted.erase(std::unique(sorted.begin(), sorted.end(), isRepeated), sorted.end());
    stations = AddedStations(sorted.begin(), sorted.end());
}

void RvcHAStationRefCollection::setStations(const AddedStations& stations) {
    if (stations == stations_) return;          // each region that is built gives them back
    const EqualEnds alike(stations_, stations); // an edit changes a few of thousands
    const AddedStations changed = alike.between(stations);
    if (kind_ == StationReferenceKind::plainStations) return alike.setBetween(stations_, changed);

    struct Wanted {
        std::string description;
        bool isThere = false;
    };
    std::map<double, Wanted> wanted;
    const auto wantedAt = [&](double station) -> Wanted* {
        const auto found = findStation(wanted, station);
        return found == wanted.end() ? nullptr : &found->second;
    };
    for (const AddedStation& each : changed)
        (wantedAt(each.station) ? *wantedAt(each.station) : wanted[each.station]).description = each.description;

    AddedStations left = alike.between(stations_);
    left.eraseIf([&](const AddedStation& each) { return !wantedAt(each.station); });
    alike.setBetween(stations_, left);
    size_t place = 0;
    for (const AddedStations before = wanted.empty() ? AddedStations() : stations_; const AddedStation& each : before) {
        if (Wanted* now = wantedAt(each.station)) {
            now->isThere = true;
            if (each.description != now->description) stations_[place].description = now->description;
        }
        ++place;
    }
    for (const AddedStation& each : changed)
        if (Wanted& now = *wantedAt(each.station); !std::exchange(now.isThere, true))
            stations_.push_back({each.station, now.description});
}

void RvcHAStationRefCollection::moveStations(const StationMove& move) {
    stations_.editEach([&](AddedStation& each) { each.station = move(each.station); });
}

void RvcHAStationRefCollection::fields(FieldList& file, CxDbObjectId alignment, bool withoutDescriptions) {
    stations_.fields(file, [&](AddedStation& each) {
        const auto reference = makeStationReference(kind_, each.station, alignment);
        reference->fields(file);
        each.station = reference->station();
        if (!withoutDescriptions) file.value(each.description);
    });
}

void RvcHAStationRefCollection::keepOfTransitions(const RvcHAStationRefCollection& built) {
    stations_.eraseIf([](const AddedStation& each) { return each.isOfTransition(); });
    for (const AddedStation& each : built.stations_)
        if (each.isOfTransition()) stations_.push_back(each);
}
