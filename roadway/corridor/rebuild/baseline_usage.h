// Which kinds of baselines rebuilds meet, see platform/common/usage.h.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// Counts a baseline, whether the rebuild builds it or not.
void countBaselineUsage(const CorridorBaseline& baseline);
