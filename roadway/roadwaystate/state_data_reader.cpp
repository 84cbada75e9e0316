#include "roadway/roadwaystate/state_data_reader.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"

void RvcRoadwayStateDataReader::place(const std::vector<Baseline>& baselines, bool tiltUprightLinks) {
    placed_ = result_;
    if (tiltUprightLinks) placed_.adjustVerticalLinks();
    for (const Baseline& baseline : baselines) {
        const auto alignment = open<RvcDbAlignment>(baseline.alignment, Access::read);
        const auto profile = open<RvcDbVAlignment>(baseline.profile, Access::read); // a road without one is level
        if (placed_.transformBaselineSubassemblies(alignment.get(), profile.get(), baseline.name, baseline.isBeside,
                                                   false))
            continue;
        for (const CxDbObjectId id : placed_.getBaselineSubassemblyIds(baseline.name))
            if (RvcSubassemblyData* section = placed_.getSubassemblyData(id)) section->clearPoints();
    }
}

const RvcSubassemblyData* RvcRoadwayStateDataReader::placedGeometry(CxDbObjectId id) const {
    const RvcSubassemblyData* own = result_.getSubassemblyData(id);
    const RvcSubassemblyData* placed = own ? placed_.getSubassemblyData(id) : nullptr;
    return placed ? placed : own;
}

uint32_t RvcRoadwayStateDataReader::flagsOf(CxDbObjectId id) const {
    return result_.of(id, uint32_t{0}, [](auto& record) { return record.flags() & 15; });
}

std::optional<CxGePoint3d> RvcRoadwayStateDataReader::pointPositionAt(CxDbObjectId id, uint32_t index) const {
    const RvcSubassemblyData* geometry = placedGeometry(id);
    const RvcSubassemblyPointData* point = geometry ? geometry->point(index) : nullptr;
    return point ? std::optional(point->position()) : std::nullopt;
}

CxGePoint3dArray RvcRoadwayStateDataReader::collectLinkChainGeometry(CxDbObjectId id, std::span<const uint32_t> links,
                                                                     bool keepRepeats) const {
    const RvcSubassemblyData* geometry = placedGeometry(id);
    return geometry ? geometry->linkChainToPoints(links, keepRepeats) : CxGePoint3dArray();
}
