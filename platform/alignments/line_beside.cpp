#include "platform/alignments/line_beside.h"

#include "platform/alignments/section_line.h"

#include <algorithm>
#include <cmath>

namespace {

/// A place of the road from which a place of the line lies straight aside.
struct Foot {
    double station;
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
        feet.push_back(
            {foot.station, preferenceOfParallel * turn * turn * apart + preferenceOfNear * std::abs(foot.offset)});
    }
    return feet;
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
    for (size_t i = feet.size(); i-- > 0; chosen = feet[i][chosen].before)
        places_[i].onRoad = feet[i][chosen].station;
}

bool LineBeside::belongTogether(double onLine, double onRoad) const {
    const double around = apart_ * 1.001; // at least one place on each side, whatever rounding says
    const auto first = std::ranges::lower_bound(places_, onLine - around, {}, &Place::onLine),
               end = std::ranges::upper_bound(places_, onLine + around, {}, &Place::onLine);
    const auto [low, high] = std::ranges::minmax(std::ranges::subrange(first, end), {}, &Place::onRoad);
    const double slack = apart_ / 10; // the line may run back a little between two places
    return onRoad >= low.onRoad - slack && onRoad <= high.onRoad + slack;
}

std::optional<double> LineBeside::at(double station) const {
    const auto section = SectionLine::at(road_, station);
    if (!section || places_.empty()) return {};
    const auto meet = [&](const CxGePoint3d& from, const CxGeVector3d& along, bool bothWays) {
        std::optional<AlignmentHit> nearest;
        for (const AlignmentHit& hit : line_.hits(from, along, bothWays))
            if (belongTogether(hit.station, station) &&
                (!nearest || hit.point.planDistanceTo(from) < nearest->point.planDistanceTo(from)))
                nearest = hit;
        return nearest;
    };
    const auto hit = section->firstMet(0, AlignmentSide::bothSides, meet);
    return hit ? std::optional(hit->station) : std::nullopt;
}

std::optional<double> LineBeside::facing(double onLine, double from, double to) const {
    constexpr double sameStation = 1e-4;
    const auto place = line_.pointAt(onLine);
    if (!place || places_.empty()) return {};
    std::vector<StationOffset> feet = road_.feetOf(*place);
    for (const AlignmentCorner& corner : road_.corners()) // the cross-section there leads to places on its inner side
        feet.push_back({corner.station, corner.point.planDistanceTo(*place)});
    const auto isFacing = [&](const StationOffset& foot) {
        if (foot.station < from - sameStation || foot.station > to + sameStation) return false;
        const auto met = belongTogether(onLine, foot.station) ? at(foot.station) : std::nullopt;
        return met && std::abs(*met - onLine) <= sameStation;
    };
    std::erase_if(feet, [&](const StationOffset& foot) { return !isFacing(foot); });
    const auto nearest = std::ranges::min_element(feet, {}, [](auto& foot) { return std::abs(foot.offset); });
    return nearest == feet.end() ? std::nullopt : std::optional(nearest->station);
}
