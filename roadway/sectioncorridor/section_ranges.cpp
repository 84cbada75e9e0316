/*
 * Measures how far the sections of a baseline reach to both sides, station by station.
 * getSectionRanges() walks the regions' stored results, has Measure lay each one beside its
 * alignment, and merges those that share a station; if asked, it computes a single missing result.
 * getSectionRangesForAlignment() only chooses which offset baseline to measure.
 * sectionPointsAtStation() turns ranges into places in plan, and falls back on the outline of the
 * region's strip where no result is stored. The corridor must be open for reading throughout.
 */
#include "roadway/sectioncorridor/section_ranges.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/station_ranges.h"

#include <algorithm>

std::vector<double> getSectionStations(const RvcDbCorridor& corridor, uint32_t baseline, bool sampleGaps) {
    const std::set<double> stored = corridor.getBaselineSectionStations(baseline);
    std::vector<double> stations(stored.begin(), stored.end());
    if (!sampleGaps) return stations;
    const auto gaps = collectUncoveredBaselineRanges(corridor.objectId(), baseline, false);
    const auto sampled = sampleRangeStations(corridor.objectId(), baseline, gaps);
    // If sampling fails, the stored stations alone are still a valid answer.
    if (!sampled) return stations;
    stations.insert(stations.begin(), sampled->begin(), sampled->end());
    std::ranges::stable_sort(stations);
    // The difference has no absolute value, so this works only on the sorted list. Each station is
    // compared with the last one kept, not with its direct neighbour.
    const auto isSame = [](double kept, double next) { return next - kept <= corridorTolerance; };
    stations.erase(std::unique(stations.begin(), stations.end(), isSame), stations.end());
    return stations;
}

namespace {

/// Measures sections beside the alignment and profile of one baseline.
class Measure {
public:
    // Alignment and profile stay open as long as the object lives, so that they are not opened
    // anew for each section. The name is only viewed: the caller's text must outlive the object.
    Measure(const CorridorBaseline& baseline, std::string_view offsetName)
        : alignment_(open<RvcDbAlignment>(baseline.alignmentId, Access::read)),
          profile_(open<RvcDbVAlignment>(baseline.profileId, Access::read)),
          offsetName_(offsetName) {}

    /// The range of one section; none when the section has no place.
    std::optional<RvcCorridorSectionRange> rangeOf(RvcRoadwayStateData section, const CorridorRegion& region,
                                                   double station) const {
        // place() moves the points of the section, which is why it is taken by value: the callers
        // pass in stored results.
        if (!alignment_ || !place(section, region)) return {};
        RvcCorridorSectionRange range;
        bool isFirst = true;
        for (const CxDbObjectId id : section.getBaselineSubassemblyIds(offsetName_)) {
            const RvcSubassemblyData* data = section.getSubassemblyData(id);
            if (!data) continue;
            for (const RvcSubassemblyPointData& point : data->points()) {
                // Left and right start from 0, top and bottom from the first point. Points at
                // offsets 3 to 8 and elevations 99 to 101 thus give left 0, right 8, bottom 99,
                // top 101; starting the elevations from 0 would give a bottom of 0.
                range.left = std::min(range.left, point.y);
                range.right = std::max(range.right, point.y);
                range.top = isFirst ? point.z : std::max(range.top, point.z);
                range.bottom = isFirst ? point.z : std::min(range.bottom, point.z);
                isFirst = false;
            }
        }
        // Taken from the profile of the main baseline, also when an offset baseline is measured.
        range.profileElevation = levelOf(profile_.get(), station);
        if (profile_) range.profileGrade = profile_->gradeAt(station).value_or(0);
        return range;
    }

private:
    bool place(RvcRoadwayStateData& section, const CorridorRegion& region) const {
        const OffsetBaseline* offset = offsetName_.empty() ? nullptr : region.findOffsetBaseline(offsetName_);
        // First choice: the offset baseline's own alignment and profile. `offset` is used inside
        // only because an alignment has opened, which takes an id from it.
        if (const auto own = open<RvcDbAlignment>(offset ? offset->offsetAlignmentId : CxDbObjectId(), Access::read)) {
            const auto profile = open<RvcDbVAlignment>(offset->offsetProfileId, Access::read);
            if (section.transformBaselineSubassemblies(own.get(), profile.get(), offsetName_, false, true)) return true;
        }
        const bool isBeside = offset != nullptr; // then it stands where the assembly has it
        // Reached for the main baseline, and for an offset baseline that has no alignment of its
        // own or could not be placed along it.
        return section.transformBaselineSubassemblies(alignment_.get(), profile_.get(), offsetName_, isBeside, true);
    }

    const Opened<RvcDbAlignment> alignment_;
    const Opened<RvcDbVAlignment> profile_;
    const std::string_view offsetName_;
};

/// Widens the range at a station: where two regions meet both count.
void widen(SectionRanges& ranges, double station, const RvcCorridorSectionRange& range) {
    // Elevation and grade of the profile need no merging: both ranges were measured at this
    // station on the same profile. Stations are compared exactly here, so two that differ slightly
    // keep an entry each.
    const auto [known, isNew] = ranges.try_emplace(station, range);
    if (isNew) return;
    RvcCorridorSectionRange& all = known->second;
    all.left = std::min(all.left, range.left);
    all.right = std::max(all.right, range.right);
    all.top = std::max(all.top, range.top);
    all.bottom = std::min(all.bottom, range.bottom);
}

} // namespace

SectionRanges getSectionRanges(const RvcDbCorridor& corridor, uint32_t b, std::string_view offsetName,
                               std::optional<double> only, bool compute) {
    corridor.assertReadEnabled();
    SectionRanges ranges;
    const CorridorBaseline* baseline = corridor.imp().baselineAt(b);
    if (!baseline) return ranges;
    const Measure measure(*baseline, offsetName);
    bool isStored = false;
    for (const CorridorRegion& region : baseline->regions)
        for (const auto& [station, section] : region.stationData()) {
            if (only && std::abs(station - *only) > CxGeContext::gTol.equalPoint) continue;
            // Set before measuring: a stored result that finds no place gives no range, but still
            // keeps the one below from being computed.
            isStored = true;
            if (const auto range = measure.rangeOf(section, region, station)) widen(ranges, station, *range);
        }
    if (!only || !compute || isStored) return ranges;
    if (auto computed = corridor.getAppliedAssemblyAtStation(b, *only, true)) {
        // The computed result tells which region it belongs to; that region is needed to look up
        // the offset baseline.
        const CorridorRegion& region = baseline->regions[computed->region];
        if (const auto range = measure.rangeOf(std::move(computed->result), region, *only)) ranges[*only] = *range;
    }
    return ranges;
}

SectionRanges getSectionRangesForAlignment(const RvcDbCorridor& corridor, uint32_t baseline, CxDbObjectId alignment,
                                           std::optional<double> station, bool compute) {
    // Without an alignment there is nothing to look for, so the loop is skipped and the main
    // baseline is measured.
    const auto count = alignment.isNull() ? std::nullopt : corridor.regionCount(baseline);
    for (uint32_t region = 0; region < count.value_or(0); ++region) {
        const auto names = corridor.getRegionOffsetBaselineNames(baseline, region);
        for (const std::string& name : names.value())
            if (corridor.getOffsetBaselineAlignmentId(baseline, region, name) == alignment)
                return getSectionRanges(corridor, baseline, name, station, compute);
    }
    return getSectionRanges(corridor, baseline, {}, station, compute);
}

std::vector<CxGePoint3d> sectionPointsAtStation(CxDbObjectId id, uint32_t baseline, double station) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto alignmentId = corridor ? corridor->baselineAlignmentId(baseline) : std::nullopt;
    const auto alignment = open<RvcDbAlignment>(alignmentId.value_or(CxDbObjectId()), Access::read);
    const auto frame = alignment ? alignment->frameAt(station) : std::nullopt;
    if (!frame) return {};
    std::vector<CxGePoint3d> points;
    // Left never exceeds 0 and right is never below it, so the left place comes first.
    for (const auto& [there, range] : getSectionRanges(*corridor, baseline, {}, station))
        for (const double offset : {range.left, range.right})
            points.push_back(frame->pointAt(offset));
    if (!points.empty()) return points;

    const auto ranges = rangesAtStation(id, baseline, station);
    const auto region = std::ranges::find(ranges, RvcStationRangeRecord::Kind::region, &RvcStationRangeRecord::kind);
    if (region == ranges.end()) return {};
    const std::vector<CxGePoint2d> outline = regionStripAtStation(*region, station);
    const PlanVector ahead{frame->direction.x, frame->direction.y};
    std::vector<double> offsets;
    // Goes round the outline edge by edge; the remainder leads from the last point back to the
    // first.
    for (size_t i = 0; i < outline.size(); ++i) {
        const PlanVector from = outline[i] - frame->point.inPlan();
        const PlanVector to = outline[(i + 1) % outline.size()] - frame->point.inPlan();
        const double before = ahead.dot(from), behind = ahead.dot(to);
        // Both are distances ahead of the cross line. A point right on it counts as not ahead, so
        // a corner there is not counted twice, and the divisor below cannot be 0.
        if ((before > 0) == (behind > 0)) continue;
        // With 4 ahead and 6 behind the edge is cut at 4 / (4 - -6) = 0.4 of its length.
        const PlanVector hit = from + (to - from) * (before / (before - behind));
        // Positive to the right: heading (0, 1), a hit at (5, 0) gives 5. It is a true distance as
        // long as the direction has length 1.
        offsets.push_back(hit.cross(ahead));
    }
    // An outline that is empty or missed by the line ends here. With more than two hits the
    // outermost count.
    if (offsets.size() < 2) return {};
    const auto [left, right] = std::ranges::minmax(offsets);
    return {frame->pointAt(left), frame->pointAt(right)};
}
