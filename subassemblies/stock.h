// The classes of the stock library, each in the file of its name.
#pragma once

#include "roadway/subassembly/run/section_code.h"

using namespace Subassembly;

extern const SubassemblyClass crownedLane, curbAndGutter, daylightSlope, ditch, lane, shoulderWidening, sidewalk;
