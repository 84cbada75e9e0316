// Cross-sections at corners of the baseline's alignment, where they would cross each other or leave a wedge between
// them.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// Ends the results of a region near corners where their neighbours end; elsewhere they stay as they are.
/// Call it after all of them have been applied: how wide the road is at the corners is read from them.
void endAtCorners(const RvcImpCorridor& corridor, const CorridorBaseline& baseline, CorridorRegion& region);
/// Ends a single result of a region at its corner; it need not be stored there.
void endAtCorner(RvcRoadwayStateData& result, const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                 const CorridorRegion& region, double station);
