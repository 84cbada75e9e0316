#include "platform/alignments/alignment_path.h"
#include "platform/alignments/station_list.h"
#include "platform/common/signature.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

/// Into how many equal parts an arc is cut so that none bulges over its chord by more than the mid-ordinate.
double partsOfArc(double length, double curvature, double midOrdinate) {
    const double turnOfPart = 4 * std::asin(std::min(std::sqrt(midOrdinate * std::abs(curvature) / 2), 1.0));
    return std::max(std::ceil(length * std::abs(curvature) / turnOfPart - 1e-9), 1.0);
}

} // namespace

std::vector<double> AlignmentCurve::sampleStations(uint32_t kinds, const StationFrequencies& frequencies, double from,
                                                   double to, const Superelevation& superelevation) const {
    from = std::max(from, startStation());
    to = std::min(to, endStation());
    if (isEmpty() || !(from <= to)) return {};

    // What is added first stays where two stations fall together.
    StationList stations(from, to);
    if (kinds & StationKind::rangeStart) stations.add(from);
    if (kinds & StationKind::rangeEnd) stations.add(to);
    if (kinds & StationKind::geometry)
        for (size_t i = 0; i < joints_.size(); ++i) {
            const double joint = startStation() + joints_[i];
            if (i > 0 && i < path_.elements.size() && turnsBackBefore(i)) { // one road ends, and another one begins
                constexpr double beside = 0.001;
                stations.add(joint - beside);
                stations.add(joint + beside);
            } else
                stations.add(joint);
        }
    if (kinds & StationKind::superelevation)
        for (const auto& critical : superelevation.stations)
            stations.add(critical.station);

    for (size_t i = 0; i < path_.elements.size(); ++i) {
        const double start = startStation() + joints_[i], end = startStation() + joints_[i + 1];
        if (end < from || start > to) continue;
        const auto& element = path_.elements[i];
        if (!element.isArc()) {
            if (kinds & StationKind::increments)
                stations.addMultiples(element.isTangent() ? frequencies.tangent : frequencies.spiral, start, end);
            continue;
        }
        if (kinds & StationKind::arcIncrements) stations.addMultiples(frequencies.curve, start, end);
        if (kinds & StationKind::midOrdinate && StationList::isFrequency(frequencies.midOrdinate)) {
            const double curvature = element.startCurvature / (1 + element.parallel * element.startCurvature);
            const double parts = partsOfArc(end - start, curvature, frequencies.midOrdinate);
            for (double part = 0; part <= std::min(parts, double(StationList::most)); ++part)
                stations.add(std::lerp(start, end, part / parts));
        }
    }
    return stations.take();
}

std::vector<double> AlignmentCurve::sampleStations(uint32_t kinds, double curveFrequency, double midOrdinate) const {
    return sampleStations(kinds, {0, curveFrequency, curveFrequency, midOrdinate}, startStation(), endStation());
}

uint64_t AlignmentCurve::fingerprint(double from, double to, const Superelevation& superelevation) const {
    // Rounded, so that the last digits of sums do not count. Directions and curvatures act over long distances.
    RvcSignature signature;
    const auto add = [&signature](double value, double unit) { signature.add(std::round(value / unit)); };
    const double start = std::max(from, startStation());
    const auto first = frameAt(start);
    if (!first) return signature.value();
    add(start, 1e-6);
    add(first->point.x, 1e-6);
    add(first->point.y, 1e-6);
    add(first->direction.x, 1e-9);
    add(first->direction.y, 1e-9);
    for (const auto& element : part(from, to).elements) {
        add(element.length, 1e-6);
        add(element.startCurvature, 1e-12);
        add(element.endCurvature, 1e-12);
        add(element.corner, 1e-9);
        add(element.parallel, 1e-6);
    }
    if (const auto end = frameAt(std::min(to, endStation()))) { // a corner there turns what stands across the end
        add(end->direction.x, 1e-9);
        add(end->direction.y, 1e-9);
    }
    superelevation.sign(signature, start, std::min(to, endStation()));
    return signature.value();
}
