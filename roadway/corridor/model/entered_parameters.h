// Parameters that users have overruled at stations.
//
// What was entered for a range of cross-sections holds also at those that come between them later.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// The parameters that users have overruled in a result. What transitions gave does not count.
ParamsBySubassembly enteredParameters(const RvcRoadwayStateData& result);

/// What was entered alike at the next results on both sides of a station.
ParamsBySubassembly enteredAround(const CorridorBaseline& baseline, const CorridorRegion& region, double station);

/// Lets a station without a result begin with what was entered alike around it.
void enterAsAround(const CorridorBaseline& baseline, CorridorRegion& region, double station);
