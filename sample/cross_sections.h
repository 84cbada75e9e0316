// Sample lines across the sample road, and the sheet of its cross-sections.
#pragma once

#include "sample/road.h"

#include <span>

/// Adds a line every 20 m, or at another distance, 20 wide to the right and, for the cycle path, 25 to the left. Each
/// cuts ground, corridors and formations, and has a section view on a sheet to the right of the ground. Gives their
/// group.
CxDbObjectId addSampleSections(CxDbDatabase& drawing, const SampleRoad& road, std::span<const CxDbObjectId> corridors,
                               double distance = 20);
