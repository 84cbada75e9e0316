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
    int32_t position = 0; // see IntersectionQuadrant
    double angle = 0;
};

/// The place of the corner that opens clockwise from one direction to another: 1 north-west, 2 north-east, 3
/// south-west, 4 south-east. Angles are from 0 to 2 pi.
int32_t cornerPosition(double from, double to);

/// Finds the corners between arms, clockwise from the north-east on. Sorts the arms.
std::vector<JunctionCorner> cornersBetween(std::vector<RvcRoadArm>& arms, IntersectionType type);

/// Whether the curb return of a corner has its edge on the right side of a road.
bool joinsRightEdge(IntersectionType type, bool isIncoming, bool isForward);

/// How the roads of a corner run, seen from there.
struct RvcQuadrantOrientation {
    bool isIncomingAgainstAxis = false, isOutgoingAlongAxis = false; // the curb return runs the same way as its axes
    bool joinsRightIncoming = false, joinsRightOutgoing = false;     // the edges that it joins lie on the right
    double incomingStation = 0, outgoingStation = 0;                 // of the junction; the caller sets it
    CxDbObjectId incomingId, outgoingId;
};
/// Tells how the roads run, from the directions in which their stations rise. All false for a position that is none.
RvcQuadrantOrientation orientationOf(int32_t position, const PlanVector& incoming, const PlanVector& outgoing);

struct BuiltQuadrants {
    Crvx::ErrorStatus status = Crvx::eOk;
    std::vector<IntersectionQuadrant> quadrants;
    QuadrantLayout layout = QuadrantLayout::crossing;

    /// Whether a junction of this layout, with these quadrants, is still of the same kind. Two roads that meet at their
    /// ends have one corner, while a tee has two; and three roads have fewer where one of them ends.
    bool isLike(QuadrantLayout other, const std::vector<IntersectionQuadrant>& others) const;
};
/// Builds the quadrants between roads that are in a drawing; none when a road does not open.
BuiltQuadrants buildQuadrants(IntersectionType type, const std::vector<IntersectionRoad>& roads);
Crvx::ErrorStatus collectRoadArms(const std::vector<IntersectionRoad>& roads, std::vector<RvcRoadArm>& arms);

/// Numbers equal names in a row, from the second one on.
void numberEqualNames(std::span<IntersectionQuadrant> quadrants);

/// The direction in which a road leaves the junction, measured a quarter of its element beyond the station.
std::optional<PlanVector> getRoadArmDirection(CxDbObjectId alignment, double station, bool forward);
