// What others build where an intersection does, and what an erased one has left there.
#pragma once

#include "roadway/intersection/imp_intersection.h"

class RvcDbCorridor;
class RvcDbIntersection;

/// Says who else builds the roads where this intersection does: another one that lies too close, or was not erased when
/// this one was made anew, and regions that an erased one has left behind.
void reportOverlaps(const RvcDbIntersection& intersection);

/// Finds the junction that was here before this one: its corners are the latest curb returns between the same arms of
/// the roads that no intersection has. As long as the drawing is open it is known, too, how its regions were laid out
/// last: the curb returns may have followed the roads since.
RvcImpIntersection findLeftJunction(const RvcDbIntersection& intersection);
/// Removes from a corridor what an erased intersection has left where a new one is going to build: its corners, and the
/// regions of the roads between them.
void removeLeftRegions(const RvcImpIntersection& left, const RvcDbIntersection& now, RvcDbCorridor& corridor);
