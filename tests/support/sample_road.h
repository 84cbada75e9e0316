// The road that tests and the host program work with.
#pragma once

#include "platform/host/db/object_id.h"

class CxDbDatabase;

struct SampleRoad {
    CxDbObjectId alignment, profile;
};

/// Straight to the east for 100 from the origin, then a clothoid of 50 into a bend to the right with radius 200, 80
/// long. It climbs by 3 % from elevation 10 and goes over into 1 % downhill around station 120.
SampleRoad addSampleRoad(CxDbDatabase& drawing);
