#include "roadway/common/pivot_side.h"

/// The inside of a curve is the side to which the road leans; where it is level, that of the curve beside it.
static bool isInsideLeft(const AxisOfRotation& axis) {
    double leftRise = axis.leftSlope - axis.rightSlope;
    if (leftRise == 0) {
        for (const CriticalStation& entry : axis.around)
            leftRise += entry.left.outsideLane - entry.right.outsideLane;
    }
    return leftRise < 0;
}

bool isPivotLeft(const AxisOfRotation& axis) {
    switch (axis.mode) {
    case AxisOfRotation::leftEdge: return true;
    case AxisOfRotation::innerEdge: return isInsideLeft(axis);
    case AxisOfRotation::outerEdge: return !isInsideLeft(axis);
    default: return false;
    }
}
