#include "roadway/corridor/model/station_ranges.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region_boundary.h"

#include <algorithm>

using Record = RvcStationRangeRecord;
using namespace RvcGeUtils;

std::vector<Record> collectBaselineRegionStationRanges(CxDbObjectId id, uint32_t index, bool withGaps) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto* baseline = corridor ? corridor->imp().baselineAt(index) : nullptr;
    const auto alignment = open<RvcDbAlignment>(baseline ? baseline->alignmentId : CxDbObjectId(), Access::read);
    if (!alignment) return {};

    std::vector<Record> regions;
    for (const RegionRange& range : baseline->regionRanges())
        regions.push_back({Record::Kind::region, id, index, static_cast<uint32_t>(regions.size()), range});
    std::ranges::stable_sort(regions, {}, [](const Record& each) { return each.span.start; });
    if (!withGaps) return regions;

    std::vector<Record> ranges;
    uint32_t gaps = 0;
    double covered = alignment->startStation();
    const auto addGapUpTo = [&](double station) {
        if (fuzzyGreaterThan(station, covered, CxGeContext::gTol.equalPoint))
            ranges.push_back({Record::Kind::gap, id, index, gaps++, {covered, station}});
    };
    for (const Record& region : regions) {
        addGapUpTo(region.span.start);
        ranges.push_back(region);
        covered = std::max(covered, region.span.end);
    }
    addGapUpTo(alignment->endStation());
    return ranges;
}

std::vector<Record> collectUncoveredBaselineRanges(CxDbObjectId id, uint32_t index, bool othersCount) {
    std::vector<Record> gaps = collectBaselineRegionStationRanges(id, index, true);
    std::erase_if(gaps, [](const Record& each) { return each.kind != Record::Kind::gap; });
    const auto corridor = open<RvcDbCorridor>(othersCount ? id : CxDbObjectId(), Access::read);
    if (!corridor || gaps.empty()) return gaps;
    const auto& baselines = corridor->imp().baselines;
    for (uint32_t other = 0; other < baselines.size(); ++other) {
        if (other == index || baselines[other].alignmentId != baselines[index].alignmentId) continue;
        for (const Record& region : collectBaselineRegionStationRanges(id, other, false)) {
            std::vector<Record> left;
            for (const Record& gap : gaps)
                for (const StationSpan& rest : {StationSpan{gap.span.start, std::min(gap.span.end, region.span.start)},
                                                StationSpan{std::max(gap.span.start, region.span.end), gap.span.end}})
                    if (fuzzyGreaterThan(rest.end, rest.start, CxGeContext::gTol.equalPoint)) {
                        left.push_back(gap);
                        left.back().span = rest;
                    }
            gaps = std::move(left);
        }
    }
    return gaps;
}

std::vector<CxGePoint2d> regionStripAtStation(const Record& record, double station) {
    const auto corridor = open<RvcDbCorridor>(record.corridorId, Access::read);
    const auto* region = corridor ? corridor->imp().regionAt(record.baselineIndex, record.index) : nullptr;
    if (!region) return {};
    const RegionBoundary& edges = regionBoundary(corridor->imp().baselines[record.baselineIndex], *region);
    const auto isBehind = [&](const auto& ends) {
        return fuzzyGreaterThan(ends.first, station, CxGeContext::gTol.equalPoint);
    };
    const auto behind = edges.empty() ? edges.end() : std::find_if(std::next(edges.begin()), edges.end(), isBehind);
    if (behind == edges.end()) return {};
    const auto &first = std::prev(behind)->second, &second = behind->second;
    return {first.right, second.right, second.left, first.left, first.right};
}

std::vector<Record> rangesAtStation(CxDbObjectId corridor, uint32_t baseline, double station) {
    const double tolerance = CxGeContext::gTol.equalPoint;
    std::vector<Record> ranges = collectBaselineRegionStationRanges(corridor, baseline, true);
    std::erase_if(ranges, [&](const Record& each) { return !each.span.covers(station, tolerance); });
    return ranges;
}

std::vector<Record> rangesAtPoint(CxDbObjectId id, uint32_t baseline, const CxGePoint2d& point) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return {};
    const auto alignment =
        open<RvcDbAlignment>(corridor->baselineAlignmentId(baseline).value_or(CxDbObjectId()), Access::read);
    const auto place = alignment ? alignment->stationOffsetOf({point.x, point.y, 0}) : std::nullopt;
    return place ? rangesAtStation(id, baseline, place->station) : std::vector<Record>();
}

std::vector<std::vector<CxGePoint2d>> regionOutlines(const Record& record) {
    std::vector<std::vector<CxGePoint2d>> outlines;
    const auto corridor = open<RvcDbCorridor>(record.corridorId, Access::read);
    const auto* region = corridor ? corridor->imp().regionAt(record.baselineIndex, record.index) : nullptr;
    if (!region) return outlines;
    std::vector<std::string> names = region->offsetBaselineNames();
    names.insert(names.begin(), ""); // the main one
    for (const std::string& name : names) {
        BoundaryStrip strip;
        strip.add(regionBoundary(corridor->imp().baselines[record.baselineIndex], *region, name), record.span);
        strip.finish(outlines);
    }
    return outlines;
}

std::optional<std::vector<double>> sampleRangeStations(CxDbObjectId id, uint32_t baseline,
                                                       const std::vector<Record>& ranges) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor || !corridor->imp().baselineAt(baseline)) return {};
    const auto alignment = open<RvcDbAlignment>(*corridor->baselineAlignmentId(baseline), Access::read);
    const auto profile = open<RvcDbVAlignment>(*corridor->baselineProfileId(baseline), Access::read);
    if (!alignment || !profile) return {};

    const auto frequency = RvcRegionFrequency::ofDrawing(corridor->database());
    const auto isSame = [](double a, double b) { return fuzzyEqual(a, b, CxGeContext::gTol.equalPoint); };
    std::vector<double> horizontal, vertical, all;
    const auto append = [](std::vector<double>& stations, const std::vector<double>& sampled) {
        stations.insert(stations.end(), sampled.begin(), sampled.end());
    };
    for (const Record& range : ranges) {
        uint32_t ends = 0;
        if (&range == &ranges.front() && isSame(range.span.start, alignment->startStation()))
            ends |= StationKind::rangeStart;
        if (&range == &ranges.back() && isSame(range.span.end, alignment->endStation())) ends |= StationKind::rangeEnd;
        const RvcRegionFrequency::Samples samples = frequency.sample(*alignment, profile.get(), range.span, ends);
        append(horizontal, samples.horizontal);
        append(vertical, samples.vertical);
    }
    std::ranges::merge(horizontal, vertical, std::back_inserter(all));
    return all;
}
