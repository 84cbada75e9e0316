// Which regions of a corridor a junction needs along its roads: a computation on stations.
//
// A curb return meets each of its two roads at two stations: where it leaves the edge, and where its curve begins; the
// two differ when the lane widens in between. Along one leg of a road run the curb returns of the corners on both sides
// of it. From the junction outwards the leg has a stretch beside one curve only (when one of them is longer), then one
// with widened lanes. Between the legs of the main road lies the junction itself.
#pragma once

#include "roadway/intersection/imp_intersection.h"

/// The alignment and the profile of something that runs along a road.
struct LineIds {
    CxDbObjectId alignmentId, profileId;
};
/// Adds the alignment and the profile of a line, as far as it has them, to the targets. Those that are erased count
/// too: a region that was given them aims at them again when they come back.
void aimAt(RvcIxRegionInfo::Targets& targets, const LineIds& line);

/// A road of the junction, with all that lies along it.
struct JunctionRoad {
    struct Side {
        LineIds edge;
        LineIds before, after; // curb returns that touch the edge on either side of the junction
    };
    LineIds middle;
    Side right, left;
    double station = 0; // of the junction
    bool ends = false;  // there
};

struct RvcIntersectionInfo {
    std::vector<JunctionRoad> roads; // the main road first
    CrownMode crownMode = CrownMode::mainRoad;
    IntersectionType type = IntersectionType::trafficOnTheRight;
    QuadrantLayout layout = QuadrantLayout::crossing;
    /// The road along an alignment; the main road when it is none of them.
    size_t roadAlong(CxDbObjectId alignment) const;
};

struct RoadRegion {
    size_t road = 0;        // its place in the list
    RvcIxRegionInfo region; // without assembly and lines to aim at
};

struct RoadLayout {
    std::vector<RoadRegion> regions;
    /// Whether the junction has no region there: a corner has no curb return.
    bool lacksThroughRoad = false;
};

/// Lays out the regions along the roads. No region is empty, and none overlaps another one.
RoadLayout layOutRoads(const RvcIntersectionInfo& info,
                       const std::vector<RvcIntersectionCorridorRegionInfo>& curbReturns);

/// Lets the region of a road aim at the edges of that, and at the curb returns that widen it. These follow from what
/// the region is for.
void aimBeside(const RvcIntersectionInfo& info, const JunctionRoad& road, RvcIxRegionInfo& region);
