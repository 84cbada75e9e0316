// Which region of a baseline a station belongs to.

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/corridor/model/baseline.h"

#include <algorithm>

using namespace RvcGeUtils;

bool RegionRange::contains(double station) const {
    const bool isAfterStart = includesStart ? fuzzyGreaterThanEq(station, start, corridorTolerance) : station > start;
    return isAfterStart && fuzzyLessThanEq(station, end, corridorTolerance);
}

std::vector<RegionRange> CorridorBaseline::regionRanges() const {
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    std::vector<RegionRange> ranges;
    for (const CorridorRegion& region : regions) {
        RegionRange range{region.stations.range.on(alignment.get())};
        const bool touches = !ranges.empty() && fuzzyEqual(range.start, ranges.back().end, corridorTolerance);
        range.includesStart = regions.size() == 1 || (alignment && !touches);
        ranges.push_back(range);
    }
    return ranges;
}

std::optional<uint32_t> CorridorBaseline::regionIndexAt(double station) const {
    const auto ranges = regionRanges();
    const auto found = std::ranges::find_if(ranges, [&](const RegionRange& range) { return range.contains(station); });
    if (found == ranges.end()) return {};
    return static_cast<uint32_t>(found - ranges.begin());
}
