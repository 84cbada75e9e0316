// What the platform keeps for the corridor module in each drawing.
#pragma once

#include "platform/host/db/object_id.h"

#include <map>

/// What is kept for one drawing: `drawingData<LandRecord>(drawing)`.
struct LandRecord {
    /// Section corridors that need work after loading, with the object version that they were read with.
    std::map<CxDbObjectId, uint16_t> sectionCorridorVersions;
};
