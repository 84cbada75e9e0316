// A plane in space.
#pragma once

#include "platform/geometry/point.h"

struct Plane {
    CxGePoint3d origin;
    CxGeVector3d normal{0, 0, 1};
};
