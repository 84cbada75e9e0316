#include "roadway/intersection/adjoining_regions.h"

#include "platform/alignments/alignment.h"
#include "platform/framework/relations.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/intersection.h"

#include <algorithm>
#include <cmath>

namespace {

bool isSame(double a, double b) { return std::abs(a - b) <= corridorTolerance; }

StationSpan spanOf(const RvcDbCorridor& corridor, uint32_t b, uint32_t r) {
    return {corridor.regionStartStation(b, r)->station, corridor.regionEndStation(b, r)->station};
}

/// Where the curb returns of the junction began and ended on its two roads, as the intersection notes it: for each end
/// the station and the place.
class NotedEnds {
public:
    explicit NotedEnds(const RvcDbIntersection& intersection) {
        const RvcAttribute* noted = intersection.imp().attributes().find(attr::ixJunctionEnds);
        if (noted) numbers_ = noted->get<std::vector<double>>().value_or(std::vector<double>());
    }
    /// The stretch of a road, which was edited since. As the ends of regions do, it has stayed at its place, or, when
    /// the road has left that, at its station. None: nothing was noted.
    std::optional<StationSpan> on(const RvcDbAlignment& road, size_t number) const {
        const size_t first = number * 2 * perEnd;
        if (numbers_.size() < first + 2 * perEnd) return {};
        const auto now = [&](size_t i) {
            return road.stationOf({numbers_[i + 1], numbers_[i + 2], 0}, corridorTolerance).value_or(numbers_[i]);
        };
        const auto [start, end] = std::minmax({now(first), now(first + perEnd)}); // the road may run the other way now
        return StationSpan{start, end};
    }
    static void add(std::vector<double>& numbers, const RvcDbAlignment& road, const StationSpan& span) {
        for (const double station : {span.start, span.end}) {
            const CxGePoint3d place = road.pointAt(station).value_or(CxGePoint3d());
            numbers.insert(numbers.end(), {station, place.x, place.y});
        }
    }

private:
    static constexpr size_t perEnd = 3;
    std::vector<double> numbers_;
};

/// An end of a region, and the station at which the junction begins or ends there now.
struct Touch {
    CxDbObjectId corridorId;
    uint32_t baseline, region;
    RangeEnd end;
    double station;
    bool grows;
};

/// Finds the regions that reach up to where the junction lay on a road.
void findTouches(CxDbObjectId road, const StationSpan& before, const StationSpan& now, std::vector<Touch>& touches) {
    for (const CxDbObjectId id : dependentsOf(road, desc<RvcDbCorridor>())) {
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        if (!corridor) continue;
        for (const auto& [b, r] : corridor->imp().regionsAlong(road, before)) {
            const auto start = *corridor->regionStartStation(b, r), end = *corridor->regionEndStation(b, r);
            const bool isBehind = !start.follows && isSame(start.station, before.end),
                       isBefore = !end.follows && isSame(end.station, before.start);
            if ((!isBehind && !isBefore) || corridor->isRegionFromIntersection(b, r)) continue;
            if (isBehind)
                touches.push_back({id, b, r, RangeEnd::start, now.end, now.end < start.station});
            else
                touches.push_back({id, b, r, RangeEnd::end, now.start, now.start > end.station});
        }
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

void noteJunctionEnds(RvcDbIntersection& intersection, const RvcImpIntersection& junction) {
    std::vector<double> ends;
    for (size_t i = 0; i < junction.roads.size(); ++i) {
        const CxDbObjectId id = junction.roads[i].alignmentId;
        const auto road = open<RvcDbAlignment>(id, Access::read);
        const auto span = junction.rangeOfCurbReturns(id);
        if (!road || !span) return;
        NotedEnds::add(ends, *road, *span);
    }
    intersection.imp().setAttributeValue({attr::ixJunctionEnds, std::move(ends)});
}

void moveAdjoiningRegions(RvcDbIntersection& intersection) {
    const NotedEnds before(intersection);
    std::vector<Touch> touches;
    const auto& roads = intersection.getRoads();
    for (size_t i = 0; i < roads.size(); ++i) {
        const CxDbObjectId id = roads[i].alignmentId;
        const auto road = open<RvcDbAlignment>(id, Access::read);
        const auto junction = intersection.imp().rangeOfCurbReturns(id);
        if (!road || !junction) return;
        if (const auto noted = before.on(*road, i)) findTouches(id, *noted, *junction, touches);
    }
    for (const bool grows : {false, true}) // those that give way make room for the others
        for (const Touch& touch : touches)
            if (touch.grows == grows) moveEnd(touch);
    noteJunctionEnds(intersection, intersection.imp());
}
