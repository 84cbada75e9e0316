// What the land library keeps for a drawing.
#pragma once

#include "platform/host/db/object_id.h"

#include <map>
#include <set>

/// One a drawing: `drawingData<LandRecord>(drawing)`.
struct LandRecord {
    /// Every grid of the section editor adds itself while it is read. They are erased after loading.
    std::set<CxDbObjectId> sectionEditorGrids;
    /// Section corridors that need work after loading, with the object version that they were read with.
    std::map<CxDbObjectId, uint16_t> sectionCorridorVersions;
    /// The corridor in the section editor, or null.
    CxDbObjectId editedCorridor;
};
