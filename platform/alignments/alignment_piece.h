// The pieces that an alignment is evaluated in.
#pragma once

#include "platform/geometry/plan_box.h"

#include <cstddef>

/// A point of a curve in plan and the unit vector in which the curve goes on.
struct PlanFrame {
    CxGePoint2d point;
    PlanVector direction{1, 0};

    /// How far another point lies ahead, and how far to the right.
    double ahead(const CxGePoint2d& other) const { return (other - point).dot(direction); }
    double aside(const CxGePoint2d& other) const { return (other - point).cross(direction); }
};

/// A stretch of an alignment on which one formula holds: a tangent, an arc, or a part of a clothoid short enough for
/// one quadrature, on which the curvature keeps its sign.
///
/// A clothoid may be the parallel of its guide, the clothoid proper; it is evaluated by the length along the guide. Of
/// all other pieces the guide is the piece itself. Points are relative to the start of the path, so large coordinates
/// cost no accuracy.
struct AlignmentPiece {
    size_t element = 0;  // of the path
    double distance = 0; // from the start of the alignment to here
    double length = 0;
    double corner = 0; // turn before the piece, left positive
    PlanFrame start, end;
    double curvature = 0, change = 0; // of the guide: at the start, and per length
    double guideLength = 0, parallel = 0;

    bool isStraight() const { return curvature == 0 && change == 0; }
    /// The turn from the start of the piece to here, left positive.
    double turnAt(double guide) const { return guide * (curvature + change * guide / 2); }
    double curvatureAt(double guide) const { return curvature + change * guide; }
    PlanFrame at(double guide) const;

    /// The length along the guide for one along the piece, and the other way; both from the start of the piece.
    double guideAt(double along) const;
    double alongAt(double guide) const;

    PlanBox box() const;
};
