// Inserting a region with a name of its own, as commands do it. The members of the corridor that insert and delete
// regions are defined here too.
#pragma once

#include "roadway/corridor/editing/region_settings.h"

#include <string>
#include <string_view>

/// Makes a free name for a region. The base name may have fields; a name that the baseline has already gets a number.
std::string makeUniqueRegionName(const RvcDbCorridor& corridor, std::string_view baseName, uint32_t baseline,
                                 std::optional<uint32_t> ignored = {});

/// Inserts a region among the others by its start. Gives its place; none: there is no such baseline.
std::optional<uint32_t> insertRegion(RvcDbCorridor& corridor, uint32_t baseline,
                                     const RvcRegionSettingsRecord& settings, std::string_view name,
                                     const StationSpan& span);
/// Inserts a region into a corridor that is not open, as other modules do it.
std::optional<uint32_t> insertRegion(CxDbObjectId corridor, uint32_t baseline, const RvcRegionSettingsRecord& settings,
                                     std::string_view name, const StationSpan& span);
