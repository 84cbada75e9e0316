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

namespace {

bool touches(const StationSpan& region, const StationSpan& stretch) {
    constexpr double near = 2 * corridorTolerance; // whatever counts as the same station
    return region.start <= stretch.end + near && region.end >= stretch.start - near;
}

/// The stretch in which some regions lie.
struct RegionReach {
    explicit RegionReach(const auto& regions) {
        for (const CorridorRegion& region : regions) {
            const StationRange& range = region.stations.range;
            span.start = std::min(span.start, range.followsStart ? everywhere.start : range.start());
            span.end = std::max(span.end, range.followsEnd ? everywhere.end : range.end());
        }
    }
    StationSpan span{everywhere.end, everywhere.start};
};

/// For each of some baselines its alignment, and the stretch in which its regions lie.
struct BaselineReaches {
    explicit BaselineReaches(const auto& baselines) {
        for (const CorridorBaseline& baseline : baselines) {
            StationSpan reach{everywhere.end, everywhere.start};
            for (const RegionReach& part : baseline.regions.template findings<RegionReach>())
                reach = {std::min(reach.start, part.span.start), std::max(reach.end, part.span.end)};
            all.emplace_back(baseline.alignmentId, reach);
        }
    }
    std::vector<std::pair<CxDbObjectId, StationSpan>> all;
};

} // namespace

std::vector<uint32_t> CorridorBaseline::regionsIn(const StationSpan& stretch) const {
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    std::vector<uint32_t> places =
        regions.placesWhereFound<RegionReach>([&](const RegionReach& part) { return touches(part.span, stretch); });
    std::erase_if(
        places, [&](uint32_t region) { return !touches(regions[region].stations.range.on(alignment.get()), stretch); });
    return places;
}

std::vector<RvcImpCorridor::RegionPlace> RvcImpCorridor::regionsAlong(CxDbObjectId alignment,
                                                                      const StationSpan& stretch) const {
    std::vector<RegionPlace> places;
    uint32_t baseline = 0;
    for (const BaselineReaches& part : baselines.findings<BaselineReaches>())
        for (const auto& [line, reach] : part.all) {
            if (line == alignment && touches(reach, stretch))
                for (const uint32_t region : baselines[baseline].regionsIn(stretch))
                    places.emplace_back(baseline, region);
            ++baseline;
        }
    return places;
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
