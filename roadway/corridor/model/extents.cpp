// How far a corridor, its baselines and its regions reach.

#include "roadway/corridor/features/section_walk.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/region_boundary.h"

void RvcImpCorridor::updateExtents() {
    CxDbExtents space;
    for (const BASELINE& baseline : baselines)
        for (SectionWalk walk(baseline); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection())
                for (const RvcSubassemblyPointData& point : section->data->points())
                    space.addPoint(section->locationOf(point));
    extentsMin = space.isEmpty() ? CxGePoint3d() : space.minPoint();
    extentsMax = space.isEmpty() ? CxGePoint3d() : space.maxPoint();
}

// ---- In plan

std::optional<std::map<double, BoundaryPoints>> RvcDbCorridor::regionBoundaryPoints(uint32_t baseline, uint32_t region,
                                                                                    std::string_view assemblyBaseline,
                                                                                    bool onlyVisible) const {
    const auto* record = readable(*this).regionAt(baseline, region);
    if (!record || (!assemblyBaseline.empty() && !record->findOffsetBaseline(assemblyBaseline))) return {};
    const auto& owner = imp().baselines[baseline];
    const bool isHidden = !record->shown && owner.buildState == BuildState::upToDate;
    if (onlyVisible && isHidden) return std::map<double, BoundaryPoints>();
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
