// Regions that users have laid along the roads up to a junction, in whatever corridor.
#pragma once

class RvcDbIntersection;
class RvcImpIntersection;

/// Lets the regions that adjoined a junction when this was called last adjoin it where it lies now. Call it when the
/// regions of the intersection have been laid out; that is open for write.
void moveAdjoiningRegions(RvcDbIntersection& intersection);
/// Lets an intersection take the place of a junction that is gone: what adjoined that one will adjoin it.
void noteJunctionEnds(RvcDbIntersection& intersection, const RvcImpIntersection& junction);
