// Cross-sections at corners of the baseline's alignment, where they would cross each other.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// Near a corner the result ends where its neighbours do; elsewhere it stays as it is. `region` is the range of the
/// region.
void endAtCorner(RvcRoadwayStateData& result, const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                 const StationSpan& region, double station);
