// What the stations of a region follow: the objects that its subassemblies aim at, and the alignments of its offset
// baselines.

#include "platform/alignments/alignment.h"
#include "roadway/assembly/assembly.h"
#include "roadway/common/target_points.h"
#include "roadway/corridor/model/region.h"
#include "roadway/corridor/rebuild/target_stations.h"

#include <algorithm>

namespace {

/// What subassemblies on a baseline of the assembly take their widths from.
std::vector<TesObjectReference> offsetTargets(const CorridorRegion& region,
                                              const RvcAssemblyBaseline& assemblyBaseline) {
    std::vector<TesObjectReference> found;
    for (const CxDbObjectId subassembly : assemblyBaseline.getSubassemblyIds()) {
        const auto params = region.subassemblyParams.find(subassembly);
        if (params == region.subassemblyParams.end()) continue;
        for (const auto& [name, value] : params->second.map(ParamKind::offsetTargets).values())
            if (const auto* targets = value.getIf<std::vector<TesObjectReference>>())
                found.insert(found.end(), targets->begin(), targets->end());
    }
    return found;
}

} // namespace

void CorridorRegion::addMainTargetStations(RvcTargetStationCollector& collector) const {
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    if (!assembly) return;
    for (const TesObjectReference& each : offsetTargets(*this, assembly->getMainBaseline()))
        if (const auto made = getTemporaryAlignment(each))
            collector.addAlignmentStations(*made, everywhere);
        else if (const auto target = open<RvcDbAlignment>(each.id(), Access::read))
            collector.addAlignmentStations(*target, everywhere, nullptr, each.placement());
}

void CorridorRegion::addOffsetBaselineStations(RvcTargetStationCollector& collector) const {
    for (const OffsetBaseline& offset : offsetBaselines)
        if (const auto alignment = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read))
            collector.addAlignmentStations(*alignment, offset.range.in(collector.region()));
}

void CorridorRegion::addOffsetTargetStations(RvcTargetStationCollector& collector) const {
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    if (!assembly) return;
    for (const OffsetBaseline& offset : offsetBaselines) {
        const auto alignment = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
        const RvcAssemblyBaseline* assemblyBaseline = assembly->getOffsetBaselineByGuid(offset.key);
        if (!alignment || !assemblyBaseline) continue;
        for (const TesObjectReference& each : offsetTargets(*this, *assemblyBaseline))
            if (const auto target = getTemporaryAlignment(each))
                collector.addAlignmentStations(*target, offset.range.in(collector.region()), alignment.get());
    }
}
