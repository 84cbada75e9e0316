// Outlines that cross themselves, such as that of a layer whose corners a user has moved past each other.
#pragma once

#include "roadway/solids/outline_runs.h"

/// Parts a run where its outline begins or ceases to cross itself, or turns over: mostly between two stations. The
/// outlines of the parts enclose what those of the run do, but only touch themselves. A run without crossings stays as
/// it is, and so does one with holes.
std::vector<OutlineRun> partAtCrossings(OutlineRun&& run);
