// The regions of a baseline as transitions see them: by their GUIDs.
#pragma once

#include "roadway/common/station_range.h"

#include <map>

struct RvcCorridorRegionTableEntry {
    uint32_t index = 0; // of the region, in the order of stations
    StationSpan span;   // inside the alignment
    CxDbObjectId assemblyId;
    CxDbObjectIdArray subassemblyIds;
};
using RvcCorridorRegionTable = std::map<Guid, RvcCorridorRegionTableEntry>;
