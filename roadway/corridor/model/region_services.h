// What commands do with the regions of a corridor. A corridor is named by its id and opened for write here; what fails
// changes nothing.
#pragma once

#include "roadway/corridor/model/region.h"
#include "roadway/corridor/model/station_ranges.h"

#include <map>
#include <span>
#include <string>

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
/// Makes a free name for a region. The base name may have fields; a name that the baseline has already gets a number.
std::string makeUniqueRegionName(const RvcDbCorridor& corridor, std::string_view baseName, uint32_t baseline,
                                 std::optional<uint32_t> ignored = {});

/// Inserts a region among the others by its start. Gives its place; none: there is no such baseline.
std::optional<uint32_t> insertRegion(CxDbObjectId corridor, uint32_t baseline, const RvcRegionSettingsRecord& settings,
                                     std::string_view name, const StationSpan& span);

enum class RegionSettings { all, assembly, targets, frequencies };
/// Hands settings to a region. Targets only go to one with the assembly of the record; false otherwise.
bool applyRegionSettings(CxDbObjectId corridor, uint32_t baseline, uint32_t region,
                         const RvcRegionSettingsRecord& settings, RegionSettings which = RegionSettings::all);

// ---- What only other modules call
/// Removes the points whose flag is 1 among those that were given to stretches of alignments (see
/// GivenCorner).
void removeFlaggedRecords(RvcDbCorridor& corridor, std::span<const uint32_t> flags);

// ---- What only other modules call
/// Splits a region. Its rest becomes a new one with the same settings, its own part of the offset baselines, the
/// results that were changed by hand, and the transitions. Gives its place; none: the station does not lie inside.
std::optional<uint32_t> splitRegionAtStation(const RvcStationRangeRecord& region, double station);
