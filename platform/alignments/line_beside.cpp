#include "platform/alignments/line_beside.h"

#include "platform/alignments/alignment_root.h"
#include "platform/common/signature.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double sameStation = 1e-4; // so far apart two stations are one

/// Whether two feet of a place lie on the legs of a corner or a bend that it lies inside of: there cross-sections end
/// where they meet. Else the road only comes back to where it was, or has no leg there at all, beyond its ends.
bool areLegs(const AlignmentCurve& road, const StationOffset& one, const StationOffset& other) {
    const auto [low, high] = std::minmax(one.station, other.station);
    if (low < road.startStation() || high > road.endStation()) return false;
    const double turn = road.part(low, high).turn();
    return turn * one.offset < 0 && turn * other.offset < 0 && std::abs(turn) < std::numbers::pi;
}

/// The stations of a line for which it is looked up where they belong: evenly along it, and in the middle of short
/// elements on which it runs another way than at the last of these. So each leg between two corners has at least one.
std::vector<double> placesAlong(const AlignmentCurve& line) {
    constexpr double leastCount = 16, mostCount = 1000, usuallyApart = 10, turned = 0.2;
    const double count = std::clamp(std::ceil(line.length() / usuallyApart), leastCount, mostCount);
    std::vector<double> places{line.startStation()};
    const auto hasTurnedAt = [&](double station) {
        const PlanVector last = line.frameAt(places.back())->direction.inPlan();
        return std::abs(last.turnTo(line.frameAt(station)->direction.inPlan())) > turned;
    };
    size_t element = 0;
    for (double i = 1; i <= count; ++i) {
        const double next = std::min(line.startStation() + i * line.length() / count, line.endStation());
        for (; element < line.path().elements.size(); ++element) {
            const double middle = *line.stationAt({element, 0.5});
            if (middle >= next) break;
            if (middle > places.back() && hasTurnedAt(middle)) places.push_back(middle);
        }
        places.push_back(next);
    }
    return places;
}

/// A place of the road from which a place of the line lies straight aside.
struct Foot : StationOffset {
    double turn = 0;   // sine; 0: the line runs along with the road there
    double misfit = 0; // how much speaks against it, whatever comes before and behind
    double cost = 0;   // of the best way that leads here
    size_t before = 0; // the foot from which that comes
};

/// The feet of a place: the line should run along with the road, and near it, and not beyond its ends, nor beside any
/// part of it but the one to which it belongs.
std::vector<Foot> feetOf(const AlignmentCurve& road, const RoadStretch& owner, const AlignmentFrame& place,
                         double apart) {
    constexpr double costOfTurn = 10, costOfDistance = 0.01, costElsewhere = 100, rounding = 1e-3;
    std::vector<Foot> feet;
    for (const StationOffset& foot : road.feetOf(place.point)) {
        const double inside = std::clamp(foot.station, road.startStation(), road.endStation());
        const AlignmentFrame there = *road.frameAt(inside);
        const CxGeVector3d across = place.point - (there.point + there.direction * (foot.station - inside));
        const double turn = across.normalized(0).dot(place.direction);
        const bool isOwner = inside > owner.start - rounding && inside < owner.end + rounding;
        feet.push_back({foot, turn,
                        costOfTurn * turn * turn * apart + costOfDistance * place.point.planDistanceTo(there.point) +
                            (isOwner ? 0 : costElsewhere)});
    }
    return feet;
}

/// The foot to which each place of a line belongs.
struct Assignment {
    std::vector<Foot> feet;
    double cost;
};
/// Assigns places of a line that runs along with the road (sense 1) or against it (-1), with the fewest jumps. To turn
/// back costs more than to leave out a part of the road. Inside of corners and bends the line has to do that,
/// where it comes from one leg to the other.
Assignment bestAssignment(const AlignmentCurve& road, const std::vector<double>& places,
                          std::vector<std::vector<Foot>> feet, double sense) {
    constexpr double costOfTurningBack = 10;
    for (size_t i = 0; i < feet.size(); ++i) {
        const double apart = i > 0 ? places[i] - places[i - 1] : 0;
        for (Foot& foot : feet[i]) {
            const auto costAfter = [&](const Foot& last) {
                const double step = sense * (foot.station - last.station);
                if (step <= apart) return last.cost + std::max(-step * costOfTurningBack, 0.0);
                return last.cost + (areLegs(road, last, foot) ? 0 : step - apart);
            };
            if (i > 0) {
                const auto best = std::ranges::min_element(feet[i - 1], {}, costAfter);
                foot.before = static_cast<size_t>(best - feet[i - 1].begin());
                foot.cost = costAfter(*best);
            }
            foot.cost += foot.misfit;
        }
    }
    const auto last = std::ranges::min_element(feet.back(), {}, &Foot::cost);
    Assignment assigned{std::vector<Foot>(feet.size()), last->cost};
    auto chosen = static_cast<size_t>(last - feet.back().begin());
    for (size_t i = feet.size(); i-- > 0; chosen = feet[i][chosen].before)
        assigned.feet[i] = feet[i][chosen];
    return assigned;
}

/// The station of the nearest leg in a range of the road to which a place of a line can belong, or of the one to which
/// it was assigned.
double nearestLeg(const AlignmentCurve& road, const Foot& assigned, const std::vector<Foot>& feet, double low,
                  double high) {
    const Foot* nearest = &assigned;
    for (const Foot& other : feet)
        if (other.station >= low && other.station <= high && std::abs(other.offset) < std::abs(nearest->offset) &&
            areLegs(road, assigned, other))
            nearest = &other;
    return nearest->station;
}

/// The place of a stretch of road that is nearest to another one, and how far that lies away.
struct NearPlace : StationOffset {
    double distance;
    CxGeVector3d way; // from the road, 1 long
};
NearPlace nearestOn(const AlignmentCurve& stretch, const CxGePoint3d& place) {
    StationOffset foot = *stretch.stationOffsetOf(place);
    foot.station = std::clamp(foot.station, stretch.startStation(), stretch.endStation());
    const CxGeVector3d way = place - *stretch.pointAt(foot.station);
    return {foot, way.length(), way.normalized(0)};
}

} // namespace

LineBeside::LineBeside(const AlignmentCurve& road, const AlignmentCurve& line, const RoadStretch& owner)
    : road_(road),
      line_(line),
      owner_(owner) {
    if (road.isEmpty() || line.isEmpty()) return;
    const std::vector<double> places = placesAlong(line);
    std::vector<std::vector<Foot>> feet;
    for (size_t i = 0; i < places.size(); ++i) {
        const size_t last = std::max<size_t>(i, 1);
        feet.push_back(feetOf(road, owner, *line.frameAt(places[i]), places[last] - places[last - 1]));
    }
    const Assignment along = bestAssignment(road, places, feet, 1), against = bestAssignment(road, places, feet, -1);
    isReversed_ = against.cost < along.cost;
    const std::vector<Foot>& assigned = isReversed_ ? against.feet : along.feet;
    for (size_t i = 0; i < places.size(); ++i)
        places_.push_back({places[i], assigned[i].station});
    const auto takeNearestLeg = [&](size_t i, double low, double high) {
        places_[i].onRoad = nearestLeg(road, assigned[i], feet[i], low, high);
    };
    // A line that runs along with a leg begins or ends there, and any other one beside the nearest leg.
    constexpr double rounding = 1e-3;
    for (const size_t i : {size_t(0), places.size() - 1}) {
        const double end = (i == 0) != isReversed_ ? owner.start : owner.end;
        const auto [low, high] = std::minmax(end, assigned[i].station);
        if (std::abs(assigned[i].turn) > rounding) takeNearestLeg(i, low - rounding, high + rounding);
    }
    // The way with the fewest jumps may stay beside a leg for longer than that is the nearest one.
    const auto [start, end] = std::minmax(places_.front().onRoad, places_.back().onRoad);
    for (size_t i = 1; i + 1 < places.size(); ++i) {
        const Place &before = places_[i - 1], &behind = places_[i + 1];
        const double around = behind.onLine - before.onLine; // farther off the line only comes near to another part
        takeNearestLeg(i, std::max(std::min(before.onRoad, behind.onRoad) - around, start),
                       std::min(std::max(before.onRoad, behind.onRoad) + around, end));
    }
    const auto [low, high] = std::ranges::minmax(places_, {}, &Place::onRoad);
    passed_ = {low.onRoad, high.onRoad};
}

LineBeside::Stretch LineBeside::stretchBeside(double onLine) const {
    constexpr double rounding = 1e-6;
    auto first = std::ranges::lower_bound(places_, onLine - rounding, {}, &Place::onLine),
         end = std::ranges::upper_bound(places_, onLine + rounding, {}, &Place::onLine);
    if (first != places_.begin()) --first; // at least one place on each side
    if (end != places_.end()) ++end;
    const auto [low, high] = std::ranges::minmax(std::ranges::subrange(first, end), {}, &Place::onRoad);
    const double slack = (std::prev(end)->onLine - first->onLine) / 10; // the line may run back a little between two
    return {std::max(low.onRoad - slack, passed_.start - rounding),
            std::min(high.onRoad + slack, passed_.end + rounding)};
}

bool LineBeside::isNearest(const AlignmentHit& place, double distance) const {
    constexpr double rounding = 1e-6;
    if (std::abs(road_.stationOffsetOf(place.point)->offset) > distance - rounding) return true;
    const auto [start, end] = stretchBeside(place.station);
    return nearestOn(AlignmentCurve(road_.part(start, end)), place.point).distance > distance - rounding;
}

std::optional<double> LineBeside::at(double station) const {
    // A section that stands as good as at an end of the line leads to it.
    if (const double end = std::clamp(station, passed_.start, passed_.end); std::abs(end - station) <= sameStation)
        station = end;
    const auto section = SectionLine::at(road_, station, {passed_.start, passed_.end});
    if (!section || places_.empty()) return {};
    std::optional<double> met;
    double nearest = PlanBox::nowhere;
    for (const AlignmentHit& hit : line_.hits(section->centre(), section->from(0, true).front().along, true)) {
        const double distance = hit.point.planDistanceTo(section->centre());
        const auto [start, end] = stretchBeside(hit.station);
        if (distance >= nearest || station < start || station > end || !isNearest(hit, distance)) continue;
        nearest = distance;
        met = hit.station;
    }
    return met ? met : passing(station);
}

std::optional<double> LineBeside::passing(double station) const {
    for (size_t i = 1; i < places_.size(); ++i) {
        const auto &from = places_[i - 1], &to = places_[i];
        const auto &first = isReversed_ ? to : from, &last = isReversed_ ? from : to;
        if (station < first.onRoad || station > last.onRoad) continue;
        const AlignmentCurve before(road_.part(first.onRoad, station)), behind(road_.part(station, last.onRoad));
        if (before.isEmpty()) return first.onLine;
        if (behind.isEmpty()) return last.onLine;
        const auto nearer = [&](double onLine) { // how much nearer the road behind lies
            const AlignmentFrame place = *line_.frameAt(onLine);
            const NearPlace one = nearestOn(before, place.point), other = nearestOn(behind, place.point);
            return ValueAndSlope{one.distance - other.distance, place.direction.dot(one.way - other.way)};
        };
        const double passed =
            rootBetween(from.onLine, nearer(from.onLine).value, to.onLine, nearer(to.onLine).value, nearer);
        const CxGePoint3d place = *line_.pointAt(passed);
        const NearPlace one = nearestOn(before, place), other = nearestOn(behind, place);
        // A part of the road that is shorter than the way to the line is passed too, whatever that part does.
        if (other.station - one.station < one.distance || areLegs(road_, one, other)) return passed;
    }
    return {};
}

std::optional<double> LineBeside::facing(double onLine, double from, double to) const {
    const auto place = line_.pointAt(onLine);
    if (!place || places_.empty()) return {};
    std::vector<StationOffset> feet = road_.feetOf(*place);
    for (const double end : {from, to}) // on the inner side of a corner it may lie between the feet
        if (const auto point = road_.pointAt(end)) feet.push_back({end, point->planDistanceTo(*place)});
    const auto isFacing = [&](const StationOffset& foot) {
        if (foot.station < from - sameStation || foot.station > to + sameStation) return false;
        const auto met = at(foot.station);
        return met && std::abs(*met - onLine) <= sameStation;
    };
    std::erase_if(feet, [&](const StationOffset& foot) { return !isFacing(foot); });
    const auto nearest = std::ranges::min_element(feet, {}, [](auto& foot) { return std::abs(foot.offset); });
    return nearest == feet.end() ? std::nullopt : std::optional(nearest->station);
}

std::optional<StationOffset> LineBeside::placeOf(double onLine) const {
    const auto place = line_.pointAt(onLine);
    if (!place || places_.empty()) return {};
    const auto behind = std::ranges::lower_bound(places_, onLine, {}, &Place::onLine);
    const Place &next = behind == places_.end() ? places_.back() : *behind,
                &last = behind == places_.begin() ? next : *std::prev(behind);
    auto first = road_.stationOffsetOf(*place, last.onRoad), second = road_.stationOffsetOf(*place, next.onRoad);
    if (second->station < first->station) std::swap(first, second);
    constexpr double rounding = 1e-6; // a corner of the line may lie half way between two legs
    return std::abs(second->offset) < std::abs(first->offset) - rounding ? second : first;
}

uint64_t LineBeside::fingerprint(double from, double to) const {
    constexpr double rounding = 1e-6;
    RvcSignature signature;
    for (size_t i = 1; i < places_.size(); ++i) {
        const auto [low, high] = std::minmax(places_[i - 1].onRoad, places_[i].onRoad);
        if (high < from || low > to) continue;
        for (const Place& each : {places_[i - 1], places_[i]})
            for (const double station : {each.onLine, each.onRoad})
                signature.add(std::round(station / rounding));
        // Where the line leaves out a part of the road, all of that says where cross-sections meet it.
        if (low < from || high > to) signature.addSignature(road_.fingerprint(low, high));
    }
    return signature.value();
}
