// Making an intersection with all that belongs to it: edges of the roads, curb returns, their profiles, and the regions
// of a corridor.
#pragma once

#include "platform/alignments/curb_return.h"
#include "roadway/intersection/assembly_set.h"
#include "roadway/intersection/intersection.h"

#include <functional>
#include <optional>

class RvcDbSettings;

/// What a new intersection is to be. Entries of roads and offset profiles go with the alignments, those of curb returns
/// with the quadrants.
struct RvcIntersectionCreationData {
    struct Edge {
        double offset = 0; // positive on either side
        OffsetLineOrigin method = OffsetLineOrigin::made;
        CxDbObjectId alignmentId; // an existing one, or the one that was made
        std::string nameTemplate;
    };
    struct ROAD {
        CxDbObjectId alignmentId, profileId;
        Edge left, right;
    };
    struct EdgeProfile {
        double slope = -0.02;
        OffsetLineOrigin method = OffsetLineOrigin::made;
        CxDbObjectId profileId;
        std::string nameTemplate;
    };
    struct OFFSET_PROFILE {
        EdgeProfile left, right;
    };
    struct CURB_RETURN {
        std::string layer;
        CxDbObjectId styleId, labelSetId;
        CurbReturnForm form;
    };
    struct CURB_RETURN_PROFILE {
        std::optional<double> incomingValue, outgoingValue; // slopes of widenings; else they lean like their lanes
        int32_t profileOption = 0;
    };

    CxDbObjectIdArray alignmentIds; // the main road first, then the side road
    CxGePoint3d pickPoint;          // of several crossings the nearest is meant
    std::string nameTemplate, description, keptText;
    CxDbObjectId styleId, labelStyleId;
    CrownMode crownMode = CrownMode::mainRoad;
    bool offsetsWholeLength = false;
    // The steps of making an intersection: each of them needs those before it
    bool withOffsetAlignments = true, withCurbReturnAlignments = true, withProfiles = true, withCorridorRegions = true;
    std::vector<ROAD> roads;
    std::vector<OFFSET_PROFILE> offsetProfiles;
    std::vector<CURB_RETURN> curbReturns;
    std::vector<CURB_RETURN_PROFILE> curbReturnProfiles;
    bool newCorridor = true;
    CxDbObjectId corridorId;   // an existing one, or the one that was made
    CxDbObjectId regionOption; // the surface that subassemblies aim at
    RvcIntersectionAssemblySet assemblySet;

    /// The request that the drawing's settings propose, with the first designed profile of each road.
    static RvcIntersectionCreationData ofDrawing(const CxDbObjectIdArray& alignments, const CxGePoint3d& pickPoint);
    bool makesRegions() const {
        return withOffsetAlignments && withCurbReturnAlignments && withProfiles && withCorridorRegions;
    }
};

/// The steps that make an intersection. All read the settings of the command that makes intersections.
class RvcIntersectionCreator {
public:
    /// Makes the intersection. Roads that make no junction, and corners without room for their curb return, end in a
    /// message in the event log: then the drawing is as it was. `confirmContinue` is asked when the side road's profile
    /// cannot be locked; with the answer no, what was made up to then stays, without regions.
    static Crvx::ErrorStatus createIntersection(RvcIntersectionCreationData& request, const RvcDbSettings& settings,
                                                CxDbDatabase* database = nullptr,
                                                const std::function<bool()>& confirmContinue = {});

    // Single steps, which also serve existing intersections. Those that answer false have posted why.
    static bool createOffsetAlignments(const RvcDbSettings& settings, RvcDbIntersection& intersection,
                                       RvcIntersectionCreationData& request);
    static void createOffsetProfiles(const RvcDbSettings& settings, RvcDbIntersection& intersection,
                                     const RvcIntersectionCreationData& request);
    static bool createCurbReturnAlignments(const RvcDbSettings& settings, RvcDbIntersection& intersection,
                                           const RvcIntersectionCreationData& request);
    static void createCurbReturnProfiles(const RvcDbSettings& settings, RvcDbIntersection& intersection,
                                         const RvcIntersectionCreationData& request);
    // Functions that make one line each, for repairs as well. Null: there is no such line, and nobody is told why
    /// Makes an edge of a road, on the left for `side` -1: along the whole road, or only around the junction.
    static CxDbObjectId createOffsetAlignment(const RvcDbSettings& settings, const RvcDbIntersection& intersection,
                                              const IntersectionRoad& road,
                                              const RvcIntersectionCreationData::Edge& wanted, int side,
                                              bool wholeLength);
    /// Makes the profile of an edge, which follows that of the road.
    static CxDbObjectId createOffsetProfile(const RvcDbSettings& settings, const RvcDbIntersection& intersection,
                                            const IntersectionRoad& road, CxDbObjectId edge,
                                            const RvcIntersectionCreationData::EdgeProfile& wanted);
    static CxDbObjectId createCurbReturn(const RvcDbSettings& settings, const RvcDbIntersection& intersection,
                                         const IntersectionQuadrant& quadrant,
                                         const RvcIntersectionCreationData::CURB_RETURN& wanted);
    static CxDbObjectId createCurbReturnProfile(const RvcDbSettings& settings, const RvcDbIntersection& intersection,
                                                const IntersectionQuadrant& quadrant,
                                                const RvcIntersectionCreationData::CURB_RETURN_PROFILE& wanted);
    /// Makes a corridor for regions of intersections; null when there is no drawing.
    static CxDbObjectId createCorridor(CxDbDatabase* database = nullptr);
    /// Leads the profiles of the side roads over the main road, in place of the lock that there may be. eInvalidInput:
    /// that of the main road or those of all side roads are missing, or one of a side road may not be changed.
    static Crvx::ErrorStatus createIntersectionPviLocking(const RvcDbIntersection* intersection);
    /// Fills in a name template; the name gets a number when it is taken.
    static std::string makeUniqueName(const std::string& nameTemplate, const IRvcAttributeBin& object,
                                      const CxRxClass* type, CxDbDatabase* database);

    // ---- What only other modules call
    static void setOffsetAlignmentRanges(const RvcDbSettings&, RvcDbIntersection& intersection,
                                         const RvcIntersectionCreationData&) {
        intersection.fitOffsetAlignments();
    }
    /// Whether an existing edge is to get an offset profile, which it cannot have.
    static bool hasOffsetProfileOnExistingOffset(const RvcIntersectionCreationData& request);
};

/// Takes from the set what each region type of the junction gets, with the targets that its subassemblies ask for.
/// Prints how many assemblies came into the drawing.
RvcDbIntersection::RegionAssemblies collectRegionAssemblies(QuadrantLayout layout, CrownMode crown,
                                                            RvcIntersectionAssemblySet& set, CxDbDatabase& drawing);
