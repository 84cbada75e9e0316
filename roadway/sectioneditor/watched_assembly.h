// An assembly that the section editor shows in place of those of the regions.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

class RvcDbCorridor;

/// The result at a station as it is stored for the region, or what another assembly would give there. Its subassemblies
/// aim where the section editor lets them. None: there is no such region, or no result.
std::optional<RvcRoadwayStateData> evaluateStateDataAtStation(const RvcDbCorridor& corridor, uint32_t baseline,
                                                              uint32_t region, double station,
                                                              CxDbObjectId assembly = {});
