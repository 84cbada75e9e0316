#include "roadway/corridor/editing/junction_neighbours.h"

#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/intersection_hooks.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

namespace {

bool isSame(double a, double b) { return std::abs(a - b) <= corridorTolerance; }

/// The length that a region keeps while a junction hides it: just enough for two different ends.
constexpr double hiddenLength = 2 * corridorTolerance;

/// The end of a region that moves with a junction, and the station at which this begins or ends there now.
struct Touch {
    RangeEnd end;
    double station;
    bool wasThere; // else it only lies in the way
    bool grows;
};

/// Finds the end at which a region reached up to a junction, or with which it lies in its way now.
std::optional<Touch> touchOf(const CorridorRegion& region, const StationSpan& before, const StationSpan& now) {
    const double start = region.stations.range.start(), end = region.stations.range.end(),
                 leftBefore = now.start - start, leftBehind = end - now.end;
    const auto [wasBehind, wasBefore] = endsAtJunction(region, before);
    const bool isInTheWay = start < now.end && end > now.start && (end <= before.start || start >= before.end);
    if (!wasBehind && !wasBefore && !isInTheWay) return {};
    // One that the junction has passed lies on the other side of it, and a hidden one below its nearer end.
    const bool staysBehind = wasBehind && leftBehind > corridorTolerance,
               staysBefore = wasBefore && leftBefore > corridorTolerance,
               isBehind = staysBehind || (!staysBefore && leftBehind > leftBefore);
    const bool wasThere = wasBehind || wasBefore;
    if (isBehind) return Touch{RangeEnd::start, now.end, wasThere, now.end < start};
    return Touch{RangeEnd::end, now.start, wasThere, now.start > end};
}

/// Moves the end of a region to the junction.
void moveEnd(RvcDbCorridor& corridor, uint32_t b, uint32_t r, const Touch& touch) {
    const CorridorBaseline& baseline = std::as_const(corridor).imp().baselines[b];
    const auto spanOf = [](const CorridorRegion& region) {
        return StationSpan{region.stations.range.start(), region.stations.range.end()};
    };
    const StationSpan span = spanOf(baseline.regions[r]);
    const bool isEnd = touch.end == RangeEnd::end;
    double station =
        isEnd ? std::max(touch.station, span.start + hiddenLength) : std::min(touch.station, span.end - hiddenLength);
    for (const RegionList* all : {&baseline.regions, &baseline.regionsAway}) // to these their place is kept
        for (const CorridorRegion& other : *all) {
            const StationSpan beside = spanOf(other);
            if (isEnd && beside.start >= span.end - corridorTolerance) station = std::min(station, beside.start);
            if (!isEnd && beside.end <= span.start + corridorTolerance) station = std::max(station, beside.end);
        }
    if (isSame(station, span.at(touch.end))) return;
    const WriteAccess access(corridor);
    if (!access) return;
    if (isEnd)
        corridor.setRegionEndStation(b, r, station, false);
    else
        corridor.setRegionStartStation(b, r, station, false);
}

} // namespace

EndsAtJunction endsAtJunction(const CorridorRegion& region, const StationSpan& taken) {
    const StationRange& range = region.stations.range;
    const bool isHidden =
        isSame(range.end() - range.start(), hiddenLength) && taken.covers({range.start(), range.end()});
    return {.start = !range.followsStart && (isHidden || isSame(range.start(), taken.end)),
            .end = !range.followsEnd && (isHidden || isSame(range.end(), taken.start))};
}

bool giveWay(RvcDbCorridor& corridor, uint32_t b, uint32_t r, const StationSpan& taken) {
    const double start = corridor.regionStartStation(b, r)->station, end = corridor.regionEndStation(b, r)->station;
    if (end <= taken.start + corridorTolerance || start >= taken.end - corridorTolerance) return true;
    const double before = taken.start - start, after = end - taken.end;
    if (std::max(before, after) <= corridorTolerance) {
        corridor.deleteRegion(b, r);
        return false;
    }
    return before >= after ? corridor.setRegionEndStation(b, r, taken.start, false)
                           : corridor.setRegionStartStation(b, r, taken.end, false);
}

void followJunction(RvcDbCorridor& corridor, CxDbObjectId road, const StationSpan& now, const JunctionBefore& before) {
    struct Found {
        uint32_t baseline, region;
        Touch touch;
    };
    std::vector<Found> all;
    for (const auto& [b, r] : corridor.imp().regionsAlong(road, everywhere)) {
        const CorridorRegion& region = *std::as_const(corridor).imp().regionAt(b, r);
        const auto touch = touchOf(region, before(region), now);
        const Guid& baseline = std::as_const(corridor).imp().baselines[b].guid;
        if (touch && !intersectionHooks().hasLaidOut(corridor.objectId(), baseline, region.stations.guid))
            all.push_back({b, r, *touch});
    }
    if (std::ranges::none_of(all, [](const Found& each) { return each.touch.wasThere; })) return;
    for (const bool grows : {false, true}) // those that give way make room for the others
        for (const auto& [b, r, touch] : all)
            if (touch.grows == grows) moveEnd(corridor, b, r, touch);
}
