// Profiles of curb returns.
#pragma once

#include "platform/alignments/curb_return.h"
#include "platform/profiles/profile_curve.h"

#include <optional>
#include <vector>

class RvcDbVAlignment;

/// The profile of a curb return joins those of the two edges: it has their elevations where it begins and ends, and one
/// grade between them. Beside a widened lane it lies a slope away from the edge.
struct CurbReturnProfileData {
    CxDbObjectId incomingProfile, outgoingProfile;
    std::optional<double> incomingSlope, outgoingSlope; // see slopeBeyond
    int32_t option = 0;                                 // kept for others

    /// The points of the profile; fewer than two when an edge profile does not reach the curb return.
    std::vector<ProfilePoint> pointsAlong(const RvcDbAlignment& curbReturn) const;
    /// Goes with a curb return that runs the other way now.
    void turnAround();
    void fields(FieldList& file);
    bool operator==(const CurbReturnProfileData&) const = default;
};

/// How a widening leans at a station of the edge beside it, as rise per unit away from the road: as somebody has said,
/// else like the lane that it widens.
double slopeBeyond(const RvcDbVAlignment& edge, double station, std::optional<double> given);

struct RvcCurbReturnProfileCreationData : EdgeLook {
    CxDbObjectId curbReturn;
    CurbReturnProfileData data;
};
/// Makes the profile of a curb return. Null: the profiles of the edges do not reach it.
CxDbObjectId createCurbReturnProfile(const RvcCurbReturnProfileCreationData& wanted);
