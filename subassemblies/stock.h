// The classes of the stock library, each in the file of its name.
//
// Texts of parameters and messages stand in texts/RvcStockSubassemblyScriptsRC.json; each class has a hundred numbers
// of its own.
#pragma once

#include "roadway/subassembly/run/section_code.h"

using namespace Subassembly;

/// The module of the texts, for messages.
constexpr std::string_view stockModule = "RvcStockSubassemblyScriptsRC";

/// The code of all links on which the road is built. They form one line from where the ground is reached on the left to
/// where it is reached on the right.
constexpr const char* formation = "Datum";

extern const SubassemblyClass conditionalCutOrFill, crownedLane, curbAndGutter, daylightRockCut, daylightSlope, ditch,
    lane, linkToMarkedPoint, markPoint, shoulderWidening, sidewalk, trenchPipe, trenchPipeInRock, overlays[6];
