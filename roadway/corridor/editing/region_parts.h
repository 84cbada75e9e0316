// Regions that build the parts of others beyond junctions, and how they become regions of their own.
#pragma once

#include "roadway/common/station_range.h"

#include <cstdint>

struct CorridorBaseline;
struct CorridorRegion;
class RvcDbCorridor;

/// Whether a region builds a part of another one, beyond a junction that has cut this off.
bool isPart(const CorridorRegion& region, const CorridorBaseline& baseline);
/// Lets a region that builds the part of another one beyond a junction be one of its own, before users divide it.
void becomeWhole(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region);
/// Lets those regions be ones of their own that build parts of others, and to which users have given other settings.
void separateChangedParts(RvcDbCorridor& corridor, uint32_t baseline);
/// Lets an end of a region be its own before users move it, or delete the region: what others build for that beyond a
/// junction there is a region of its own from then on.
void endForItself(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, RangeEnd which);
/// Gives the second part of a region that is divided what the region has to do with junctions at its end.
void handOver(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, uint32_t made);
