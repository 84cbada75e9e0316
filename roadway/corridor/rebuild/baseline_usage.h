// Which kinds of baselines rebuilds meet, see platform/base/usage.h.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// Whether the rebuild builds the baseline or not.
void countBaselineUsage(const CorridorBaseline& baseline);
