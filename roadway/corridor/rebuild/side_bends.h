// How the sides of a cross-section are bent that ends elsewhere than straight across the road.
#pragma once

#include "roadway/corridor/model/baseline.h"

/// How one side of a cross-section is bent.
struct SideBend {
    std::optional<RvcSectionTransform> transform;
    bool reachesGround = false; // only what lies beyond the slope's beginning is bent for its own sake
    double slope = 0;
};
RvcSectionSideTransforms transformsOf(const SideBend& left, const SideBend& right);

/// Makes the transform that takes a line in plan to another one.
RvcSectionTransform transformOf(const CxGePoint2d& start, const CxGePoint2d& end, const CxGePoint2d& newStart,
                                const CxGePoint2d& newEnd, double elevation);

/// Lets a cross-section between two results end where the straight line between their ends leads, whether it was
/// computed or made from them: a part of the road is as long and as wide there as in the whole.
void bendBetween(RvcRoadwayStateData& section, const CorridorBaseline& baseline, const CorridorRegion& region,
                 double station, const StationMap::StationData::value_type& before,
                 const StationMap::StationData::value_type& behind);
