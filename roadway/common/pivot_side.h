// The side about which a leaning road turns.
#pragma once

#include "platform/alignments/superelevation.h"

/// Whether the left end of the cross-section stays on the profile; only where the road turns about one of its ends.
bool isPivotLeft(const AxisOfRotation& axis);
