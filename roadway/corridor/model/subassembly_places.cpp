#include "roadway/corridor/model/subassembly_places.h"

#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>

namespace {

/// The span from the last result before the given one to the first behind it. None: the span misses the results.
std::optional<StationSpan> bracketingStations(const StationMap::StationData& results, const StationSpan& span) {
    if (results.empty() || span.end < results.begin()->first || span.start > results.rbegin()->first) return {};
    auto first = results.upper_bound(span.start), last = results.lower_bound(span.end);
    if (first != results.begin()) --first;
    if (last == results.end()) --last;
    return StationSpan{first->first, last->first};
}

/// The outermost places of a cross-section, as its links join them.
struct Ends {
    CxGePoint2d left, right;
};
std::optional<Ends> endsOf(const PlacedSection& section) {
    const RvcSubassemblyPointData *left = nullptr, *right = nullptr;
    for (uint32_t link = 0; link < section.data->linkCount(); ++link)
        for (const uint32_t index : section.data->link(link)->pointIndices) {
            const RvcSubassemblyPointData* point = section.data->point(index);
            if (!point) continue;
            if (!left || point->y < left->y) left = point;
            if (!right || point->y > right->y) right = point;
        }
    if (!left) return {};
    return Ends{section.locationOf(*left).inPlan(), section.locationOf(*right).inPlan()};
}

/// Whether the corners turn around the place in one direction: four, or three where the subassembly has no width yet.
bool covers(const Ends& here, const Ends& next, const CxGePoint2d& place) {
    const CxGePoint2d corners[]{here.left, next.left, next.right, here.right, here.left};
    int turns = 0, edges = 0;
    for (int i = 0; i < 4; ++i) {
        const CxGePoint2d &a = corners[i], &b = corners[i + 1];
        if (a == b) continue;
        const double turn = (b.x - a.x) * (place.y - a.y) - (b.y - a.y) * (place.x - a.x);
        turns += turn > 0 ? 1 : turn < 0 ? -1 : 0;
        ++edges;
    }
    return edges > 2 && std::abs(turns) == edges;
}

} // namespace

CxDbExtents getSubassemblyExtents(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                  CxDbObjectId subassembly, const StationSpan& span) {
    CxDbExtents extents;
    const CorridorRegion* record = readable(corridor).regionAt(baseline, region);
    const auto stations = record ? bracketingStations(record->stationData(), span) : std::nullopt;
    if (!stations) return extents;
    for (SectionWalk walk(*corridor.imp().baselineAt(baseline), region, *stations); walk.nextStation();)
        while (const PlacedSection* section = walk.nextSection()) {
            if (section->subassembly != subassembly) continue;
            for (const RvcSubassemblyPointData& point : section->data->points())
                if (corridor.imp().codeSwitches.isAnyOn(ElementKind::point, point.codes))
                    extents.addPoint(section->locationOf(point));
        }
    return extents;
}

CxDbExtents subassemblyExtentsBetweenStations(const RvcDbCorridor& corridor, uint32_t index,
                                              const RegionBindings& subassemblies, const StationSpan& span) {
    CxDbExtents extents;
    const CorridorBaseline* baseline = readable(corridor).baselineAt(index);
    if (!baseline) return extents;
    const std::vector<RegionRange> ranges = baseline->regionRanges();
    for (uint32_t region = 0; region < ranges.size(); ++region) {
        const StationSpan inside{std::max(span.start, ranges[region].start), std::min(span.end, ranges[region].end)};
        if (inside.start > inside.end) continue;
        const auto [first, last] = subassemblies.equal_range(baseline->regions[region].stations.guid);
        for (auto binding = first; binding != last; ++binding)
            extents.addExt(getSubassemblyExtents(corridor, index, region, binding->second, inside));
    }
    return extents;
}

CxDbObjectIdArray findSubassemblyAtPlanPoint(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                             const CxGePoint2d& place, const StationSpan& span) {
    const CorridorRegion* record = readable(corridor).regionAt(baseline, region);
    if (!record) return {};
    std::map<CxDbObjectId, Ends> before;
    for (SectionWalk walk(*corridor.imp().baselineAt(baseline), region, span); walk.nextStation();) {
        std::map<CxDbObjectId, Ends> here;
        CxDbObjectIdArray covering;
        while (const PlacedSection* section = walk.nextSection()) {
            const auto ends = endsOf(*section);
            if (!ends) continue;
            here.emplace(section->subassembly, *ends);
            const auto old = before.find(section->subassembly);
            if (old != before.end() && covers(old->second, *ends, place)) covering.push_back(section->subassembly);
        }
        if (!covering.empty()) {
            const CxDbObjectIdArray order = record->assemblyData.getSubassemblyIds();
            std::ranges::sort(covering, {}, [&](CxDbObjectId id) { return std::ranges::find(order, id); });
            return covering;
        }
        before = std::move(here);
    }
    return {};
}
