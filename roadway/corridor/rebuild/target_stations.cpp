#include "roadway/corridor/rebuild/target_stations.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "roadway/common/target_points.h"

#include <algorithm>

namespace {

struct KindOfOption {
    uint32_t option, kinds;
};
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
        const StationSpan inside{std::max(within.start, region_.start), std::min(within.end, region_.end)};
        for (const double station :
             target.sampleStations(kinds_, frequency_.targetCurveFrequency, frequency_.targetCurveMidOrdinate))
            if (const auto there = beside(station)) added |= add(*there, inside);
    }
    if (margin_ > 0) {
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
        for (const TesObjectReference& each : *targets) {
            std::shared_ptr<const RvcDbAlignment> target = getTemporaryAlignment(each);
            if (const auto drawn = open<RvcDbAlignment>(each.id(), Access::read)) {
                AlignmentPath path = drawn->path();
                path.transformBy(each.placement());
                target = std::make_shared<RvcDbAlignment>(std::move(path));
            }
            if (target) along.addAlignmentStations(*target, everywhere, {baseline_.curve(), target->curve()});
        }
        targetStations().set(key, found);
        all = &found;
    }
    for (auto each = all->upper_bound(region_.start); each != all->end() && *each < region_.end; ++each)
        add(*each, region_);
}

bool RvcTargetStationCollector::add(double station, const StationSpan& within) {
    if (!(within.start < station && station < within.end) || findStation(stations_, station) != stations_.end())
        return false;
    stations_.insert(station);
    return true;
}

bool RvcTargetStationCollector::addBesideEnds(const std::set<double>& ends, const StationSpan& within) {
    if (ends.empty()) return false;
    const StationSpan inside{std::max(within.start - 2 * margin_, region_.start),
                             std::min(within.end + 2 * margin_, region_.end)};
    const bool before = add(*ends.begin() - margin_, inside), after = add(*ends.rbegin() + margin_, inside);
    return before || after;
}
