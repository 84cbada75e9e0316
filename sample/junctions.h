// Two side roads of the sample road, and the junctions with them.
#pragma once

#include "sample/corridor.h"

class RvcIntersectionAssemblySet;

/// Makes a straight side road that crosses the main road at an angle, this far to both sides of it; 0: it ends there.
CxDbObjectId addSideRoad(CxDbDatabase& drawing, CxDbObjectId main, double station, double degrees, double before,
                         double after, std::string_view name);

/// Makes the junction of a road with a side road, in the given corridor; where that is null it makes one.
CxDbObjectId addJunction(CxDbDatabase& drawing, const SampleRoad& road, CxDbObjectId side,
                         const RvcIntersectionAssemblySet& assemblies, CxDbObjectId& corridor);

/// The assemblies that come with the product for regions of junctions.
RvcIntersectionAssemblySet stockJunctionAssemblies();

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
