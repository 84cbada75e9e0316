// What lies in a box in plan, of lines and of areas. Elevations lie in between.
#pragma once

#include "platform/geometry/plan_box.h"

#include <optional>
#include <utility>

namespace RvcGeUtils {

/// The part of a segment that lies in the box, in its direction. None: the segment lies outside. One that only touches
/// the box has both ends in one place.
std::optional<std::pair<CxGePoint3d, CxGePoint3d>> clipSegment(const PlanBox& box, const CxGePoint3d& from,
                                                               const CxGePoint3d& to);
/// The part of a segment that lies in a box, or all of it where there is no box.
inline std::optional<std::pair<CxGePoint3d, CxGePoint3d>> clipSegment(const PlanBox* box, const CxGePoint3d& from,
                                                                      const CxGePoint3d& to) {
    return box ? clipSegment(*box, from, to) : std::pair(from, to);
}

/// The part of a polygon in the box, as one loop: parts that hang together only outside the box are joined along its
/// edges, where the loop runs there and back. Empty: nothing of the polygon lies inside.
CxGePoint3dArray clipArea(const PlanBox& box, std::span<const CxGePoint3d> polygon);

} // namespace RvcGeUtils
