// The ground that several polygons cover together.
#pragma once

#include "platform/host/ge/point.h"

#include <span>
#include <vector>

namespace RvcGeUtils {

using Outline = std::vector<CxGePoint2d>;

/// Its outer rings, counter-clockwise. Polygons that overlap or touch along an edge become one, others stay apart;
/// holes are filled. A polygon may cross itself. Those without area are left out.
///
/// Points that nothing cuts off keep their coordinates. New ones are accurate to the billionth part of the whole
/// ground's size.
std::vector<Outline> uniteOutlines(std::span<const Outline> outlines);

} // namespace RvcGeUtils
