// Which values the transitions of a corridor give along a baseline: an editor compares them before and after a change.
#pragma once

#include "roadway/transitions/evaluation.h"
#include "roadway/transitions/region_table.h"

class RvcDbCorridor;

/// Without regions that lie beside the alignment or have no assembly in the drawing.
RvcCorridorRegionTable collectBaselineRegionTable(const RvcDbCorridor& corridor, const Guid& baseline);

namespace RvcCorridorTransitionUtils {

/// Along a whole baseline: at the stations of its results and those that users have added, and at the ends of each
/// transition. With the groups that the corridor has, or with others.
RvcCorridorTransitionStationValues evaluateBaseline(const RvcDbCorridor& corridor, uint32_t baseline);
RvcCorridorTransitionStationValues evaluateGroupsAlongBaseline(const RvcDbCorridor& corridor, uint32_t baseline,
                                                               const RvcCorridorRegionTable& regions,
                                                               const RvcCorridorTransitionGroupVector& groups);
std::set<double> baselineStations(const RvcDbCorridor& corridor, uint32_t baseline);

/// Every subassembly of the stored result that was overruled is overruled by the values as well.
bool isStationStateCurrent(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station,
                           const RvcCorridorTransitionStationValues& values);

} // namespace RvcCorridorTransitionUtils
