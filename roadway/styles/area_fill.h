// Areas that are filled as a style says.
#pragma once

#include "platform/common/status.h"
#include "platform/geometry/matrix.h"

#include <span>
#include <vector>

class RvcDbStyle;
class TesStreamCxGi;

/// Fills an area with component 1 of the style and its hatch; nothing where the view does not show them. The first loop
/// is the outer one, the others are holes; all close by themselves. `plane` takes the XY plane to that in which the
/// area lies; the pattern begins at its origin. eHatchFailed: the pattern is too dense to be drawn.
Crvx::ErrorStatus fillArea(TesStreamCxGi& out, const RvcDbStyle& style, int view,
                           std::span<const std::vector<CxGePoint3d>> loops, const CxGeMatrix3d& plane);
