// The ground that several polygons cover together.
#pragma once

#include "platform/geometry/point.h"

#include <span>
#include <utility>
#include <vector>

namespace RvcGeUtils {

using Outline = std::vector<CxGePoint2d>;

struct GroundRing {
    Outline outline; // counter-clockwise
    bool isHole = false;
};

/// The rings around what the polygons cover, each before those that lie in it. Polygons that overlap or touch along an
/// edge become one, others stay apart. A polygon may cross itself, but no ring touches itself: where the ground meets
/// in a point alone it has several. Those without area are left out, and so are holes narrower than a millimetre.
///
/// Points that nothing cuts off keep their coordinates. New ones are accurate to the billionth part of the whole
/// ground's size.
std::vector<GroundRing> uniteOutlines(std::span<const Outline> outlines);

/// Unites outlines that change here and there, like those of a long road. Where all that may meet is as it was the last
/// time, so are the rings. Without that each edit of a region on a road of 50 km would take 0.3 seconds in place of
/// 0.24, and more where it adds a target.
class OutlineUnion {
public:
    std::vector<GroundRing> unite(std::span<const Outline> outlines);

private:
    struct Group {
        std::vector<Outline> outlines;
        std::vector<std::pair<double, GroundRing>> rings; // with their areas
    };
    std::vector<Group> last_;
};

} // namespace RvcGeUtils
