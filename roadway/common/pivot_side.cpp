#include "roadway/common/pivot_side.h"

/// Whether the road leans to the left, the inside of its curve.
static bool isInsideLeft(const AxisOfRotation& axis) { return axis.lean < 0; }

bool isPivotLeft(const AxisOfRotation& axis) {
    switch (axis.mode) {
    case AxisOfRotation::leftEdge: return true;
    case AxisOfRotation::innerEdge: return isInsideLeft(axis);
    case AxisOfRotation::outerEdge: return !isInsideLeft(axis);
    default: return false;
    }
}
