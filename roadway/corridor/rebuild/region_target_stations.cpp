// What the stations of a region follow: the objects that its subassemblies aim at, and the alignments of its offset
// baselines.

#include "platform/alignments/alignment.h"
#include "roadway/assembly/assembly.h"
#include "roadway/common/target_points.h"
#include "roadway/corridor/model/region.h"
#include "roadway/corridor/rebuild/target_stations.h"

#include <algorithm>
#include <set>

namespace {

/// What subassemblies on a baseline of the assembly take their widths from.
std::vector<SharedTargets> offsetTargets(const CorridorRegion& region, const RvcAssemblyBaseline& assemblyBaseline) {
    std::vector<SharedTargets> found;
    for (const CxDbObjectId subassembly : assemblyBaseline.getSubassemblyIds()) {
        const auto params = region.subassemblyParams->find(subassembly);
        if (params == region.subassemblyParams->end()) continue;
        for (const auto& [name, value] : params->second.map(ParamKind::offsetTargets).values())
            if (const auto* targets = value.getIf<SharedTargets>()) found.push_back(*targets);
    }
    return found;
}

} // namespace

void CorridorRegion::addMainTargetStations(RvcTargetStationCollector& collector) const {
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    if (!assembly) return;
    for (const SharedTargets& targets : offsetTargets(*this, assembly->getMainBaseline()))
        collector.addTargetStations(targets);
}

void CorridorRegion::addOffsetBaselineStations(RvcTargetStationCollector& collector) const {
    for (const OffsetBaseline& offset : offsetBaselines)
        if (const auto alignment = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read))
            collector.addAlignmentStations(*alignment, offset.range.in(collector.region()));
}

void CorridorRegion::addOffsetBaselineEnds(const RvcDbAlignment& main, const StationSpan& region,
                                           std::set<double>& stations) const {
    for (const OffsetBaseline& offset : offsetBaselines) {
        const StationSpan part = offset.range.in(region);
        if (!(part.start < part.end)) continue;
        stations.insert({part.start, part.end});
        const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
        if (!own) continue;
        for (const double end : {own->startStation(), own->endStation()}) {
            const auto there = main.stationFacing(*own, end, part.start, part.end);
            if (there && findStation(stations, *there) == stations.end()) stations.insert(*there);
        }
    }
}

void CorridorRegion::addOffsetTargetStations(RvcTargetStationCollector& collector) const {
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    if (!assembly) return;
    for (const OffsetBaseline& offset : offsetBaselines) {
        const auto alignment = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
        const RvcAssemblyBaseline* assemblyBaseline = assembly->getOffsetBaselineByGuid(offset.key);
        if (!alignment || !assemblyBaseline) continue;
        for (const SharedTargets& targets : offsetTargets(*this, *assemblyBaseline))
            for (const TesObjectReference& each : *targets)
                if (const auto target = getTemporaryAlignment(each))
                    collector.addAlignmentStations(*target, offset.range.in(collector.region()), alignment.get());
    }
}
