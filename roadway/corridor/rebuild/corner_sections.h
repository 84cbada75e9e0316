// Cross-sections at corners of the baseline's alignment, where they would cross each other or leave a wedge between
// them.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// Near a corner the results of a region end where their neighbours do; elsewhere they stay as they are. After all of
/// them have been applied: how wide the road is at the corners is read from them.
void endAtCorners(const RvcImpCorridor& corridor, const CorridorBaseline& baseline, CorridorRegion& region);
/// Ends a single result of a region at its corner; it need not be stored there.
void endAtCorner(RvcRoadwayStateData& result, const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                 const CorridorRegion& region, double station);
