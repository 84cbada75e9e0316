#include "platform/land/corner_records.h"

#include "platform/land/alignment.h"

#include <algorithm>

namespace {

/// A corner between two elements, with a right-hand side that halves it.
struct Corner {
    double station, turn; // left positive
    double before, after; // lengths of the elements
    CxGePoint2d point;
    PlanVector toRight;

    /// The edges of a road that is this wide meet there. Along both elements they are as far from the alignment.
    CornerRecord recordOf(double offset, const IRvcCorridorCallbacks::Range& region) const {
        const bool isInner = (offset < 0) == (turn > 0);
        const double reach = isInner ? std::abs(offset * std::tan(turn / 2)) : 0;
        const double length = offset / std::cos(turn / 2);
        return {.start = std::max(station - std::min(reach, before), region.start),
                .end = std::min(station + std::min(reach, after), region.end),
                .point = {point.x + toRight.x * length, point.y + toRight.y * length},
                .isLeft = offset < 0};
    }
};

std::vector<Corner> cornersOf(const AlignmentCurve& curve) {
    constexpr double smallest = 1e-6, largest = 2.8; // of turns; beyond the edges meet far off, or never
    std::vector<Corner> corners;
    const auto& elements = curve.path().elements;
    const auto joints = curve.geometryStations(curve.startStation(), curve.endStation());
    for (size_t i = 0; i < joints.size(); ++i) {
        const double turn = elements[i + 1].corner;
        if (std::abs(turn) < smallest || std::abs(turn) > largest) continue;
        const CxGeVector3d ahead = curve.frameAt(joints[i].station)->direction;
        const double direction = std::atan2(ahead.y, ahead.x) - turn / 2;
        corners.push_back({.station = joints[i].station,
                           .turn = turn,
                           .before = elements[i].length,
                           .after = elements[i + 1].length,
                           .point = joints[i].point.inPlan(),
                           .toRight = {std::sin(direction), -std::cos(direction)}});
    }
    return corners;
}

} // namespace

std::map<double, std::vector<CornerRecord>> cornerRecords(const RvcDbAlignment& alignment,
                                                          IRvcCorridorCallbacks& corridor, uint32_t baseline) {
    std::map<double, std::vector<CornerRecord>> records;
    for (const Corner& corner : cornersOf(alignment.curve())) {
        const auto region = corridor.getRegionRange(corner.station, baseline);
        const auto reach = region ? corridor.getMaxMinOffset(corner.station, baseline) : std::nullopt;
        if (!reach) continue;
        for (const double offset : {reach->left, reach->right})
            if (offset != 0) records[corner.station].push_back(corner.recordOf(offset, *region));
    }
    return records;
}
