// Cross-sections in drawings that were saved by older versions.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

#include <map>

class RvcDbCorridor;
class RvcDbSampleLine;

/// Moves the subassemblies on one offset baseline of an assembly that was applied at a station into the cross-section
/// at a sample line, which may cross the offset alignment askew. `source` is what was applied. Subassemblies that
/// cannot be placed are left out.
void placeOffsetBaselineResultsInSection(const RvcDbCorridor& corridor, const RvcDbSampleLine& line,
                                         CxDbObjectId mainAlignment, double station, const RvcRoadwayStateData& source,
                                         RvcRoadwayStateData& section, std::string_view offsetName, uint32_t baseline,
                                         uint32_t region);

/// What is known of a drawing until `updateLoadedSections` is done with it: `drawingData<LandRecord>(drawing)`.
struct LandRecord {
    /// The object versions with which cross-sections of corridors were read.
    std::map<CxDbObjectId, uint16_t> sectionCorridorVersions;
};

/// Completes the cross-sections of corridors after a drawing was read. Those whose corridor lies in another drawing
/// that was saved later are cut anew. Appends them to `touched`.
void updateLoadedSections(CxDbDatabase& drawing, CxDbObjectIdArray& touched);
