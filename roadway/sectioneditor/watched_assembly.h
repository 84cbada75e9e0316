// An assembly that the section editor shows in place of those of the regions.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

class RvcDbCorridor;

/// The cross-section of a region at a station, or what another assembly than its own would give there. That one's
/// subassemblies aim where the section editor lets them. None: there is no such region, or no cross-section.
std::optional<RvcRoadwayStateData> evaluateStateDataAtStation(const RvcDbCorridor& corridor, uint32_t baseline,
                                                              uint32_t region, double station,
                                                              CxDbObjectId assembly = {});
