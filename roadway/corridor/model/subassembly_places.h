// Where the subassemblies of a corridor lie in the drawing.
#pragma once

#include "platform/geometry/extents.h"
#include "roadway/common/station_range.h"
#include "roadway/transitions/transition.h"

class RvcDbCorridor;

/// What a subassembly of a region covers with its points, as far as their codes are shown. Of a span the cross-sections
/// around its ends count too. Empty: it has no points there.
CxDbExtents getSubassemblyExtents(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                  CxDbObjectId subassembly, const StationSpan& span = everywhere);

// ---- What only other modules call
/// The box around subassemblies of several regions in a span, such as those that a group of transitions drives.
CxDbExtents subassemblyExtentsBetweenStations(const RvcDbCorridor& corridor, uint32_t baseline,
                                              const RegionBindings& subassemblies, const StationSpan& span);
/// The subassemblies of a region that cover a place in plan between two neighbouring cross-sections, in the order of
/// their assembly. A place on an edge is not covered. The first two cross-sections in the span with any of them count.
CxDbObjectIdArray findSubassemblyAtPlanPoint(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                             const CxGePoint2d& place, const StationSpan& span = everywhere);
