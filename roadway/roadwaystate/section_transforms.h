// How the two sides of a cross-section are bent, near intersections, to end where the other road begins.
#pragma once

#include "platform/geometry/matrix.h"

#include <limits>
#include <optional>

class FieldList;

struct RvcSectionTransform {
    CxGeMatrix2d matrix; // in plan
    CxGePoint3d point;   // where the end of the section comes to lie; z: its elevation, or how far it is lowered
    double edgeDrop = 0; // how far the road is lowered at its edge, where a slope begins that leads to the point

    void fields(FieldList& file);
    bool operator==(const RvcSectionTransform&) const = default;
};

/// Bends a section: one transform for the part left of the centre line (negative offsets), one for the right part.
struct RvcSectionSideTransforms {
    static constexpr double none = std::numeric_limits<double>::min();

    std::optional<RvcSectionTransform> left, right;
    // The road between these offsets keeps its shape, when both switches are on: the transforms are meant for what lies
    // beyond, and where they move its edge the road is only stretched with that. `none` on the left and -`none` on the
    // right: that side has no such part, and is lowered as a whole.
    double excludedLow = none, excludedHigh = std::numeric_limits<double>::max();
    bool excludes = false;
    bool isAbsolute = false; // the elevations of the transforms are those of the drawing

    struct Moved {
        CxGePoint3d point;
        bool hasFixedElevation; // it took the elevation of the transform
    };
    /// Tells where a point of the drawing goes that lies at an offset from the centre line, straight
    /// across from the given place on it; none when it stays. Elevations are lowered in proportion
    /// to the offset: the section stays as smooth as it was.
    std::optional<Moved> moved(const CxGePoint3d& point, double offset, const CxGePoint2d& centre) const;

    void fields(FieldList& file);
    bool operator==(const RvcSectionSideTransforms&) const = default;
};
