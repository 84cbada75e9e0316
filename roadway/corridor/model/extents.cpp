// How far a corridor, its baselines and its regions reach.

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/model/region_boundary.h"

namespace {

/// The line that a baseline of the assembly is built along.
struct Line {
    Opened<RvcDbAlignment> alignment;
    Opened<RvcDbVAlignment> profile;
    Line(CxDbObjectId alignment, CxDbObjectId profile)
        : alignment(open<RvcDbAlignment>(alignment, Access::read)),
          profile(open<RvcDbVAlignment>(profile, Access::read)) {}
};

CxDbExtents extentsOf(const CorridorBaseline& baseline, const CorridorRegion& region) {
    CxDbExtents extents;
    const Line main(baseline.alignmentId, baseline.profileId);
    if (!main.alignment) return extents;
    for (const auto& [station, result] : region.stationData())
        extents.addExt(result.placedExtents(*main.alignment, main.profile.get(), "", false));
    for (const OffsetBaseline& offset : region.offsetBaselines) {
        const Line own(offset.offsetAlignmentId, offset.offsetProfileId);
        const Line& line = own.alignment ? own : main;
        for (const auto& [station, result] : region.stationData()) {
            const RvcAssemblyBaseline* built = result.getAssemblyData().getOffsetBaselineByGuid(offset.key);
            if (!built) continue;
            const auto add = [&](const RvcRoadwayStateData& placed) {
                extents.addExt(placed.placedExtents(*line.alignment, line.profile.get(), built->name, !own.alignment));
            };
            if (own.alignment)
                add(result);
            else
                add(besideMainLine(result, *built, station));
        }
    }
    return extents;
}

} // namespace

CxDbExtents RvcImpCorridor::extents() const {
    CxDbExtents all;
    for (const CorridorBaseline& baseline : baselines)
        for (const CorridorRegion& region : baseline.regions) {
            auto& extents = baseline.findingsInPlan(region).extents;
            if (!extents) extents = extentsOf(baseline, region);
            all.addExt(*extents);
        }
    return all.isEmpty() ? CxDbExtents(savedMin, savedMax) : all;
}

// ---- In plan

std::optional<RegionBoundary> RvcDbCorridor::regionBoundaryPoints(uint32_t baseline, uint32_t region,
                                                                  std::string_view assemblyBaseline,
                                                                  bool onlyVisible) const {
    const auto* record = readable(*this).regionAt(baseline, region);
    if (!record || (!assemblyBaseline.empty() && !record->findOffsetBaseline(assemblyBaseline))) return {};
    const auto& owner = imp().baselines[baseline];
    if (onlyVisible && !owner.showsResultsOf(*record)) return RegionBoundary();
    return regionBoundary(owner, *record, assemblyBaseline);
}

std::optional<CxDbExtents> RvcDbCorridor::regionExtents(uint32_t baseline, uint32_t region, bool onlyVisible,
                                                        std::optional<std::string_view> assemblyBaseline) const {
    const auto* record = readable(*this).regionAt(baseline, region);
    if (!record) return {};
    std::vector<std::string> names = record->offsetBaselineNames();
    names.push_back(""); // the main one
    if (assemblyBaseline) names = {std::string(*assemblyBaseline)};
    CxDbExtents extents;
    for (const std::string& name : names) {
        const auto boundary = regionBoundaryPoints(baseline, region, name, onlyVisible);
        if (!boundary) return {};
        for (const auto& [station, points] : *boundary)
            for (const CxGePoint2d& point : {points.right, points.left})
                extents.addPoint({point.x, point.y, 0});
    }
    return extents;
}

CxDbExtents RvcDbCorridor::baselineExtents(uint32_t baseline, bool onlyVisible,
                                           std::optional<std::string_view> assemblyBaseline) const {
    CxDbExtents extents;
    for (uint32_t region = 0; region < regionCount(baseline).value_or(0); ++region)
        if (const auto each = regionExtents(baseline, region, onlyVisible, assemblyBaseline)) extents.addExt(*each);
    return extents;
}
