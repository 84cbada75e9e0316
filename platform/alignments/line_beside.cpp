#include "platform/alignments/line_beside.h"

#include "platform/alignments/alignment_root.h"
#include "platform/alignments/section_line.h"

#include <algorithm>
#include <cmath>

namespace {

/// A place of the road from which a place of the line lies straight aside.
struct Foot {
    double station, distance;
    double misfit;     // how much speaks against it, whatever comes before and behind
    double cost = 0;   // of the best way that leads here
    size_t before = 0; // the foot from which that comes
};

/// The feet of a place: the line should run along with the road, and near it.
std::vector<Foot> feetOf(const AlignmentCurve& road, const AlignmentFrame& place, double apart) {
    constexpr double preferenceOfParallel = 10, preferenceOfNear = 0.01;
    std::vector<Foot> feet;
    for (const StationOffset& foot : road.feetOf(place.point)) {
        const double inside = std::clamp(foot.station, road.startStation(), road.endStation());
        const AlignmentFrame there = *road.frameAt(inside);
        const CxGeVector3d across = place.point - (there.point + there.direction * (foot.station - inside));
        const double turn = across.normalized(0).dot(place.direction); // 0: the line runs along with the road
        const double distance = std::abs(foot.offset);
        feet.push_back(
            {foot.station, distance, preferenceOfParallel * turn * turn * apart + preferenceOfNear * distance});
    }
    return feet;
}

/// Whether the road comes back to where it was between two stations. Else it only goes around corners or bends, and the
/// cross-sections on their inner side end where they meet.
bool turnsBack(const AlignmentCurve& road, double from, double to) {
    double heading = 0, leftmost = 0, rightmost = 0;
    const auto turn = [&](double angle) {
        heading += angle;
        leftmost = std::max(leftmost, heading);
        rightmost = std::min(rightmost, heading);
    };
    for (const AlignmentElement& element : road.part(std::min(from, to), std::max(from, to)).elements) {
        turn(element.corner);
        turn(element.length * (element.startCurvature + element.endCurvature) / 2);
    }
    return leftmost - rightmost > AlignmentCorner::largestTurn;
}

/// The place of a stretch of road that is nearest to another one, and how far that lies away.
struct NearPlace {
    double station, distance;
    CxGeVector3d way; // from the road, 1 long
};
NearPlace nearestOn(const AlignmentCurve& stretch, const CxGePoint3d& place) {
    const double station =
        std::clamp(stretch.stationOffsetOf(place)->station, stretch.startStation(), stretch.endStation());
    const CxGeVector3d way = place - *stretch.pointAt(station);
    return {station, way.length(), way.normalized(0)};
}

} // namespace

LineBeside::LineBeside(const AlignmentCurve& road, const AlignmentCurve& line) : road_(road), line_(line) {
    if (road.isEmpty() || line.isEmpty()) return;
    constexpr double leastCount = 16, mostCount = 1000, usuallyApart = 10;
    const double count = std::clamp(std::ceil(line.length() / usuallyApart), leastCount, mostCount);
    apart_ = line.length() / count;
    std::vector<std::vector<Foot>> feet;
    for (double i = 0; i <= count; ++i) {
        places_.push_back({std::min(line.startStation() + i * apart_, line.endStation())});
        std::vector<Foot> here = feetOf(road, *line.frameAt(places_.back().onLine), apart_);
        for (Foot& foot : here) {
            const auto costAfter = [&](const Foot& last) {
                return last.cost + std::max(std::abs(foot.station - last.station) - apart_, 0.0);
            };
            if (!feet.empty()) {
                const auto best = std::ranges::min_element(feet.back(), {}, costAfter);
                foot.before = static_cast<size_t>(best - feet.back().begin());
                foot.cost = costAfter(*best);
            }
            foot.cost += foot.misfit;
        }
        feet.push_back(std::move(here));
    }
    const auto last = std::ranges::min_element(feet.back(), {}, &Foot::cost);
    auto chosen = static_cast<size_t>(last - feet.back().begin());
    for (size_t i = feet.size(); i-- > 0; chosen = feet[i][chosen].before) {
        Foot nearest = feet[i][chosen];
        for (const Foot& other : feet[i])
            if (other.distance < nearest.distance && !turnsBack(road, feet[i][chosen].station, other.station))
                nearest = other;
        places_[i].onRoad = nearest.station;
    }
}

LineBeside::Stretch LineBeside::stretchBeside(double onLine) const {
    const double around = apart_ * 1.001; // at least one place on each side, whatever rounding says
    const auto first = std::ranges::lower_bound(places_, onLine - around, {}, &Place::onLine),
               end = std::ranges::upper_bound(places_, onLine + around, {}, &Place::onLine);
    const auto [low, high] = std::ranges::minmax(std::ranges::subrange(first, end), {}, &Place::onRoad);
    const double slack = apart_ / 10; // the line may run back a little between two places
    return {low.onRoad - slack, high.onRoad + slack};
}

bool LineBeside::isNearest(const AlignmentHit& place, double distance) const {
    constexpr double rounding = 1e-6;
    if (std::abs(road_.stationOffsetOf(place.point)->offset) > distance - rounding) return true;
    const auto [start, end] = stretchBeside(place.station);
    return nearestOn(AlignmentCurve(road_.part(start, end)), place.point).distance > distance - rounding;
}

std::optional<double> LineBeside::at(double station) const {
    const auto section = SectionLine::at(road_, station);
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
        const auto [low, high] = std::minmax(from.onRoad, to.onRoad);
        if (station <= low || station >= high) continue;
        const AlignmentCurve before(road_.part(low, station)), behind(road_.part(station, high));
        if (before.isEmpty() || behind.isEmpty()) continue;
        const auto nearer = [&](double onLine) { // how much nearer the road behind lies
            const AlignmentFrame place = *line_.frameAt(onLine);
            const NearPlace one = nearestOn(before, place.point), other = nearestOn(behind, place.point);
            return ValueAndSlope{one.distance - other.distance, place.direction.dot(one.way - other.way)};
        };
        const double passed =
            rootBetween(from.onLine, nearer(from.onLine).value, to.onLine, nearer(to.onLine).value, nearer);
        const CxGePoint3d place = *line_.pointAt(passed);
        if (!turnsBack(road_, nearestOn(before, place).station, nearestOn(behind, place).station)) return passed;
    }
    return {};
}

std::optional<double> LineBeside::facing(double onLine, double from, double to) const {
    constexpr double sameStation = 1e-4;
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
