// At which stations a region samples its baseline.

#include "platform/base/event_log.h"
#include "platform/framework/texts.h"
#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "platform/math/fuzzy.h"
#include "roadway/corridor/model/region.h"
#include "roadway/corridor/rebuild/station_sets.h"
#include "roadway/frame/app.h"

#include <algorithm>

namespace {

void warnOfEnd(const RvcDbAlignment& alignment, double regionEnd) {
    constexpr double decimals = 0.01;
    const std::string module = roadwayAppName();
    const double end = alignment.endStation();
    postEvent({.kind = RvcEvent::warning,
               .source = resourceText(module, 1366),
               .message = formatText(resourceText(module, 1302), alignment.stationText(regionEnd, decimals),
                                     alignment.stationText(end, decimals), alignment.name()),
               .place = EventPlace{.zoom = true,
                                   .text = resourceText(module, 1467),
                                   .minimum = alignment.pointAt(end).value_or(CxGePoint3d())}},
              alignment.database());
}

} // namespace

void keepApart(std::set<double>& stations) {
    for (auto station = stations.begin(); station != stations.end();) {
        auto next = std::next(station);
        while (next != stations.end() && *next - *station <= corridorTolerance)
            next = stations.erase(next);
        station = next;
    }
}

std::set<double> RvcImpCorridor::ASSEMBLY_STATIONS::computeStations(const RvcDbAlignment& alignment,
                                                                    const RvcDbVAlignment* profile,
                                                                    const StationSpan& span) const {
    if (RvcGeUtils::fuzzyGreaterThan(span.end, alignment.endStation(), corridorTolerance))
        warnOfEnd(alignment, span.end);
    const double start = span.start, end = std::min(span.end, alignment.endStation());
    const uint32_t kinds = frequencyOptions | StationKind::increments | StationKind::rangeStart | StationKind::rangeEnd;

    std::set<double> stations;
    const auto add = [&](const std::vector<double>& sampled) {
        for (const double station : sampled)
            stations.insert(std::min(std::max(station, start), end));
    };
    add(alignment.sampleStations(kinds, {tangentFrequency, curveFrequency, spiralFrequency, curveMidOrdinate}, start,
                                 end));
    if (profile)
        add(profile->sampleStations((kinds & ~StationKind::horizontal) | StationKind::profileCurves,
                                    profileCurveFrequency, start, end));
    keepApart(stations);
    return stations;
}
