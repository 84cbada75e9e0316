// The space that the results of a corridor take up.

#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "roadway/corridor/model/baseline.h"

namespace {

/// The sections of one baseline of the assembly, along the lines on which it lies.
void addSections(CxDbExtents& space, const RvcImpCorridor::ASSEMBLY_INFO& region, std::string_view assemblyBaseline,
                 const RvcDbAlignment& main, const RvcDbAlignment* own, const RvcDbVAlignment* profile) {
    const RvcDbAlignment& alignment = own ? *own : main;
    for (const auto& [station, section] : region.stationData()) {
        const auto place = own ? main.stationOn(*own, station) : std::optional(station);
        const auto frame = place ? alignment.frameAt(*place) : std::nullopt;
        if (!frame) continue;
        const double elevation = profile ? profile->elevationAt(*place).value_or(0) : 0;
        const RvcSectionSideTransforms* bent = assemblyBaseline.empty() ? section.sectionPlacement() : nullptr;
        for (const CxDbObjectId id : section.getBaselineSubassemblyIds(assemblyBaseline)) {
            const RvcSubassemblyData* record = section.getSubassemblyData(id);
            const auto shift = record ? section.subassemblyShift(id, !own) : std::nullopt;
            if (!shift) continue;
            for (const RvcSubassemblyPointData& each : record->points()) {
                const double offset = each.y + shift->y;
                CxGePoint3d point = RvcDbAlignment::offsetPoint(*frame, offset);
                point.z = each.z + shift->z + record->elevationOffset() + elevation;
                const auto moved = bent ? bent->moved(point, offset) : std::nullopt;
                space.addPoint(moved ? moved->point : point);
            }
        }
    }
}

} // namespace

void RvcImpCorridor::updateExtents() {
    CxDbExtents space;
    for (const BASELINE& baseline : baselines) {
        const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        if (!alignment) continue;
        const auto profile = open<RvcDbVAlignment>(baseline.profileId, Access::read);
        for (const ASSEMBLY_INFO& region : baseline.regions) {
            addSections(space, region, {}, *alignment, nullptr, profile.get());
            for (const std::string& name : region.offsetBaselineNames()) {
                const OFFSET_BASELINE_INFO& offset = *region.findOffsetBaseline(name);
                const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
                const auto ownProfile = open<RvcDbVAlignment>(offset.offsetProfileId, Access::read);
                addSections(space, region, name, *alignment, own.get(), own ? ownProfile.get() : profile.get());
            }
        }
    }
    extentsMin = space.isEmpty() ? CxGePoint3d() : space.minPoint();
    extentsMax = space.isEmpty() ? CxGePoint3d() : space.maxPoint();
}
