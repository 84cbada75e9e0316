// The box around things.
#pragma once

#include "platform/geometry/point.h"

#include <algorithm>
#include <limits>

class CxGeMatrix3d;
class FieldList;

/// A box. An empty one has the largest double as minimum and the smallest as maximum, also after it is expanded.
class CxDbExtents {
public:
    CxDbExtents() = default;
    CxDbExtents(const CxGePoint3d& a, const CxGePoint3d& b) {
        addPoint(a);
        addPoint(b);
    }

    bool isEmpty() const { return minimum_.x > maximum_.x || minimum_.y > maximum_.y || minimum_.z > maximum_.z; }
    CxGePoint3d minPoint() const { return minimum_; }
    CxGePoint3d maxPoint() const { return maximum_; }
    /// The middle of the box; of an empty one the origin.
    CxGePoint3d centre() const;

    void addPoint(const CxGePoint3d& p) {
        minimum_ = {std::min(minimum_.x, p.x), std::min(minimum_.y, p.y), std::min(minimum_.z, p.z)};
        maximum_ = {std::max(maximum_.x, p.x), std::max(maximum_.y, p.y), std::max(maximum_.z, p.z)};
    }
    void addExt(const CxDbExtents& other);
    /// Widens the box by the margin on both sides.
    void expandBy(const CxGeVector3d& margin);
    /// The box around its corners where the transform takes them.
    CxDbExtents transformed(const CxGeMatrix3d& transform) const;

    void fields(FieldList& file);
    bool operator==(const CxDbExtents&) const = default;

private:
    static constexpr double far = std::numeric_limits<double>::max();
    CxGePoint3d minimum_{far, far, far}, maximum_{-far, -far, -far};
};
