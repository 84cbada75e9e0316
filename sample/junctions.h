// Two side roads of the sample road, and the junctions with them.
#pragma once

#include "sample/corridor.h"

struct SampleJunctions {
    CxDbObjectId crossingRoad, teeRoad; // alignments
    CxDbObjectId crossing, tee;         // intersections
    CxDbObjectId junctionCorridor, sideRoadCorridor;
};

/// Makes two junctions in the village: one street crosses the road at station 500, askew by 15 degrees, and another one
/// ends there at station 560, from the right. The corridor of the main road leaves both junctions out; a corridor of
/// their own has them, and one more the side streets. Of the roads that meet only the main road keeps its crown. The
/// earthworks of the main road include those of the junctions, down to a formation of their own.
SampleJunctions addSampleJunctions(CxDbDatabase& drawing, const SampleCorridor& sample);
