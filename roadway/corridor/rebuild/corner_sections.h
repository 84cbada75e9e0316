// Cross-sections at corners of the baseline's alignment, where they would cross each other or leave a wedge between
// them.
#pragma once

#include "roadway/corridor/model/baseline.h"

// How wide the road is at the corners is read from the results. So these may end elsewhere when those nearby change,
// also in another region.

/// Lets the results of a baseline end at the corners, if any of them have changed since.
void endAtCorners(RvcImpCorridor& corridor, uint32_t baseline);
/// Lets the results of some regions, and those nearby, end at the corners. False: there are no corners.
bool endNearCorners(RvcImpCorridor& corridor, uint32_t baseline, std::span<const uint32_t> regions);
