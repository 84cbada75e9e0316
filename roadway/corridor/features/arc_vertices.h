// Arcs in place of the short chords that follow a bend.
#pragma once

#include "platform/land/feature_line.h"

/// The vertices of a line through the points. Where four or more of them lie on an arc that rises or falls evenly, only
/// its ends are left; the others are no farther from it than the tolerance.
std::vector<FeatureVertex> joinIntoArcs(std::span<const CxGePoint3d> points, double tolerance);
