#pragma once

/// Whether a place this far aside, as that of a cross-section or a parallel, reaches the centre of a bend, but for
/// rounding. Offsets are positive to the right, curvatures to the left.
inline bool reachesBendCentre(double offset, double curvature) { return -offset * curvature >= 1 - 1e-9; }
