// Regions that users have laid along the roads up to a junction, in whatever corridor.
#pragma once

#include "roadway/common/station_range.h"

#include <map>

class RvcImpIntersection;

/// Lets the regions that adjoined a junction when this was called last adjoin it where it lies now. Call it when the
/// regions of the intersection have been laid out.
void moveAdjoiningRegions(RvcImpIntersection& intersection);
/// The stretches of a road up to which such regions reach now, by intersection. Erased ones have theirs, too, for they
/// may come back.
std::map<CxDbObjectId, StationSpan> stretchesOfJunctions(CxDbObjectId road);
