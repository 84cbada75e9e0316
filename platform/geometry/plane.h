// A plane in space.
#pragma once

#include "platform/geometry/point.h"

#include <optional>

struct Plane {
    CxGePoint3d origin;
    CxGeVector3d normal{0, 0, 1};

    /// The plane through three points; none for points on a line.
    static std::optional<Plane> through(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c);
    /// Where the endless line a-b meets the plane; none when it runs alongside.
    std::optional<CxGePoint3d> crossing(const CxGePoint3d& a, const CxGePoint3d& b) const;
};
