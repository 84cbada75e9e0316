// Taking the regions of an intersection over to other lines.
#pragma once

#include "roadway/intersection/corridor_regions.h"

class RvcDbIntersection;
class RvcImpIntersection;

/// The lines that the regions of an intersection were given: those that they lie along, and those that they aim at.
///
/// Made before roads or quadrants name other lines, it gives the regions these afterwards. Where a user has chosen
/// something else that stays.
class GivenLines {
public:
    /// Lines that were missing until now had been taken from the regions when they were erased.
    explicit GivenLines(const RvcImpIntersection& intersection, const CxDbObjectIdArray& missing = {});
    /// Gives the regions the lines that the intersection, which is open for write, names now.
    void replace(RvcDbIntersection& intersection) const;

private:
    RvcIxCorridorRegionData regions_;
    CxDbObjectIdArray curbReturns_; // of the quadrants
};
