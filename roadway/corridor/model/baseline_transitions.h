// The transitions of a baseline: changing them, and the values that they give along it.
#pragma once

#include "roadway/transitions/evaluation.h"
#include "roadway/transitions/region_table.h"
#include "roadway/transitions/transition_csv.h"

class RvcCorridorTransitionEvaluator;
class RvcDbCorridor;
struct CorridorBaseline;
struct CorridorRegion;

/// The regions of a baseline, without those that lie beside the alignment or have no assembly in the drawing.
RvcCorridorRegionTable collectBaselineRegionTable(const RvcDbCorridor& corridor, const Guid& baseline);

/// Judges the bindings of transitions by the regions that a baseline has now. The baseline must exist.
RvcCorridorTransitionEvaluator evaluatorOfTransitions(const RvcDbCorridor& corridor, uint32_t baseline);

/// Gives a baseline these transitions in place of those that it has, bound to the subassemblies that its regions have
/// now. Groups of other baselines are left out. What is the same as before is not looked at. Regions in which they lead
/// to other results are out of date: gives their places. None and unchanged: there is no such baseline.
std::optional<std::vector<uint32_t>> storeTransitionGroups(RvcDbCorridor& corridor, const Guid& baseline,
                                                           RvcCorridorTransitionGroupVector groups);

namespace RvcCorridorTransitionUtils {

/// Evaluates transitions along a whole baseline, those of the corridor or others: at the stations of
/// its results and those that users have added, and at the ends of each transition.
ValuesByRegion evaluateBaseline(const RvcDbCorridor& corridor, uint32_t baseline);
ValuesByRegion evaluateGroupsAlongBaseline(const RvcDbCorridor& corridor, uint32_t baseline,
                                           const RvcCorridorTransitionGroupVector& groups);
/// Whether a region is built at the end of a transition because of that: it lies between the ends of the region.
bool isStationOf(const CorridorRegion& region, double endOfTransition);

/// Whether every subassembly of the stored result that was overruled is overruled by the values as well.
bool isStationStateCurrent(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station,
                           const ValuesByRegion& values);

// ---- What only other modules call
/// Whether results of a region were changed by hand, or have overruled parameters that the
/// transitions do not account for: it should be built again.
bool isRegionTransitionDataStale(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region);

} // namespace RvcCorridorTransitionUtils

// ---- What only other modules call
/// Reads a table of transitions that people have edited, for subassemblies of this baseline. The codec has the groups,
/// which belong to the baseline but are not stored, and what is wrong with the table. Groups that the baseline has
/// already go on driving the subassemblies that they drive now: the table only names them.
RvcCorridorTransitionDataCodecCsv readTransitionTable(const RvcDbCorridor& corridor, const Guid& baseline,
                                                      std::string_view file);
/// Makes a group drive a subassembly that was picked in a region, and what continues it on both sides. From where
/// nothing is found regions stay without a binding: the next rebuild decides. False and unchanged: there is no such
/// region or subassembly.
bool bindSubassembly(RvcCorridorTransitionGroup& group, const RvcDbCorridor& corridor, const Guid& baseline,
                     const Guid& region, CxDbObjectId subassembly, RvcCorridorTransitionGroup::NameType nameType);
