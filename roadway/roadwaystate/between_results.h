// The cross-section between two results.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

/// What one subassembly has drawn for a cross-section.
struct DrawnSection {
    const RvcSubassemblyData& data;
    CxGePoint3d origin;      // where the subassembly hangs
    CxGePoint3dArray points; // the places of its points, like the origin in the assembly or in the drawing
};

/// The places that the points of a cross-section have in another one of the same subassembly: those of the points as
/// which they go on. One that a user has added to a link lies on the way between its ends; what else the other one
/// lacks comes out of the point from which a link leads there, or out of the place at which the subassembly hangs.
CxGePoint3dArray placesInOther(const DrawnSection& here, const DrawnSection& there);

/// What becomes of points, links and shapes that only one of two results has.
enum class LooseParts {
    end,    // they end at their result, as solids and areas do
    shrink, // they get smaller until the other result has nothing of them, as surfaces do
};

/// The cross-section between two results that follow each other; `share` is the part of the way to the second one. Each
/// point lies on the straight line between its places in the assembly at both.
///
/// Points, links and shapes go on as those with the same codes, in their order and so that they move least. The points
/// carry no station.
RvcRoadwayStateData betweenResults(RvcRoadwayStateData before, RvcRoadwayStateData behind, double share,
                                   LooseParts loose);
