// The road that tests and the host program work with: open country with ditches on the way into a village.
#pragma once

#include "platform/geometry/point.h"
#include "platform/host/db/object_id.h"

class CxDbDatabase;

/// The place where a sample begins, and how far it is turned from the east.
struct SamplePlace {
    CxGePoint2d start;
    double direction = 0;
};

/// The sample road, 600 long, to the east from the origin: a tangent of 150, a clothoid of 60 into a bend to the right
/// with radius 300, 150 long, a clothoid of 60 out of it and a tangent of 180. It climbs by 4 % from elevation 100 to a
/// crest at station 250 (a curve of 160) and falls by 2 % behind it.
///
/// The ground is a ridge across the first tangent's direction: two planes that meet at x = 250 and elevation 112 and
/// fall to 94 at x = -150 and to 98 at x = 750. So the road starts on a fill, cuts through the ridge and ends on a
/// fill.
struct SampleRoad {
    CxDbObjectId alignment, profile, ground;
};

/// Adds the sample road to a drawing; another place takes road and ground along.
SampleRoad addSampleRoad(CxDbDatabase& drawing, const SamplePlace& place = {});

/// Adds a piece of road without ground, 230 long, for tests that only need a line: straight to the east for 100 from
/// the origin, then a clothoid of 50 into a bend to the right with radius 200. It climbs by 3 % from elevation 10 and
/// goes over into 1 % downhill around station 120.
SampleRoad addShortRoad(CxDbDatabase& drawing);
