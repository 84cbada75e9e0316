#include "platform/alignments/superelevation.h"

#include "platform/common/signature.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double CrossSlopes::*const allSlopes[]{&CrossSlopes::insideShoulder, &CrossSlopes::insideLane,
                                                 &CrossSlopes::outsideLane, &CrossSlopes::outsideShoulder};

/// The last entry at or before a station and the first one after it: the same beyond the ends.
struct Neighbours {
    const CriticalStation *before, *after;
    double share; // of the way between them
};

Neighbours neighboursOf(const std::vector<CriticalStation>& stations, double station) {
    const auto after =
        std::upper_bound(stations.begin(), stations.end(), station,
                         [](double value, const CriticalStation& entry) { return value < entry.station; });
    if (after == stations.begin()) return {&stations.front(), &stations.front(), 0};
    if (after == stations.end()) return {&stations.back(), &stations.back(), 0};
    const auto before = std::prev(after);
    return {&*before, &*after, (station - before->station) / (after->station - before->station)};
}

CrossSlopes between(const CrossSlopes& a, const CrossSlopes& b, double share) {
    CrossSlopes slopes;
    for (const auto slope : allSlopes)
        slopes.*slope = std::lerp(a.*slope, b.*slope, share);
    return slopes;
}

double leanOf(const CriticalStation& entry) { return entry.left.outsideLane - entry.right.outsideLane; }

/// How the road leans at the entry nearest to a station of those where it does; 0: it leans nowhere.
double nearestLean(const std::vector<CriticalStation>& stations, double station) {
    const CriticalStation* nearest = nullptr;
    for (const CriticalStation& entry : stations)
        if (leanOf(entry) != 0 &&
            (!nearest || std::abs(entry.station - station) < std::abs(nearest->station - station)))
            nearest = &entry;
    return nearest ? leanOf(*nearest) : 0;
}

} // namespace

bool AxisOfRotation::isLeftEdge() const {
    const bool isInsideLeft = lean < 0; // the road leans to the inside of its curve
    return mode == leftEdge || (mode == innerEdge && isInsideLeft) || (mode == outerEdge && !isInsideLeft);
}

std::optional<CrossSlopes> Superelevation::slopesAt(double station, AlignmentSide side) const {
    if (stations.empty() || side == AlignmentSide::bothSides) return {};
    const auto [before, after, share] = neighboursOf(stations, station);
    const auto slopes = side == AlignmentSide::left ? &CriticalStation::left : &CriticalStation::right;
    return between(before->*slopes, after->*slopes, share);
}

std::optional<AxisOfRotation> Superelevation::axisOfRotationAt(double station) const {
    if (stations.empty()) return {};
    const auto [before, after, share] = neighboursOf(stations, station);
    AxisOfRotation axis{mode, {*before}, 0, 0, road, shape};
    if (after != before) axis.around.push_back(*after);
    axis.leftSlope = between(before->left, after->left, share).outsideLane;
    axis.rightSlope = between(before->right, after->right, share).outsideLane;
    axis.lean = axis.leftSlope - axis.rightSlope;
    if (axis.lean == 0) axis.lean = nearestLean(stations, station);
    return axis;
}

double Superelevation::elevationAdjustment(double station, double firstOffset, double secondOffset) const {
    const auto rise = [&](double offset) {
        const auto slopes = slopesAt(station, offset < 0 ? AlignmentSide::left : AlignmentSide::right);
        return slopes ? slopes->outsideLane * std::abs(offset) : 0;
    };
    return rise(firstOffset) - rise(secondOffset);
}

double Superelevation::rise(double station, double leftEdge, double rightEdge) const {
    const auto axis = axisOfRotationAt(station);
    if (!axis || !axis->isEdge() || road == AxisOfRotation::divided) return 0;
    return elevationAdjustment(station, 0, axis->isLeftEdge() ? leftEdge : rightEdge);
}

void Superelevation::turnAround() {
    std::ranges::reverse(stations);
    mirror();
}

void Superelevation::mirror() {
    for (CriticalStation& entry : stations)
        std::swap(entry.left, entry.right);
    if (mode == AxisOfRotation::leftEdge)
        mode = AxisOfRotation::rightEdge;
    else if (mode == AxisOfRotation::rightEdge)
        mode = AxisOfRotation::leftEdge;
}

void Superelevation::sign(RvcSignature& signature, double from, double to) const {
    if (stations.empty()) return;
    const auto add = [&signature](double value) { signature.add(std::round(value * 1e6)); };
    const auto addSlopes = [&](const CrossSlopes& left, const CrossSlopes& right) {
        for (const auto slope : allSlopes) {
            add(left.*slope);
            add(right.*slope);
        }
    };
    const auto addSlopesAt = [&](double station) {
        addSlopes(*slopesAt(station, AlignmentSide::left), *slopesAt(station, AlignmentSide::right));
    };
    for (const int32_t setting : {static_cast<int32_t>(mode), static_cast<int32_t>(road), static_cast<int32_t>(shape)})
        signature.add(setting);
    addSlopesAt(from);
    for (const auto& entry : stations)
        if (entry.station > from && entry.station < to) {
            add(entry.station);
            addSlopes(entry.left, entry.right);
        }
    addSlopesAt(to);
}
