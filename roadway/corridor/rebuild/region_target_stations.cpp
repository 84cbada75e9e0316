// What the stations of a region follow: the objects that its subassemblies aim at, and the alignments of its offset
// baselines.

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/common/target_points.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/rebuild/station_sets.h"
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

/// Adds the stations of what the subassemblies on the main baseline take their widths from.
void addMainTargetStations(const CorridorRegion& region, RvcTargetStationCollector& collector) {
    const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
    if (!assembly) return;
    for (const SharedTargets& targets : offsetTargets(region, assembly->getMainBaseline()))
        collector.addTargetStations(targets);
}

/// Adds the stations of the alignments of the offset baselines.
void addOffsetBaselineStations(const CorridorRegion& region, const CorridorBaseline& baseline,
                               RvcTargetStationCollector& collector) {
    for (const OffsetBaseline& offset : region.offsetBaselines)
        if (const auto alignment = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read))
            collector.addAlignmentStations(*alignment, offset.range.in(collector.region()),
                                           *baseline.lineBeside(*alignment));
}

/// Adds the stations of targets for subassemblies on offset baselines. Targets that are alignments add none.
void addOffsetTargetStations(const CorridorRegion& region, const CorridorBaseline& baseline,
                             RvcTargetStationCollector& collector) {
    const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
    if (!assembly) return;
    for (const OffsetBaseline& offset : region.offsetBaselines) {
        const auto alignment = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
        const RvcAssemblyBaseline* assemblyBaseline = assembly->getOffsetBaselineByGuid(offset.key);
        if (!alignment || !assemblyBaseline) continue;
        for (const SharedTargets& targets : offsetTargets(region, *assemblyBaseline))
            for (const TesObjectReference& each : *targets)
                if (const auto target = getTemporaryAlignment(each))
                    collector.addAlignmentStations(*target, offset.range.in(collector.region()),
                                                   *baseline.lineBeside(*alignment), alignment.get());
    }
}

/// Adds the stations beside which the offset baselines begin and end, by their ranges and by their own alignments and
/// profiles.
void addOffsetBaselineEnds(const CorridorRegion& region, const CorridorBaseline& baseline, const StationSpan& stretch,
                           std::set<double>& stations) {
    for (const OffsetBaseline& offset : region.offsetBaselines) {
        const StationSpan part = offset.range.in(stretch);
        if (!(part.start < part.end)) continue;
        stations.insert({part.start, part.end});
        const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
        if (!own) continue;
        const auto beside = baseline.lineBeside(*own);
        const auto profile = open<RvcDbVAlignment>(offset.offsetProfileId, Access::read);
        const StationSpan whole = buildablePart(everywhere, *own, profile.get());
        for (const double end : {whole.start, whole.end}) {
            const auto there = beside->placeOf(end);
            if (there && part.covers(there->station) && findStation(stations, there->station) == stations.end())
                stations.insert(there->station);
        }
    }
}

} // namespace

void CorridorRegion::addStationsBeside(const CorridorBaseline& baseline, const RvcDbAlignment& main,
                                       const StationSpan& stretch, std::set<double>& found) const {
    if (stations.optionB != 0) {
        RvcTargetStationCollector collector(main, stretch, stations, found);
        addMainTargetStations(*this, collector);
        addOffsetBaselineStations(*this, baseline, collector);
        addOffsetTargetStations(*this, baseline, collector);
    }
    addOffsetBaselineEnds(*this, baseline, stretch, found);
}
