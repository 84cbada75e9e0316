// The corners of a junction, worked out from the directions in which its roads leave it.
//
// Going around the junction, two neighbouring arms have a corner between them, unless they continue each other. Its
// curb return runs with the traffic that turns around it: where traffic keeps to the right, from the arm that lies
// further clockwise into the other one.
#pragma once

#include "roadway/intersection/imp_intersection.h"

#include <span>

/// One direction in which a road leaves the junction.
struct RvcRoadArm {
    CxDbObjectId alignmentId;
    PlanVector direction;  // away from the junction
    bool isForward = true; // with rising stations
};

/// A corner between two arms of a list.
struct JunctionCorner {
    size_t incoming = 0, outgoing = 0;
    int32_t position = 0; // see QUADRANT
    double angle = 0;
};

/// 1 north-west, 2 north-east, 3 south-west, 4 south-east: where the corner lies that opens clockwise from one
/// direction to another. Angles are from 0 to 2 pi.
int32_t cornerPosition(double from, double to);

/// Clockwise, from the north-east on. Sorts the arms.
std::vector<JunctionCorner> cornersBetween(std::vector<RvcRoadArm>& arms, IntersectionType type);

/// The side of a road on which the curb return of a corner has its edge.
bool joinsRightEdge(IntersectionType type, bool isIncoming, bool isForward);

/// How the roads of a corner run, seen from there.
struct RvcQuadrantOrientation {
    bool isIncomingAgainstAxis = false, isOutgoingAlongAxis = false; // the curb return runs the same way as its axes
    bool joinsRightIncoming = false, joinsRightOutgoing = false;     // the edges that it joins lie on the right
    double incomingStation = 0, outgoingStation = 0;                 // of the junction; given by who asks
    CxDbObjectId incomingId, outgoingId;
};
/// For directions of rising stations. All false for a position that is none.
RvcQuadrantOrientation orientationOf(int32_t position, const PlanVector& incoming, const PlanVector& outgoing);

struct BuiltQuadrants {
    Crvx::ErrorStatus status = Crvx::eOk;
    std::vector<RvcImpIntersection::QUADRANT> quadrants;
    QuadrantLayout layout = QuadrantLayout::crossing;
};
/// Those of roads that are in a drawing. None when a road does not open.
BuiltQuadrants buildQuadrants(IntersectionType type, const std::vector<RvcImpIntersection::ROAD>& roads);
Crvx::ErrorStatus collectRoadArms(const std::vector<RvcImpIntersection::ROAD>& roads, std::vector<RvcRoadArm>& arms);

/// Equal names in a row are numbered from the second one on.
void numberEqualNames(std::span<RvcImpIntersection::QUADRANT> quadrants);

/// Where a road goes, a quarter of its element beyond the station: away from the junction.
std::optional<PlanVector> getRoadArmDirection(CxDbObjectId alignment, double station, bool forward);
