// The ground that several polygons cover together.
#pragma once

#include "platform/geometry/point.h"

#include <span>
#include <vector>

namespace RvcGeUtils {

using Outline = std::vector<CxGePoint2d>;

struct GroundRing {
    Outline outline; // counter-clockwise
    bool isHole = false;
};

/// The rings around what the polygons cover, each before those that lie in it. Polygons that overlap or touch along an
/// edge become one, others stay apart. A polygon may cross itself. Those without area are left out, and so are holes
/// narrower than a millimetre.
///
/// Points that nothing cuts off keep their coordinates. New ones are accurate to the billionth part of the whole
/// ground's size.
std::vector<GroundRing> uniteOutlines(std::span<const Outline> outlines);

} // namespace RvcGeUtils
