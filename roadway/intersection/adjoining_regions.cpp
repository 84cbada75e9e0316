#include "roadway/intersection/adjoining_regions.h"

#include "platform/framework/relations.h"
#include "platform/land/alignment.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>
#include <cmath>

namespace {

bool isSame(double a, double b) { return std::abs(a - b) <= corridorTolerance; }

StationSpan spanOf(const RvcDbCorridor& corridor, uint32_t b, uint32_t r) {
    return {corridor.regionStartStation(b, r)->station, corridor.regionEndStation(b, r)->station};
}

/// The stretch of a road from the first to the last region that the intersection has there; none without regions.
std::optional<StationSpan> junctionOn(CxDbObjectId road, const RvcImpIntersection& intersection) {
    std::optional<StationSpan> junction;
    const auto corridor = open<RvcDbCorridor>(intersection.corridorId, Access::read);
    if (!corridor) return junction;
    for (const RvcIxBaselineInfo& baseline : intersection.corridorRegions.baselines) {
        const auto b = corridor->baselineIndexFromGuid(baseline.guid);
        if (baseline.alignmentId != road || !b) continue;
        for (const RvcIxRegionInfo& region : baseline.regions) {
            const auto r = corridor->regionIndexFromGuid(*b, region.guid);
            if (!r) continue;
            const StationSpan span = spanOf(*corridor, *b, *r);
            if (!junction) junction = span;
            junction = {std::min(junction->start, span.start), std::max(junction->end, span.end)};
        }
    }
    return junction;
}

/// Moves one end of a region to a station. The region grows up to the next one at most, and stays when nothing would be
/// left of it.
void moveEnd(RvcDbCorridor& corridor, uint32_t b, uint32_t r, RangeEnd which, double station) {
    const StationSpan span = spanOf(corridor, b, r);
    const bool isEnd = which == RangeEnd::end;
    for (uint32_t other = 0; other < *corridor.regionCount(b); ++other) {
        const StationSpan beside = spanOf(corridor, b, other);
        if (isEnd && beside.start >= span.end - corridorTolerance) station = std::min(station, beside.start);
        if (!isEnd && beside.end <= span.start + corridorTolerance) station = std::max(station, beside.end);
    }
    const double left = isEnd ? station - span.start : span.end - station;
    if (left <= corridorTolerance || isSame(station, span.at(which))) return;
    if (isEnd)
        corridor.setRegionEndStation(b, r, station, false);
    else
        corridor.setRegionStartStation(b, r, station, false);
}

} // namespace

AdjoiningRegions::AdjoiningRegions(const RvcImpIntersection& intersection) {
    for (const auto& road : intersection.roads) {
        const auto junction = junctionOn(road.alignmentId, intersection);
        if (!junction) continue;
        for (const CxDbObjectId id : dependentsOf(road.alignmentId, desc<RvcDbCorridor>())) {
            const auto corridor = open<RvcDbCorridor>(id, Access::read);
            for (uint32_t b = 0; corridor && b < corridor->baselineCount(); ++b) {
                if (corridor->baselineAlignmentId(b) != road.alignmentId) continue;
                for (uint32_t r = 0; r < *corridor->regionCount(b); ++r) {
                    const auto start = *corridor->regionStartStation(b, r), end = *corridor->regionEndStation(b, r);
                    const bool isBehind = !start.follows && isSame(start.station, junction->end),
                               isBefore = !end.follows && isSame(end.station, junction->start);
                    if ((isBehind || isBefore) && !corridor->isRegionFromIntersection(b, r))
                        touches_.push_back({road.alignmentId, id, *corridor->getBaselineGuid(b),
                                            *corridor->getRegionGuid(b, r),
                                            isBehind ? RangeEnd::start : RangeEnd::end});
                }
            }
        }
    }
}

void AdjoiningRegions::follow(const RvcImpIntersection& intersection) const {
    for (const bool grows : {false, true}) // those that give way make room for the others
        for (const Touch& touch : touches_) {
            const auto junction = junctionOn(touch.roadId, intersection);
            const auto corridor = open<RvcDbCorridor>(touch.corridorId, Access::write);
            const auto b = corridor ? corridor->baselineIndexFromGuid(touch.baseline) : std::nullopt;
            const auto r = b ? corridor->regionIndexFromGuid(*b, touch.region) : std::nullopt;
            if (!junction || !r) continue;
            const bool isEnd = touch.end == RangeEnd::end;
            const double station = isEnd ? junction->start : junction->end,
                         now = spanOf(*corridor, *b, *r).at(touch.end);
            if (grows == (isEnd ? station > now : station < now)) moveEnd(*corridor, *b, *r, touch.end, station);
        }
}
