/*
 * Measures, grows and transforms a box by its two corners, with the empty box handled apart.
 */
#include "platform/geometry/extents.h"

#include "platform/geometry/matrix.h"

CxGePoint3d CxDbExtents::centre() const {
    if (isEmpty()) return {};
    return minimum_ + (maximum_ - minimum_) * 0.5;
}

void CxDbExtents::addExt(const CxDbExtents& other) {
    // An empty box has inverted limits: adding them as points would stretch this box over all
    // numbers.
    if (other.isEmpty()) return;
    addPoint(other.minimum_);
    addPoint(other.maximum_);
}

void CxDbExtents::expandBy(const CxGeVector3d& margin) {
    if (isEmpty()) return;
    minimum_ = minimum_ - margin;
    maximum_ = maximum_ + margin;
}

CxDbExtents CxDbExtents::transformed(const CxGeMatrix3d& transform) const {
    CxDbExtents box;
    if (isEmpty()) return box;
    // A turn can make any corner the outermost, so all eight count.
    for (const double x : {minimum_.x, maximum_.x})
        for (const double y : {minimum_.y, maximum_.y})
            for (const double z : {minimum_.z, maximum_.z})
                box.addPoint(transform * CxGePoint3d{x, y, z});
    return box;
}
