// Which region of a baseline a station belongs to.

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/corridor/model/baseline.h"

#include <algorithm>
#include <numeric>

using namespace RvcGeUtils;

bool RegionRange::contains(double station) const {
    const bool isAfterStart = includesStart ? fuzzyGreaterThanEq(station, start, corridorTolerance) : station > start;
    return isAfterStart && fuzzyLessThanEq(station, end, corridorTolerance);
}

std::vector<StationSpan> CorridorBaseline::regionSpans() const {
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    std::vector<StationSpan> spans;
    for (const CorridorRegion& region : regions)
        spans.push_back(region.stations.range.on(alignment.get()));
    return spans;
}

std::vector<RegionRange> CorridorBaseline::regionRanges() const {
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    std::vector<RegionRange> ranges;
    for (const StationSpan& span : regionSpans())
        ranges.push_back({span});
    std::vector<double> ends;
    for (const RegionRange& range : ranges)
        if (range.start < range.end) ends.push_back(range.end);
    std::ranges::sort(ends);
    for (RegionRange& range : ranges) {
        const auto end = std::ranges::lower_bound(ends, range.start - corridorTolerance);
        const bool touches = end != ends.end() && fuzzyEqual(range.start, *end, corridorTolerance);
        range.includesStart = regions.size() == 1 || (alignment && !touches);
    }
    return ranges;
}

StationSpan CorridorBaseline::regionSpan(uint32_t region) const {
    return regions[region].stations.range.on(open<RvcDbAlignment>(alignmentId, Access::read).get());
}

std::vector<uint32_t> CorridorBaseline::regionsByStation() const {
    const std::vector<RegionRange> ranges = regionRanges();
    std::vector<uint32_t> places(ranges.size());
    std::iota(places.begin(), places.end(), 0);
    std::ranges::stable_sort(places, {}, [&](uint32_t place) { return ranges[place].start; });
    return places;
}

std::optional<uint32_t> CorridorBaseline::regionBeside(uint32_t region, RangeEnd end) const {
    const std::vector<uint32_t> places = regionsByStation();
    const auto place = std::ranges::find(places, region);
    if (place == places.end() || (end == RangeEnd::start && place == places.begin())) return {};
    const auto next = end == RangeEnd::start ? std::prev(place) : std::next(place);
    return next == places.end() ? std::nullopt : std::optional(*next);
}

std::optional<uint32_t> CorridorBaseline::regionIndexAt(double station) const {
    const auto ranges = regionRanges();
    const auto found = std::ranges::find_if(ranges, [&](const RegionRange& range) { return range.contains(station); });
    if (found == ranges.end()) return {};
    return static_cast<uint32_t>(found - ranges.begin());
}
