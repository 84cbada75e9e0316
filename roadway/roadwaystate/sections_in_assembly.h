// Where all cross-sections of one baseline lie in their assembly.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

struct SectionInAssembly {
    CxDbObjectId subassembly;
    const RvcSubassemblyData* data;
    CxGeVector3d shift; // see RvcRoadwayStateData::subassemblyShift
};

/// Lists the cross-sections of a baseline in the order in which they run, without those that have no place.
///
/// Each place follows from the one that it hangs from: cheaper than to go up the chain for each.
std::vector<SectionInAssembly> sectionsInAssembly(const RvcRoadwayStateData& result, std::string_view baseline,
                                                  bool includeOffsetBaselines = false);
