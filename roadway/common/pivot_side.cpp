#include "roadway/common/pivot_side.h"

/// Whether the road leans to the left, the inside of its curve; where it is level, the curve beside it decides.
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
