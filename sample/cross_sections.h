// Sample lines across the sample road, and the sheet of its cross-sections.
#pragma once

#include "sample/road.h"

#include <span>

/// A line every 20 m, 20 wide to the right and, for the cycle path, 25 to the left. Each cuts the ground, the corridors
/// and their formations, and has a section view on a sheet to the right of the ground. Gives the group of the lines.
CxDbObjectId addSampleSections(CxDbDatabase& drawing, const SampleRoad& road, std::span<const CxDbObjectId> corridors);
