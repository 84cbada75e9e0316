#include "platform/alignments/line_beside.h"

#include "platform/common/signature.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

LineBeside::Course::Course(AlignmentCurve of) : curve(std::move(of)), turns{0} {
    for (const AlignmentElement& each : curve.path().elements)
        turns.push_back(turns.back() + each.corner +
                        each.length * std::midpoint(each.startCurvature, each.endCurvature));
}

double LineBeside::Course::turnAt(double station) const {
    const auto [element, share] = *curve.placeAt(std::clamp(station, curve.startStation(), curve.endStation()), true);
    return std::lerp(turns[element] + curve.path().elements[element].corner, turns[element + 1], share);
}

LineBeside::LineBeside(const AlignmentCurve& road, const AlignmentCurve& line, const RoadStretch& owner)
    : road_(road),
      owner_(owner),
      part_(AlignmentCurve(road.part(owner.start, owner.end))),
      line_(line) {
    if (part_.curve.isEmpty() || line.isEmpty()) return;
    // Most of the line lies beside its own leg, also where it crosses another one, as the edge of a loop ramp does.
    std::array<double, 15> turns;
    for (size_t i = 0; i < turns.size(); ++i) {
        const double onLine = std::lerp(line.startStation(), line.endStation(), (double(i) + 0.5) / turns.size());
        turns[i] = turnBetween(onLine, part_.curve.stationOffsetOf(*line.pointAt(onLine))->station);
    }
    std::ranges::sort(turns);
    turn_ = turns[turns.size() / 2];
}

std::optional<StationOffset> LineBeside::placeOf(double onLine) const {
    const auto place = line_.curve.pointAt(onLine);
    const auto nearest = place ? part_.curve.stationOffsetOf(*place) : std::nullopt;
    // In a hairpin the other leg has turned by half a circle. In a corner of 90 degrees either leg may be the nearest.
    constexpr double most = 2;
    const auto isOnOtherLeg = [&](const StationOffset& foot) {
        return std::abs(turnBetween(onLine, foot.station) - turn_) > most;
    };
    if (!nearest || !isOnOtherLeg(*nearest)) return nearest;
    return std::ranges::min(part_.curve.feetOf(*place), {}, [&](const StationOffset& foot) {
        return std::pair(isOnOtherLeg(foot), std::abs(foot.offset));
    });
}

std::optional<double> LineBeside::at(double station) const {
    constexpr double sameStation = 1e-4;
    const AlignmentCurve& line = line_.curve;
    const auto section = SectionLine::at(road_, station);
    if (!section || line.isEmpty() || part_.curve.isEmpty()) return {};
    const auto beside = [&](double onLine) { return part_.curve.countedOn(station, placeOf(onLine)->station); };
    std::vector<AlignmentHit> hits = line.hits(section->centre(), section->from(0, true).front().along, true);
    std::ranges::sort(hits, {}, [&](const AlignmentHit& hit) { return section->centre().planDistanceTo(hit.point); });
    for (const AlignmentHit& hit : hits)
        if (std::abs(beside(hit.station) - station) <= sameStation) return hit.station;
    // It would cross others before it reaches the line, which passes here from the road before it to that behind it.
    double before = line.startStation(), behind = line.endStation();
    if (beside(behind) < beside(before)) std::swap(before, behind);
    if (station < beside(before) - sameStation || station > beside(behind) + sameStation) return {};
    for (int halvings = 50; halvings > 0; --halvings) {
        const double middle = std::midpoint(before, behind);
        (beside(middle) < station ? before : behind) = middle;
    }
    return behind;
}

uint64_t LineBeside::fingerprint(double from, double to) const {
    constexpr double rounding = 1e-6;
    RvcSignature signature;
    for (const double station : {from, to})
        signature.add(std::round(at(station).value_or(-1) / rounding));
    return signature.value();
}
