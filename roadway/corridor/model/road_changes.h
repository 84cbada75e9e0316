// Whether what was computed from corridors is still good.
#pragma once

#include <cstdint>

/// Counts the changes of all corridors, and of the alignments and profiles that they run along. What was computed from
/// these alone stays good while the number does, unless the corridor was open for write then.
uint64_t changesOfRoads();
