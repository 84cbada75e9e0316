// At which stations a region samples its baseline.

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/fuzzy.h"
#include "platform/profiles/profile.h"
#include "roadway/common/events.h"
#include "roadway/corridor/model/region.h"
#include "roadway/corridor/rebuild/station_sets.h"

#include <algorithm>

namespace {

constexpr ResourceText endsBehindAlignment{1302}, profileIsShort{1827}, offsetWithoutProfile{1831};

/// Warns the user. The text names two stations of the alignment, then that; `at` is shown to the user.
void warn(const ResourceText& text, const RvcDbAlignment& alignment, double first, double second, double at) {
    constexpr double decimals = 0.01;
    const std::string message = resourceText(text, alignment.stationText(first, decimals),
                                             alignment.stationText(second, decimals), alignment.name());
    postEvent(rebuildEvent(RvcEvent::warning, message, alignment.pointAt(at).value_or(CxGePoint3d())),
              alignment.database());
}

} // namespace

void warnOfMissingElevations(const RvcDbAlignment& alignment, const RvcDbVAlignment& profile, const StationSpan& span) {
    const double first = profile.startStation(), last = profile.endStation();
    const bool startsLate = RvcGeUtils::fuzzyLessThan(span.start, first, corridorTolerance);
    if (span.start < span.end && (startsLate || RvcGeUtils::fuzzyGreaterThan(span.end, last, corridorTolerance)))
        warn(profileIsShort, alignment, first, last, startsLate ? first : last);
}

void warnOfMissingProfile(const RvcDbAlignment& alignment, const StationSpan& span) {
    warn(offsetWithoutProfile, alignment, span.start, span.end, span.start);
}

void keepApart(std::set<double>& stations) {
    for (auto station = stations.begin(); station != stations.end();) {
        auto next = std::next(station);
        while (next != stations.end() && *next - *station <= corridorTolerance)
            next = stations.erase(next);
        station = next;
    }
}

std::set<double> RegionStations::computeStations(const RvcDbAlignment& alignment, const RvcDbVAlignment* profile,
                                                 const StationSpan& span) const {
    if (span.start < alignment.endStation() &&
        RvcGeUtils::fuzzyGreaterThan(span.end, alignment.endStation(), corridorTolerance))
        warn(endsBehindAlignment, alignment, span.end, alignment.endStation(), alignment.endStation());
    const double start = std::max(span.start, alignment.startStation()),
                 end = std::min(span.end, alignment.endStation());
    if (profile) warnOfMissingElevations(alignment, *profile, {start, end});
    const Samples samples = sample(alignment, profile, {start, end}, StationKind::rangeStart | StationKind::rangeEnd);

    std::set<double> stations;
    for (const auto* sampled : {&samples.horizontal, &samples.vertical})
        for (const double station : *sampled)
            stations.insert(std::min(std::max(station, start), end));
    keepApart(stations);
    return stations;
}
