#include "roadway/intersection/checker.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/common/text.h"
#include "platform/profiles/profile.h"
#include "roadway/intersection/intersection.h"

#include <cmath>

namespace {

constexpr double step = 5;

/// Calls `check` at stations of a line, both ends included.
template <class Check> void along(double start, double end, Check&& check) {
    for (double station = start; station < end; station += step)
        check(station);
    check(end);
}

} // namespace

Crvx::ErrorStatus RvcIntersectionChecker::run() {
    results_.clear();
    switch (mode_) {
    case kCheckAll: {
        const auto intersection = open<RvcDbIntersection>(object, Access::read);
        if (!intersection) break;
        for (const auto& road : intersection->getRoads())
            for (const auto* edge : {&road.left, &road.right})
                checkOffsetHA(edge->alignmentId);
        for (const auto& road : intersection->getRoads())
            for (const auto* edge : {&road.left, &road.right})
                checkOffsetVA(edge->profileId);
        for (const auto& quadrant : intersection->getQuadrants())
            checkCurbReturnVA(quadrant.curbReturnProfileId());
        break;
    }
    case kCheckOffsetAlignment: checkOffsetHA(object); break;
    case kCheckOffsetProfile: checkOffsetVA(object); break;
    case kCheckCurbReturnAlignment: break;
    case kCheckCurbReturnProfile: checkCurbReturnVA(object); break;
    }
    return results_.empty() ? Crvx::eOk : Crvx::eInvalidInput;
}

void RvcIntersectionChecker::reset() {
    object = {};
    results_.clear();
}

void RvcIntersectionChecker::checkOffsetHA(CxDbObjectId id) {
    const auto edge = open<RvcDbAlignment>(id, Access::read);
    if (!edge || !edge->offsetData()) return;
    const auto road = open<RvcDbAlignment>(edge->offsetData()->parent, Access::read);
    if (!road) return;
    const double wanted = edge->offsetData()->offset;
    constexpr int samples = 32;
    for (int i = 0; i <= samples; ++i) {
        const double station = std::lerp(edge->startStation(), edge->endStation(), double(i) / samples);
        const auto beside = road->lineBeside(*edge)->placeOf(station);
        if (!beside || std::abs(beside->offset - wanted) <= tolerance_) continue;
        // A distance below 0 lies on the wrong side of the road.
        const double distance = wanted < 0 ? -beside->offset : beside->offset;
        results_.push_back({0, formatText("Offset Station: %lf, Parent Station: %lf, Actual Distance: %lf, "
                                          "Offset Distance: %lf",
                                          station, beside->station, distance, std::abs(wanted))});
    }
}

void RvcIntersectionChecker::checkOffsetVA(CxDbObjectId id) {
    const auto profile = open<RvcDbVAlignment>(id, Access::read);
    if (!profile || !profile->offsetData() || profile->points().empty()) return;
    const auto line = open<RvcDbAlignment>(profile->alignmentId(), Access::read);
    const auto ofRoad = open<RvcDbVAlignment>(profile->offsetData()->parent, Access::read);
    const auto road = open<RvcDbAlignment>(ofRoad ? ofRoad->alignmentId() : CxDbObjectId(), Access::read);
    if (!line || !road) return;
    along(profile->startStation(), profile->endStation(), [&](double station) {
        const auto beside = road->lineBeside(*line)->placeOf(station);
        const auto there = beside ? ofRoad->elevationAt(beside->station) : std::nullopt;
        const auto here = profile->elevationAt(station);
        if (!there || !here) return;
        const double rise = *here - *there;
        const OffsetProfileData& rule = *profile->offsetData();
        const Superelevation& lean = road->superelevation();
        if (std::abs(rise - rule.rise(beside->station, beside->offset, lean)) <= tolerance_) return;
        results_.push_back(
            {0, formatText("offset va - dElevOnThisVA - dElevOnOtherVA = %f, dSlope = %f, dOffset = "
                           "%f, dStnOnThisHA = %f",
                           rise, rule.slopeAt(beside->station, beside->offset, lean), beside->offset, station)});
    });
}

void RvcIntersectionChecker::checkCurbReturnVA(CxDbObjectId id) {
    const auto profile = open<RvcDbVAlignment>(id, Access::read);
    if (!profile || !profile->curbReturnData()) return;
    const auto line = open<RvcDbAlignment>(profile->alignmentId(), Access::read);
    if (!line || !line->curbReturnData()) return;
    const CurbReturnProfileData& data = *profile->curbReturnData();
    const auto check = [&](CxDbObjectId edgeProfileId, std::optional<double> given, double from, double to) {
        const auto edgeProfile = open<RvcDbVAlignment>(edgeProfileId, Access::read);
        const auto edge = open<RvcDbAlignment>(edgeProfile ? edgeProfile->alignmentId() : CxDbObjectId(), Access::read);
        if (!edge) return;
        along(from, to, [&](double station) {
            const auto point = line->pointAt(station);
            const auto beside = point ? line->curbReturnData()->placeBeside(edge->curve(), *point) : std::nullopt;
            const auto there = beside ? edgeProfile->elevationAt(beside->station) : std::nullopt;
            const auto here = profile->elevationAt(station);
            if (!there || !here) return;
            const double rise = *here - *there, slope = slopeBeyond(*edgeProfile, beside->station, given);
            if (std::abs(rise - std::abs(beside->offset) * slope) <= tolerance_) return;
            results_.push_back({0, formatText("curb return va - dElevOnCurbReturn - dElevOnOffset = %f, dSlope = %f, "
                                              "dOffset = %f, dStationOnCurb = %f",
                                              rise, slope, beside->offset, station)});
        });
    };
    const double start = line->startStation();
    check(data.incomingProfile, data.incomingSlope, start, start + line->curbReturnData()->cornerStart);
    check(data.outgoingProfile, data.outgoingSlope, start + line->curbReturnData()->cornerEnd, line->endStation());
}
