#include "roadway/transitions/region_table.h"

#include "platform/land/alignment.h"
#include "platform/math/fuzzy.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"

RvcCorridorRegionTable collectBaselineRegionTable(const RvcDbCorridor& corridor, const Guid& guid) {
    RvcCorridorRegionTable table;
    const auto index = corridor.baselineIndexFromGuid(guid);
    const RvcImpCorridor::BASELINE* baseline = index ? corridor.imp().baselineAt(*index) : nullptr;
    if (!baseline) return table;
    const auto alignment = open<RvcDbAlignment>(baseline->alignmentId, Access::read);
    if (!alignment) return table;
    const StationSpan whole{alignment->startStation(), alignment->endStation()};
    for (uint32_t i = 0; i < baseline->regions.size(); ++i) {
        const RvcImpCorridor::ASSEMBLY_INFO& region = baseline->regions[i];
        const auto span = intersectRanges({region.stations.range.start(), region.stations.range.end()}, whole);
        const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
        if (!span || !assembly) continue;
        table[region.stations.guid] = {i, *span, region.assemblyId, assembly->getSubassemblyIdsByGroup()};
    }
    return table;
}

const RvcCorridorRegionTable::value_type* regionAtStation(double station, const RvcCorridorRegionTable& regions) {
    const RvcCorridorRegionTable::value_type* found = nullptr;
    for (const auto& entry : regions)
        if (RvcGeUtils::fuzzyGreaterThanEq(station, entry.second.span.start, corridorTolerance) &&
            RvcGeUtils::fuzzyLessThanEq(station, entry.second.span.end, corridorTolerance))
            found = &entry;
    return found;
}
