// The classes of the stock library, each in the file of its name.
//
// Texts of parameters stand in texts/RvcStockSubassemblyScriptsRC.json; each class has a hundred numbers of its own.
#pragma once

#include "roadway/subassembly/run/section_code.h"

using namespace Subassembly;

extern const SubassemblyClass conditionalCutOrFill, crownedLane, curbAndGutter, daylightRockCut, daylightSlope, ditch,
    lane, linkToMarkedPoint, markPoint, shoulderWidening, sidewalk, trenchPipe, trenchPipeInRock, overlays[6];
