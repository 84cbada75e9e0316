// Joins loose segments into polylines.
#pragma once

#include "platform/geometry/point.h"

#include <utility>
#include <vector>

/// Joins segments with equal ends, whichever way they run; at a fork the line goes on along the one that came first. A
/// lone segment stays two points; a segment without length is left out.
class RvcLineCombine {
public:
    void go(const CxGePoint3d& from, const CxGePoint3d& to);
    /// Gives all polylines, in the order and the direction of their first segments; a ring repeats its first point at
    /// the end. Nothing is left afterwards.
    std::vector<CxGePoint3dArray> flush();

private:
    std::vector<std::pair<CxGePoint3d, CxGePoint3d>> segments_;
};
