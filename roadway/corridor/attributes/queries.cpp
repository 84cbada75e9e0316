#include "roadway/corridor/attributes/queries.h"

#include "platform/base/attribute.h"
#include "platform/framework/texts.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>

std::vector<uint32_t> baselinesWithAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment) {
    std::vector<uint32_t> places;
    const auto& baselines = readable(corridor).baselines;
    for (uint32_t i = 0; i < baselines.size(); ++i)
        if (baselines[i].alignmentId == alignment) places.push_back(i);
    return places;
}

bool usesAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment) {
    const auto isBeside = [&](const CorridorRegion& region) {
        return std::ranges::find(region.offsetBaselines, alignment, &OffsetBaseline::offsetAlignmentId) !=
               region.offsetBaselines.end();
    };
    return std::ranges::any_of(readable(corridor).baselines, [&](const CorridorBaseline& baseline) {
        return baseline.alignmentId == alignment || std::ranges::any_of(baseline.regions, isBeside);
    });
}

// ---- Codes at a place

namespace {

/// The station of the baseline at which an assembly stands at this station of its own alignment, or of one beside it.
std::optional<double> appliedStation(const CorridorBaseline& baseline, const AlignmentLocation& location) {
    std::map<double, double> beside;
    for (const CorridorRegion& region : baseline.regions) {
        if (baseline.alignmentId == location.alignment && region.stationSet.contains(location.station))
            return location.station;
        for (const OffsetBaseline& offset : region.offsetBaselines)
            if (offset.offsetAlignmentId == location.alignment)
                beside.insert(offset.stationValues.begin(), offset.stationValues.end());
    }
    if (baseline.alignmentId == location.alignment) return {};
    for (const auto& [station, there] : beside)
        if (there == location.station) return station;
    return {};
}

bool liesAt(const PlacedSection& section, const RvcSubassemblyPointData& point, const AlignmentLocation& location) {
    const auto isSame = [](double a, double b) { return std::abs(a - b) <= pointTolerance(std::max(a, b)); };
    return isSame(section.alignmentOffsetOf(point), location.offset) &&
           isSame(section.locationOf(point).z, location.elevation);
}

} // namespace

std::vector<std::string> getPointCodesAtLocation(const RvcDbCorridor& corridor, const AlignmentLocation& location) {
    std::vector<std::string> codes;
    if (location.alignment.isNull()) return codes;
    for (const CorridorBaseline& baseline : readable(corridor).baselines) {
        const auto station = appliedStation(baseline, location);
        const auto region = station ? baseline.regionIndexAt(*station) : std::nullopt;
        if (!region) continue;
        const bool isMain = baseline.alignmentId == location.alignment;
        for (SectionWalk walk(baseline, *region, {*station, *station}); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection()) {
                const FeatureLineOwner& owner = walk.lines()[section->line].owner;
                if (owner.isMain != isMain || (!isMain && owner.alignmentId != location.alignment)) continue;
                for (const RvcSubassemblyPointData& point : section->data->points())
                    if (liesAt(*section, point, location))
                        for (const std::string& code : point.codes.names())
                            addOnce(codes, code);
            }
    }
    return codes;
}
