// Arcs in place of the short chords that follow a bend.
#pragma once

#include "platform/featurelines/feature_line.h"
#include "platform/host/db/polyline.h"

/// The vertices of a line through the points. Where four or more of them lie on an arc that rises or falls evenly, only
/// its ends are left; the others are no farther from it than the tolerance.
std::vector<FeatureVertex> joinIntoArcs(std::span<const CxGePoint3d> points, double tolerance);

// ---- What only other modules call
/// Makes a line through the points in plan, in no drawing; elevations make no difference. Points on a
/// straight stretch are left out, and where wanted bends become arcs as above. Fewer than two points: null.
std::unique_ptr<CxDbPolyline> planPolyline(std::span<const CxGePoint3d> points, bool withArcs);
