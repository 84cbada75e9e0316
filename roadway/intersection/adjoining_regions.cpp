#include "roadway/intersection/adjoining_regions.h"

#include "platform/alignments/alignment.h"
#include "platform/framework/relations.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/intersection.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

namespace {

bool isSame(double a, double b) { return std::abs(a - b) <= corridorTolerance; }

StationSpan spanOf(const RvcDbCorridor& corridor, uint32_t b, uint32_t r) {
    return {corridor.regionStartStation(b, r)->station, corridor.regionEndStation(b, r)->station};
}

/// An end of a region, and the station at which the junction begins or ends there now.
struct Touch {
    CxDbObjectId corridorId;
    uint32_t baseline, region;
    RangeEnd end;
    double station;
    bool grows;
};

/// Finds the regions that reach up to where the junction lay on a road, and those that lie in its way now.
void findTouches(CxDbObjectId road, const StationSpan& before, const StationSpan& now, std::vector<Touch>& touches) {
    const StationSpan both{std::min(before.start, now.start), std::max(before.end, now.end)};
    for (const CxDbObjectId id : dependentsOf(road, desc<RvcDbCorridor>())) {
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        if (!corridor) continue;
        std::vector<Touch> found;
        bool isBuiltUpToIt = false; // else its regions pass below the junction on purpose
        for (const auto& [b, r] : corridor->imp().regionsAlong(road, both)) {
            if (corridor->isRegionFromIntersection(b, r)) continue;
            const auto start = *corridor->regionStartStation(b, r), end = *corridor->regionEndStation(b, r);
            const double leftBefore = now.start - start.station, leftBehind = end.station - now.end;
            const bool wasBehind = !start.follows && isSame(start.station, before.end),
                       wasBefore = !end.follows && isSame(end.station, before.start),
                       isInTheWay = start.station < now.end && end.station > now.start &&
                                    (end.station <= before.start || start.station >= before.end);
            if (!wasBehind && !wasBefore && !isInTheWay) continue;
            isBuiltUpToIt |= wasBehind || wasBefore;
            // One that the junction has passed lies on the other side of it.
            const bool isBehind = wasBehind   ? leftBehind > corridorTolerance
                                  : wasBefore ? leftBefore <= corridorTolerance
                                              : leftBehind > leftBefore;
            if (isBehind)
                found.push_back({id, b, r, RangeEnd::start, now.end, now.end < start.station});
            else
                found.push_back({id, b, r, RangeEnd::end, now.start, now.start > end.station});
        }
        if (isBuiltUpToIt) std::ranges::copy(found, std::back_inserter(touches));
    }
}

/// Moves the end of a region to the junction. The region grows up to the next one at most, and stays when nothing would
/// be left of it.
void moveEnd(const Touch& touch) {
    const auto corridor = open<RvcDbCorridor>(touch.corridorId, Access::write);
    if (!corridor) return;
    const auto [id, b, r, which, wanted, grows] = touch;
    const StationSpan span = spanOf(*corridor, b, r);
    const bool isEnd = which == RangeEnd::end;
    double station = wanted;
    for (uint32_t other = 0; other < *corridor->regionCount(b); ++other) {
        const StationSpan beside = spanOf(*corridor, b, other);
        if (isEnd && beside.start >= span.end - corridorTolerance) station = std::min(station, beside.start);
        if (!isEnd && beside.end <= span.start + corridorTolerance) station = std::max(station, beside.end);
    }
    const double left = isEnd ? station - span.start : span.end - station;
    if (left <= corridorTolerance || isSame(station, span.at(which))) return;
    if (isEnd)
        corridor->setRegionEndStation(b, r, station, false);
    else
        corridor->setRegionStartStation(b, r, station, false);
}

} // namespace

void moveAdjoiningRegions(RvcImpIntersection& intersection) {
    std::vector<Touch> touches;
    for (IntersectionRoad& each : intersection.roads) {
        const auto road = open<RvcDbAlignment>(each.alignmentId, Access::read);
        const auto now = intersection.rangeOfCurbReturns(each.alignmentId);
        if (!road || !now) continue;
        each.taken.follow(road->curve());
        if (each.taken.span) findTouches(each.alignmentId, *each.taken.span, *now, touches);
        each.taken = {*now, StationPlaces(road->curve())};
    }
    for (const bool grows : {false, true}) // those that give way make room for the others
        for (const Touch& touch : touches)
            if (touch.grows == grows) moveEnd(touch);
}

std::map<CxDbObjectId, StationSpan> stretchesOfJunctions(CxDbObjectId id) {
    std::map<CxDbObjectId, StationSpan> all;
    const auto road = open<RvcDbAlignment>(id, Access::read);
    for (const CxDbObjectId each : dependentsOf(id, desc<RvcDbIntersection>())) {
        const auto junction = open<RvcDbIntersection>(each, Access::read);
        const IntersectionRoad* there = junction ? std::as_const(*junction).imp().roadAlong(id) : nullptr;
        if (!road || !there) continue;
        IntersectionRoad::TakenStretch taken = there->taken;
        taken.follow(road->curve());
        if (taken.span) all.emplace(each, *taken.span);
    }
    return all;
}
