// What other modules do with an intersection that is there: make missing lines again, lock and free the profiles of
// side roads, and find the intersection that an object belongs to.
#pragma once

#include "platform/profiles/pvi_locking.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/quadrants.h"

// ---- Repairs. Without `create` they only count. The new lines are as the drawing's settings have them. Edges are
// those of the main road and the first side road

struct RepairCount {
    int32_t missing = 0, created = 0;
};
Crvx::ErrorStatus repairIntersectionOffsetAlignments(CxDbObjectId intersection, bool create, RepairCount& count);
Crvx::ErrorStatus repairIntersectionOffsetProfiles(CxDbObjectId intersection, bool create, RepairCount& count);
Crvx::ErrorStatus repairIntersectionCurbReturns(CxDbObjectId intersection, bool create, RepairCount& count);
Crvx::ErrorStatus repairIntersectionCurbReturnProfiles(CxDbObjectId intersection, bool create, RepairCount& count);

/// Makes what the intersection could not have while one of its roads, be it a third one, had no profile: the profiles
/// of edges and curb returns, and the lock that leads the side roads over the main road.
void makeMissingProfiles(const RvcDbIntersection& intersection);
/// Makes the curb return of one quadrant; the intersection does not keep it yet. eInvalidInput: there is no such
/// quadrant, or no room.
Crvx::ErrorStatus createIntersectionEntryAlignment(CxDbObjectId intersection, int32_t quadrant, CxDbObjectId& made);
/// Gives all other curb returns the form of this one; answers how many could not take it.
int32_t copyCurbReturnToOtherQuadrants(CxDbObjectId intersection, int32_t quadrant);
/// Lets an edge end with the junction, or run along the whole road, as the drawing's settings say. eInvalidInput: they
/// say neither, it is no edge, or there is no junction for it.
Crvx::ErrorStatus applyOffsetLengthOption(const RvcDbIntersection* intersection, CxDbObjectId offsetAlignment);

// ---- The lock that leads the side roads over the main road

/// The profiles that the lock of an intersection ties together.
RvcDbAssocPviLocking::Profiles lockedProfiles(const RvcDbIntersection& intersection);
/// The lock of an intersection; null when there is none.
CxDbObjectId findIntersectionPviLocking(CxDbObjectId intersection);
bool unlockIntersectionPvis(CxDbObjectId intersection);
/// Whether the profiles of the side roads are locked. With `reapply` locked points that have been moved go back.
bool queryIntersectionPviLocking(CxDbObjectId intersection, bool reapply = false);
/// Leads the side roads over the main road once, without a lock. False: a road has no profile, or refuses the points.
bool lockSideRoadProfileToMainRoad(CxDbObjectId intersection);

// ---- Questions

/// How many of the first two roads lack a profile; none when there is no such intersection.
std::optional<uint32_t> countRoadsWithoutProfile(CxDbObjectId intersection);
struct IntersectionPlace {
    CxDbObjectId intersection; // null when the object belongs to no intersection
    int32_t quadrant = 0;      // set for a curb return
};
/// Finds the place of an edge, a curb return, one of their profiles, a corridor, or the intersection itself.
IntersectionPlace findIntersectionOfObject(CxDbObjectId object);
/// The number of the quadrant whose curb return an object is; 0 when it is none of the intersection.
int32_t findCurbReturnQuadrant(CxDbObjectId intersection, CxDbObjectId object);
/// Whether an object is an edge of one of the first two roads, or the profile of such an edge.
bool isIntersectionOffsetObject(CxDbObjectId intersection, CxDbObjectId object);
/// The number of side road profiles that may not be changed, 0 or 1; none when there is no side road.
std::optional<int32_t> countFlaggedSideRoadProfiles(CxDbObjectId intersection);
/// How the roads of a quadrant run at the junction. None: there is no such quadrant, or a leg of it is gone.
std::optional<RvcQuadrantOrientation> getQuadrantOrientation(const RvcDbIntersection& intersection, int32_t quadrant);
