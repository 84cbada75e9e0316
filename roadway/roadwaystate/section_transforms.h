// How the two sides of a cross-section are bent, near intersections, to end where the other road begins.
#pragma once

#include "platform/host/ge/matrix.h"

#include <limits>
#include <optional>

class FieldList;

struct RvcSectionTransform {
    CxGeMatrix2d matrix; // in plan
    CxGePoint3d point;   // where the end of the section comes to lie; z: its elevation, or how far it is lowered

    void fields(FieldList& file);
};

/// One transform for the part left of the centre line (negative offsets), one for the part right of it.
struct RvcSectionSideTransforms {
    std::optional<RvcSectionTransform> left, right;
    // Offsets that stay as they are, when both switches are on
    double excludedLow = std::numeric_limits<double>::min(), excludedHigh = std::numeric_limits<double>::max();
    bool excludes = false;
    bool isAbsolute = false; // the elevations of the transforms are those of the drawing

    /// The transform for a signed offset; null on the centre line, for an excluded offset, and where a side has none.
    const RvcSectionTransform* at(double offset) const;

    struct Moved {
        CxGePoint3d point;
        bool hasFixedElevation; // it took the elevation of the transform
    };
    /// Where a point of the drawing, whose offset is given, goes; none when it stays.
    std::optional<Moved> moved(const CxGePoint3d& point, double offset) const;

    void fields(FieldList& file);
};
