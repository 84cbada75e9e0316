#include "platform/alignments/station_places.h"

#include "platform/host/db/field_list.h"

#include <algorithm>

namespace {

constexpr double onLine = 1e-6; // how far points that are computed anew may lie from their line

/// The old station of an end of the line, or of a joint between elements. None: it does not lie on the old course.
std::optional<double> oldStationOf(const AlignmentCurve& line, double joint, const AlignmentCurve& old) {
    return old.stationOf(*line.pointAt(joint), onLine);
}

/// Moves a place that the line does not reach from where it ends now.
double beyond(const AlignmentCurve& line, double end, double distance) {
    return end == line.startStation() ? end - distance : end + distance;
}

/// Moves a place of an element that was cut short before it. None: it was not.
std::optional<double> movedFromCut(const AlignmentCurve& line, const AlignmentCurve& old, size_t element,
                                   double station) {
    const double start = *old.stationAt({element, 0}), end = *old.stationAt({element, 1});
    for (const bool atEnd : {false, true}) {
        const double joint = *line.stationAt({element, atEnd ? 1.0 : 0.0});
        const double cut = oldStationOf(line, joint, old).value_or(station);
        if (atEnd ? cut <= start || cut >= station : cut <= station || cut >= end) continue;
        const bool isInside = joint > line.startStation() && joint < line.endStation();
        return isInside ? joint : beyond(line, joint, std::abs(station - cut));
    }
    return {};
}

double movedToNearest(const AlignmentCurve& line, const AlignmentCurve& old, double station) {
    const double nearest = line.stationOffsetOf(*old.pointAt(station))->station;
    if (nearest > line.startStation() && nearest < line.endStation()) return nearest;
    const double end = nearest < line.endStation() ? line.startStation() : line.endStation();
    const auto cut = oldStationOf(line, end, old);
    return cut ? beyond(line, end, std::abs(station - *cut)) : nearest;
}

/// Moves a station beyond an end of its line: it keeps its distance from there.
double movedFromEnd(const AlignmentCurve& line, const AlignmentCurve& old, double station) {
    const double start = stationAlong(line, old, old.startStation()), end = stationAlong(line, old, old.endStation());
    const bool isBehind = station > old.endStation();
    const double distance = station - (isBehind ? old.endStation() : old.startStation());
    return (isBehind ? end : start) + (start <= end ? distance : -distance);
}

} // namespace

double stationAlong(const AlignmentCurve& line, const AlignmentCurve& old, double station) {
    if (line.isEmpty() || old.isEmpty()) return station;
    const auto point = old.pointAt(station);
    if (!point) return movedFromEnd(line, old, station);
    const ElementPlace place = *old.placeAt(station, true);
    const bool hasElement = line.path().elements.size() == old.path().elements.size();
    const double atShare = hasElement ? *line.stationAt(place) : station;
    // The line may pass the place more than once: the old station or element tells which passage is meant.
    for (const double same : {station, atShare})
        if (const auto there = line.pointAt(same); there && there->planDistanceTo(*point) <= onLine) return same;
    if (const auto there = line.stationOf(*point, onLine)) return *there;
    if (!hasElement) return movedToNearest(line, old, station);
    return movedFromCut(line, old, place.element, station).value_or(atShare);
}

void StationPlaces::follow(const AlignmentCurve& line, const std::function<void(const StationMove&)>& moveAll) {
    std::set<double> stations;
    moveAll({[&](double station) { return *stations.insert(station).first; }});

    struct Place {
        Origin origin;
        double number; // up to now
    };
    std::vector<Place> places;
    for (const auto& [number, origin] : origins_) // also of stations that only undo knows now
        places.push_back({origin, number});
    for (const double station : stations)
        if (!origins_.contains(station)) places.push_back({{line_, station}, station});
    std::ranges::stable_sort(places, {}, [](const Place& place) { return place.origin.station; });

    std::map<double, double> moves;
    std::set<double> taken;
    std::map<Line, bool> isBack; // whether the line is this one again
    for (const Place& place : places) {
        const Line& old = place.origin.line;
        if (!isBack.contains(old)) isBack[old] = old->path() == line.path();
        if (isBack[old]) taken.insert(moves[place.number] = place.origin.station);
    }
    std::map<double, Origin> origins;
    for (const Place& place : places) {
        if (isBack[place.origin.line]) continue;
        double station = stationAlong(line, *place.origin.line, place.origin.station);
        while (!taken.insert(station).second)
            station = std::nextafter(station, std::numeric_limits<double>::max());
        moves[place.number] = station;
        origins[station] = place.origin;
    }
    const bool isReversed =
        stationAlong(line, *line_, line_->startStation()) > stationAlong(line, *line_, line_->endStation());
    countAlong(line);
    origins_ = std::move(origins);
    moveAll({[&](double station) { return moves.at(station); }, isReversed});
}

void StationPlaces::fields(FieldList& file) {
    const auto fileLine = [&](Line& line) {
        AlignmentPath path = line ? line->path() : AlignmentPath();
        file.value(path);
        if (file.reading()) line = std::make_shared<const AlignmentCurve>(std::move(path));
    };
    if (file.kind() != FilerKind::file) fileLine(line_);
    std::vector<Line> lines; // each once
    for (const auto& [station, origin] : origins_)
        if (!std::ranges::count(lines, origin.line)) lines.push_back(origin.line);
    const uint32_t lineCount = file.count(lines.size());
    for (uint32_t i = 0; i < lineCount && file; ++i)
        fileLine(file.reading() ? lines.emplace_back() : lines[i]);

    std::vector<std::pair<double, Origin>> all(origins_.begin(), origins_.end());
    const uint32_t count = file.count(all.size());
    origins_.clear();
    for (uint32_t i = 0; i < count && file; ++i) {
        auto [station, origin] = file.reading() ? std::pair<double, Origin>() : all[i];
        auto line = static_cast<uint32_t>(std::ranges::find(lines, origin.line) - lines.begin());
        file.value(station);
        file.value(line);
        file.value(origin.station);
        if (line >= lines.size()) return file.fail(Crvx::eDamaged);
        origins_[station] = {lines[line], origin.station};
    }
}
