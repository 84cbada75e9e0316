// Moving the ends of a region by hand, as other modules let users do it. The members of the corridor that do it without
// a check are defined here too.
#pragma once

#include "platform/host/db/object_id.h"

#include <string>

struct RegionEndMove {
    bool done = false;
    /// A refused station and its limits as people read them, with the formats of the given settings.
    /// Empty when the corridor or the region is missing or cannot be changed.
    std::string station, lowest, highest;
};

/// Moves an end of a region. The region keeps a length, and so does its neighbour, whose end moves
/// along when the two would overlap. An end that was moved follows the alignment no more.
RegionEndMove setRegionStartStationChecked(CxDbObjectId corridor, uint32_t baseline, uint32_t region, double station,
                                           CxDbObjectId settings);
RegionEndMove setRegionEndStationChecked(CxDbObjectId corridor, uint32_t baseline, uint32_t region, double station,
                                         CxDbObjectId settings);
