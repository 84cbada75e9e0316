// Where two paths meet.
#pragma once

#include "platform/geometry/curves.h"
#include "platform/geometry/plane.h"

#include <optional>

/// A path whose open ends may be prolonged along their tangents without end.
struct ReachingPath {
    CurvePath path;
    bool beyondStart = false, beyondEnd = false;
};

/// The points of the subject at which the argument meets it, in order along the argument.
///
/// Touching counts. A joint that is hit comes once, of a common stretch come its two ends. With a projection both are
/// seen along its normal and the points keep the subject's own elevation; without one they must meet in space. The
/// tolerance is the one in force, but never finer than the rounding of the coordinates. Every pair of pieces whose
/// boxes meet is tried.
CxGePoint3dArray crossings(const ReachingPath& subject, const ReachingPath& argument,
                           const std::optional<Plane>& projection = {});
