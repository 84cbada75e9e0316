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

/// The length that a region keeps while a junction covers it: just enough for two different ends.
constexpr double coveredLength = 2 * corridorTolerance;

/// What a junction does to a region beside it.
struct Touch {
    StationSpan own;        // where the region lies without this junction
    EndsAtJunction adjoins; // ends that move with the junction; a region without one only makes room for it
    RangeEnd end;           // that lies at the junction now
    double station;         // of this end, if no other region is in its way
    EndsAtJunction were;    // ends that lay at the junction before; without one the region had made no room for it

    bool wasThere() const { return were.start || were.end; }
    bool isFollower() const { return adjoins.start || adjoins.end; }
    /// Regions move in this order: those that follow the junction grow into the room that others have left.
    int turn() const { return isFollower() ? (end == RangeEnd::end) == (station > own.at(end)) ? 2 : 1 : 0; }
};

/// Finds what a junction does to a region that reached up to it, has made room for it, or lies in its way now.
std::optional<Touch> touchOf(const CorridorRegion& region, const StationSpan& before, const StationSpan& now) {
    const StationRange& range = region.stations.range;
    const double start = range.start(), end = range.end();
    const EndsAtJunction were = endsAtJunction(region, before);
    const bool wasThere = were.start || were.end,
               isInTheWay = start < now.end && end > now.start && (end <= before.start || start >= before.end);
    if (!wasThere && !isInTheWay) return {};
    const StationSpan own{were.start ? range.ownStart.value_or(start) : start,
                          were.end ? range.ownEnd.value_or(end) : end};
    const EndsAtJunction adjoins{were.start && (range.hasAdjoined || !range.ownStart),
                                 were.end && (range.hasAdjoined || !range.ownEnd)};
    // One that the junction has passed lies on the other side of it.
    const double leftBefore = now.start - own.start, leftBehind = own.end - now.end;
    const bool staysBehind = adjoins.start && leftBehind > corridorTolerance,
               staysBefore = adjoins.end && leftBefore > corridorTolerance,
               isBehind = staysBehind || (!staysBefore && leftBehind > leftBefore);
    Touch touch{own, adjoins, isBehind ? RangeEnd::start : RangeEnd::end, isBehind ? now.end : now.start, were};
    if (!touch.isFollower()) touch.station = isBehind ? std::max(now.end, own.start) : std::min(now.start, own.end);
    return touch;
}

/// Gives a region its place beside the junction.
void moveEnds(RvcDbCorridor& corridor, uint32_t b, uint32_t r, const Touch& touch) {
    const CorridorBaseline& baseline = std::as_const(corridor).imp().baselines[b];
    const StationRange& range = baseline.regions[r].stations.range;
    const StationSpan& own = touch.own;
    const bool isEnd = touch.end == RangeEnd::end;
    StationSpan now = own;
    (isEnd ? now.end : now.start) = touch.station;
    for (const RegionList* all : {&baseline.regions, &baseline.regionsAway}) // to these their place is kept
        for (const CorridorRegion& other : *all) {
            const double start = other.stations.range.start(), end = other.stations.range.end();
            if (start >= range.end() - corridorTolerance) now.end = std::min(now.end, start);
            if (end <= range.start() + corridorTolerance) now.start = std::max(now.start, end);
        }
    const bool isCovered = now.end - now.start <= corridorTolerance;
    if (isCovered)
        now = isEnd ? StationSpan{own.start, own.start + coveredLength} : StationSpan{own.end - coveredLength, own.end};
    const bool startMoves = !isSame(now.start, range.start()), endMoves = !isSame(now.end, range.end());
    if (!startMoves && !endMoves) return;
    const WriteAccess access(corridor);
    if (!access) return;
    if (startMoves) corridor.setRegionStartStation(b, r, now.start, false);
    if (endMoves) corridor.setRegionEndStation(b, r, now.end, false);
    StationRange& kept = corridor.imp().editRegion(b, r)->stations.range;
    const auto belongsTo = [&](double place, double station) {
        return isCovered || (!touch.isFollower() && !isSame(place, station)) ? std::optional(place) : std::nullopt;
    };
    if (touch.were.start || startMoves) kept.ownStart = belongsTo(own.start, now.start);
    if (touch.were.end || endMoves) kept.ownEnd = belongsTo(own.end, now.end);
    kept.hasAdjoined = isCovered && touch.isFollower();
}

} // namespace

EndsAtJunction endsAtJunction(const CorridorRegion& region, const StationSpan& taken) {
    const StationRange& range = region.stations.range;
    const bool isCovered = (range.ownStart || range.ownEnd) && taken.covers({range.start(), range.end()});
    return {.start = !range.followsStart && (isCovered || isSame(range.start(), taken.end)),
            .end = !range.followsEnd && (isCovered || isSame(range.end(), taken.start))};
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
    if (std::ranges::none_of(all, [](const Found& each) { return each.touch.wasThere(); })) return;
    std::ranges::stable_sort(all, {}, [](const Found& each) { return each.touch.turn(); });
    for (const auto& [b, r, touch] : all)
        moveEnds(corridor, b, r, touch);
}
