// Handing the settings of one region to another, as commands do it. What fails changes nothing. The members of the
// corridor that change such settings are defined here too.
#pragma once

#include "roadway/corridor/model/region.h"

#include <map>

class RvcDbCorridor;

/// All that one region can hand to another.
struct RvcRegionSettingsRecord {
    RvcRegionFrequency frequency;
    CxDbObjectId assemblyId;
    std::map<CxDbObjectId, RvcVantrelRoadwayParams> targets; // by subassembly what it aims at
    std::vector<TargetLayers> targetLayers;
};

std::optional<RvcRegionSettingsRecord> readRegionSettings(const RvcDbCorridor& corridor, uint32_t baseline,
                                                          uint32_t region);

enum class RegionSettings { all, assembly, targets, frequencies };
/// Hands settings to a region. Targets only go to one with the assembly of the record; false otherwise.
bool applyRegionSettings(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                         const RvcRegionSettingsRecord& settings, RegionSettings which = RegionSettings::all);
/// Hands settings to a region of a corridor that is not open, as other modules do it.
bool applyRegionSettings(CxDbObjectId corridor, uint32_t baseline, uint32_t region,
                         const RvcRegionSettingsRecord& settings, RegionSettings which = RegionSettings::all);
