// How a corridor draws the patterns on its slopes.

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/features/slope_pattern_iterator.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

namespace {

/// The stretch of a pattern on the alignment of the upper line, maybe against the baseline. Stations
/// are stored as those of the baseline.
StationSpan spanOf(const SlopePattern& pattern, const RvcCorridorFeatureLine& upper, const CorridorBaseline& baseline,
                   const RvcDbAlignment& alignment) {
    const auto main = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
    const auto there = [&](double station, double otherwise) {
        if (!main || main->objectId() == alignment.objectId() || !main->frameAt(station)) return station;
        return baseline.lineBeside(alignment)->at(station).value_or(otherwise);
    };
    const StationSpan whole{alignment.startStation(), alignment.endStation()};
    StationSpan span = everywhere;
    double StationSpan::*start = &StationSpan::start, StationSpan::*end = &StationSpan::end;
    if (upper.points.front().station > upper.points.back().station) std::swap(start, end);
    if (!pattern.fromStart) span.*start = there(pattern.span.start, whole.*start);
    if (!pattern.toEnd) span.*end = there(pattern.span.end, whole.*end);
    return span;
}

/// Counts the stations of a line along the alignment of the upper line, on the leg beside which its own alignment runs.
RvcCorridorFeatureLine measuredAlong(const RvcDbAlignment& alignment, const RvcCorridorFeatureLine& upper,
                                     const RvcDbAlignment& own, RvcCorridorFeatureLine line) {
    const auto [first, last] = std::ranges::minmax(upper.points, {}, &RvcCorridorFeatureLine::Point::station);
    const auto course = alignment.lineBeside(own, {first.station, last.station});
    for (RvcCorridorFeatureLine::Point& point : line.points)
        if (const auto leg = course->placeOf(point.station))
            point.station = alignment.curve().stationOffsetOf(point.location, leg->station)->station;
    return line;
}

} // namespace

void drawSlopePatterns(const RvcDispRepTDataCorridor& data) {
    const RvcImpCorridor& corridor = data.corridor->imp();
    for (const SlopePattern& pattern : corridor.slopePatterns) {
        const FeatureLineAddress &address = pattern.upper.address, &below = pattern.lower.address;
        const auto *upper = corridor.getFeatureLine(address), *lower = corridor.getFeatureLine(below);
        const auto style = open<RvcDbSlopePatternStyle>(pattern.styleId, Access::read);
        if (!upper || upper->points.empty() || !lower || !style) continue;
        const auto alignment =
            open<RvcDbAlignment>(corridor.alignmentOfLines(address.baseline, address.owner), Access::read);
        if (!alignment) continue;
        const StationSpan span = spanOf(pattern, *upper, corridor.baselines[address.baseline], *alignment);
        RvcCorridorFeatureLine measured;
        const auto own = open<RvcDbAlignment>(corridor.alignmentOfLines(below.baseline, below.owner), Access::read);
        if (own && own->objectId() != alignment->objectId()) {
            measured = measuredAlong(*alignment, *upper, *own, *lower);
            lower = &measured;
        }
        for (const ShownRegion& region : shownRegions(corridor, address.baseline, address.owner)) {
            const auto shown = intersectRanges(region.span, span);
            if (!shown) continue;
            RvcCorridorSlopePatternIterator lines(*upper, *lower, *shown);
            style->draw(*data.stream, lines);
        }
    }
}
