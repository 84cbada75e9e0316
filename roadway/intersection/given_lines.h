// Taking the regions of an intersection over to other lines.
#pragma once

#include "roadway/intersection/region_builder.h"

#include <functional>

class RvcDbIntersection;

/// The lines that the regions of an intersection were given: those that they lie along, and those that they aim at.
///
/// Made before roads or quadrants name other lines, or a part of an assembly goes to the other side, it gives the
/// regions the lines that follow from that afterwards. Where a user has chosen something else that stays.
class GivenLines {
public:
    explicit GivenLines(const RvcImpIntersection& intersection);
    /// Gives the regions the lines that the intersection, which is open for write, names now.
    void replace(RvcDbIntersection& intersection) const;

private:
    using Targets = std::vector<RvcIxCorridorRegionBuilder::Target>;

    RvcIxCorridorRegionData regions_;
    std::vector<std::vector<Targets>> targets_; // of each region on each baseline
    CxDbObjectIdArray curbReturns_;             // of the quadrants
};

/// Lets the regions of intersections aim at the lines on the side on which a subassembly lies. Called before it changes
/// its side; what this answers is to be called afterwards.
std::function<void()> followSide(CxDbObjectId subassembly);
