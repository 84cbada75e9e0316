// The cross-section between two results.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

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
RvcRoadwayStateData betweenResults(const RvcRoadwayStateData& before, const RvcRoadwayStateData& behind, double share,
                                   LooseParts loose);
