/*
 * Finds the stations of a region that come from its targets, by sampling each target, carrying its
 * stations over to the baseline and adding some beside its ends. Results are kept at two levels:
 * one set for a list of targets, and below it one for each single target, used again while the
 * state of the objects involved stays the same. Both cover the whole baseline, so a region only
 * cuts its piece out of them.
 */
#include "roadway/corridor/rebuild/target_stations.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/framework/drawing_data.h"
#include "roadway/common/content_state.h"
#include "roadway/common/target_points.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

struct KindOfOption {
    uint32_t option, kinds;
};
// Each row also brings forTargets, so geometry with mid-ordinate gives geometry, midOrdinate and
// forTargets. Without any option the result is 0, which turns the sampling off but not the
// stations beside the ends.
constexpr KindOfOption kindsOfOptions[] = {
    {TargetStations::midOrdinate, StationKind::midOrdinate | StationKind::forTargets},
    {TargetStations::geometry, StationKind::geometry | StationKind::forTargets},
    {TargetStations::increments, StationKind::increments | StationKind::arcIncrements | StationKind::forTargets},
};

uint32_t kindsOf(uint32_t options) {
    uint32_t kinds = 0;
    for (const KindOfOption& each : kindsOfOptions)
        if (options & each.option) kinds |= each.kinds;
    return kinds;
}

/// The stations beside single targets, with the state of the target and the road in which they were found. An edit
/// changes few of thousands of targets, and it takes long to find the part of a road beside which one of them runs.
struct StationsBesideTargets {
    struct Known {
        uint64_t state = 0; // see ContentState
        std::set<double> stations;
    };
    std::map<std::pair<TesObjectReference, TargetStationsKey>, Known> byTarget; // the keys name no list
};

/// The target as an alignment, in the coordinates of this drawing. Null: it has no stations.
std::shared_ptr<const RvcDbAlignment> alignmentOf(const TesObjectReference& target) {
    const auto drawn = open<RvcDbAlignment>(target.id(), Access::read);
    if (!drawn) return getTemporaryAlignment(target);
    AlignmentPath path = drawn->path();
    path.transformBy(target.placement());
    return std::make_shared<RvcDbAlignment>(std::move(path));
}

/// The stations of the whole baseline that belong to one target.
const std::set<double>& stationsBeside(const RvcDbAlignment& baseline, const TesObjectReference& target,
                                       const RvcRegionFrequency& frequency, TargetStationsKey sampling) {
    // With the list taken out of the key, two lists that name the same target share one entry.
    sampling.targets = nullptr;
    auto& known = drawingData<StationsBesideTargets>(*baseline.database()).byTarget[{target, sampling}];
    ContentState state;
    for (const CxDbObjectId id : {baseline.objectId(), target.id(), target.insert()})
        state.add(id);
    // A new entry starts with state 0, so 0 must not count as a match: its empty set would pass
    // for a finished result.
    if (state.number() != 0 && state.number() == known.state) return known.stations;
    // Drops the old stations together with the old state. A target without an alignment keeps the
    // empty set as its result.
    known = {state.number()};
    if (const auto line = alignmentOf(target))
        RvcTargetStationCollector(baseline, everywhere, frequency, known.stations)
            .addAlignmentStations(*line, everywhere, {baseline.curve(), line->curve()});
    return known.stations;
}

} // namespace

RvcTargetStationCollector::RvcTargetStationCollector(const RvcDbAlignment& baseline, const StationSpan& region,
                                                     const RvcRegionFrequency& frequency, std::set<double>& stations)
    : baseline_(baseline),
      region_(region),
      frequency_(frequency),
      stations_(stations),
      kinds_(kindsOf(frequency.optionB)),
      margin_(frequency.marginAtTargetEnds(baseline.database())) {}

bool RvcTargetStationCollector::addAlignmentStations(const RvcDbAlignment& target, const StationSpan& within,
                                                     const LineBeside& course, const RvcDbAlignment* offset) {
    // Leads a station of the target to one of the baseline, by way of the offset alignment when
    // there is one. The result is empty as soon as one step finds no place.
    const auto beside = [&](double station) {
        if (offset) {
            const auto place = target.pointAt(station);
            const auto across = place ? offset->stationOffsetOf(*place) : std::nullopt;
            if (!across) return std::optional<double>();
            station = across->station;
        }
        const auto there = course.placeOf(station);
        return there ? std::optional(there->station) : std::nullopt;
    };
    bool added = false;
    if (kinds_) {
        // Where the two spans do not meet, the start lies behind the end: 0 to 100 and 150 to 200
        // give 150 to 100, and add then refuses every station.
        const StationSpan inside{std::max(within.start, region_.start), std::min(within.end, region_.end)};
        for (const double station :
             target.sampleStations(kinds_, frequency_.targetCurveFrequency, frequency_.targetCurveMidOrdinate))
            if (const auto there = beside(station)) added |= add(*there, inside);
    }
    if (margin_ > 0) {
        // Sorted by baseline station, so a target that runs against the baseline needs no case of
        // its own.
        std::set<double> ends;
        for (const double end : {target.startStation(), target.endStation()})
            if (const auto there = beside(end)) ends.insert(*there);
        added |= addBesideEnds(ends, within);
    }
    return added;
}

void RvcTargetStationCollector::addTargetStations(const CopyOnWrite<std::vector<TesObjectReference>>& targets) {
    const TargetStationsKey key{targets.held(),
                                baseline_.objectId(),
                                kinds_,
                                frequency_.targetCurveFrequency,
                                frequency_.targetCurveMidOrdinate,
                                margin_};
    std::set<double> found;
    const std::set<double>* all = targetStations().find(key);
    if (!all) {
        RvcTargetStationCollector along(baseline_, everywhere, frequency_, found);
        for (const TesObjectReference& each : *targets)
            for (const double station : stationsBeside(baseline_, each, frequency_, key))
                along.add(station, everywhere);
        targetStations().set(key, found);
        all = &found;
    }
    // Leaves out both ends of the region: of 100, 150 and 200, a region from 100 to 200 takes only
    // 150.
    for (auto each = all->upper_bound(region_.start); each != all->end() && *each < region_.end; ++each)
        add(*each, region_);
}

bool RvcTargetStationCollector::add(double station, const StationSpan& within) {
    if (!(within.start < station && station < within.end) || findStation(stations_, station) != stations_.end())
        return false;
    stations_.insert(station);
    return true;
}

// Widens the span by two margins because add compares strictly. With a margin of 0.5 and a span
// that ends at 200, the station 200.5 would fail against a limit of 200.5 but passes against 201,
// if the region reaches that far.
bool RvcTargetStationCollector::addBesideEnds(const std::set<double>& ends, const StationSpan& within) {
    if (ends.empty()) return false;
    // A target that ends where `within` does has its station behind that.
    const StationSpan inside{std::max(within.start - 2 * margin_, region_.start),
                             std::min(within.end + 2 * margin_, region_.end)};
    // Both calls run before the two results are joined; inside the expression, a first success
    // would skip the second station. A single end at 150 with a margin of 0.5 gives 149.5 and
    // 150.5.
    const bool before = add(*ends.begin() - margin_, inside), after = add(*ends.rbegin() + margin_, inside);
    return before || after;
}
