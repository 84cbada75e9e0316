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
    const bool startsLate = !profile.elevationAt(span.start);
    if (span.start < span.end && (startsLate || !profile.elevationAt(span.end)))
        warn(profileIsShort, alignment, first, last, startsLate ? first : last);
}

void warnOfMissingProfile(const RvcDbAlignment& alignment, const StationSpan& span) {
    warn(offsetWithoutProfile, alignment, span.start, span.end, span.start);
}

StationSpan buildablePart(const StationSpan& span, const RvcDbAlignment& alignment, const RvcDbVAlignment* profile) {
    StationSpan part{std::max(span.start, alignment.startStation()), std::min(span.end, alignment.endStation())};
    if (profile && !profile->elevationAt(part.start)) part.start = std::max(part.start, profile->startStation());
    if (profile && !profile->elevationAt(part.end)) part.end = std::min(part.end, profile->endStation());
    return part;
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
    if (profile) warnOfMissingElevations(alignment, *profile, buildablePart(span, alignment, nullptr));
    const auto [start, end] = buildablePart(span, alignment, profile);
    const Samples samples = sample(alignment, profile, {start, end}, StationKind::rangeStart | StationKind::rangeEnd);

    std::set<double> stations;
    for (const auto* sampled : {&samples.horizontal, &samples.vertical})
        for (const double station : *sampled)
            stations.insert(station);
    return stations;
}
