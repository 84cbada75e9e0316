#include "roadway/corridor/model/region_queries.h"

#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

bool isStationInRegion(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station) {
    const RvcImpCorridor::BASELINE* line = corridor.imp().baselineAt(baseline);
    return line && region < line->regions.size() && line->regionRanges()[region].contains(station);
}

std::map<Guid, double> filterStationsInRegion(const RvcDbCorridor& corridor, uint32_t baseline,
                                              const std::map<Guid, uint32_t>& regions,
                                              const std::map<Guid, double>& stations) {
    std::map<Guid, double> inside;
    for (const auto& [key, station] : stations) {
        const auto region = regions.find(key);
        if (region != regions.end() && isStationInRegion(corridor, baseline, region->second, station))
            inside.emplace(key, station);
    }
    return inside;
}

std::vector<bool> getBaselineEntryFlags(const RvcDbCorridor& corridor, uint32_t baseline) {
    std::vector<bool> flags;
    const RvcImpCorridor::BASELINE* line = corridor.imp().baselineAt(baseline);
    if (!line) return flags;
    for (const auto* all : {&corridor.imp().stationRecords, &corridor.imp().singleStationRecords}) {
        const auto records = all->find(line->alignmentId);
        if (records == all->end()) continue;
        for (const auto& [station, record] : records->second)
            flags.push_back(!record.bendsSlopeOnly);
    }
    return flags;
}
