// What an intersection makes in a corridor: a baseline along each curb return, and the regions of the roads around the
// junction.
//
// Its records keep the GUIDs that the corridor has given these pieces, so that a later update finds them again. A null
// GUID belongs to a piece that is still to be made. Only what finds a piece again is filed; all else is laid out anew
// with each update.
#pragma once

#include "platform/common/guid.h"
#include "platform/framework/object_reference.h"
#include "platform/geometry/point.h"

#include <optional>
#include <string>
#include <vector>

class FieldList;

/// What a region is for: an intersection has an assembly for each of these. Numbers that drawings keep. "Half" covers
/// one side of a road, "full" both; the daylight lies on the side of the name.
enum class RegionType : uint32_t {
    mainRoadTypicalSection = 0,
    sideRoadTypicalSection = 1,
    throughRoad = 2,
    curbReturnSection = 3,
    mainRoadHalfSectionDaylightLeft = 4,
    mainRoadHalfSectionDaylightRight = 5,
    sideRoadHalfSectionDaylightLeft = 6,
    sideRoadHalfSectionDaylightRight = 7,
    mainRoadFullSectionDaylightLeft = 8,
    mainRoadFullSectionDaylightRight = 9,
};
/// The type that a region has in the mirror image of a junction.
RegionType mirrored(RegionType type);

struct RvcIxRegionInfo {
    /// What the subassemblies on one side aim at, in the order in which they take it.
    struct Targets {
        std::vector<RvcObjectReference> horizontal, vertical;
    };

    CxDbObjectId assemblyId; // null: the intersection has none for the type
    double start = 0, end = 0;
    CxDbObjectId surfaceId; // the surface at which subassemblies aim that want one
    Targets alongCurbReturn, onTheRight, onTheLeft;
    std::string name;
    bool endsBeforeJunction = false;
    RegionType type = RegionType::mainRoadTypicalSection;
    Guid guid;               // null: it is to be made, or a user has split it
    std::vector<Guid> parts; // his own regions, into which he has split it: they stay in its place
    std::vector<double> addedStations;

    /// The regions that the corridor has in its place.
    std::vector<Guid> inCorridor() const { return parts.empty() ? std::vector{guid} : parts; }
    /// Whether the region is still to be made. One that was made and is not in its corridor has been deleted.
    bool isNew() const { return guid.isNull() && parts.empty(); }
    void makeAnew() {
        guid = {};
        parts.clear();
    }
    /// Says what the region is for when its road runs the other way. A road that passes a tee has its open side in one
    /// piece, which lies on both sides of the junction.
    void turnAround(bool passesTee);
    void fields(FieldList& file);
};

struct RvcIxBaselineInfo {
    CxDbObjectId profileId;
    bool isCurbReturn = false; // otherwise it runs along a road
    std::vector<RvcIxRegionInfo> regions;
    Guid guid;
    CxDbObjectId alignmentId;

    /// Lets the baseline be made again, with all its regions.
    void makeAnew();
    /// Whether a region lies in the place of one of these.
    bool hasRegion(const Guid& region) const;
    /// Sorts the regions by their starts; those that start together keep their order.
    void sortRegions();
    void fields(FieldList& file);
};

/// A curb return as it meets its two legs. Stations are those of the legs; "tangent" is where the curve begins or ends.
struct RvcIntersectionCorridorRegionInfo {
    int64_t quadrant = 0;
    double incomingReturn = 0, incomingTangent = 0, outgoingTangent = 0, outgoingReturn = 0;
    CxDbObjectId curbReturnAlignmentId, curbReturnProfileId;
    CxDbObjectId incomingLegId, outgoingLegId;
    bool isIncomingForward = true, isOutgoingForward = true; // see IntersectionQuadrant
};

struct RvcIxCorridorRegionData {
    std::vector<RvcIxBaselineInfo> baselines;
    bool areLeft = false; // by an erased intersection; they go when the one in its place lays out its own
    /// The curb returns around the junction, one of them twice to close the ring. Other modules read them; not filed.
    std::vector<RvcIntersectionCorridorRegionInfo> curbReturns;

    /// Puts a region into the baseline along a road; makes the baseline when there is none yet.
    void addRoadRegion(CxDbObjectId alignment, RvcIxRegionInfo region);
    /// Whether the intersection has laid out a region, or one that a user has split into this and others.
    bool hasRegion(const Guid& baseline, const Guid& region) const;
    /// Whether the intersection manages a region: it is not the user's own.
    bool manages(const Guid& baseline, const Guid& region) const;
    void fields(FieldList& file);
};
