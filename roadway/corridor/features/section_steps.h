// Cross-sections on their way into a surface, which has one elevation at each place.
#pragma once

#include "platform/geometry/point.h"

#include <span>
#include <vector>

/// Gives steps a width: points of a cross-section that lie above each other move apart, each half a millimetre along
/// its own link, and keep to the slope of that link. Points that have links on both sides stay.
void spreadSteps(std::span<CxGePoint3dArray> lines);
