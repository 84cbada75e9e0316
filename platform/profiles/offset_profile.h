// Profiles of edges of roads, which follow the profile of the road.
//
// Such a profile lies a constant slope or height beside that of the road. Where the road is superelevated, a sloping
// profile leans as its lanes do: the edge of a junction would otherwise step where the road runs into it. It is laid
// anew when the road gives it other elevations; until then it keeps what users edit, also when the road goes.
#pragma once

#include "platform/alignments/offset_alignment.h"
#include "platform/profiles/profile_curve.h"

#include <memory>
#include <vector>

class RvcDbVAlignment;
struct Superelevation;

/// How the elevation of an edge follows from that of the road straight across.
struct OffsetProfileData {
    enum Method : int32_t { bySlope = 0, byHeight = 1, byOption = 2 };
    static constexpr int32_t noOption = 4095;

    CxDbObjectId parent; // the profile of the road
    ParentRange range;
    int32_t method = bySlope;
    double slope = 0, height = 0; // the height is added by the two other methods
    int32_t option = noOption;    // kept for others
    /// The offsets of both edges, for the profile of a crown: it lies as high as the road is that turns about one of
    /// them.
    double leftEdge = 0, rightEdge = 0;

    /// The rise per unit away from the road at one of its stations, left of it below offset 0.
    double slopeAt(double roadStation, double offset, const Superelevation& ofRoad) const;
    double rise(double roadStation, double offset, const Superelevation& ofRoad) const;
    /// The profile of a line beside the road; without two points when the two share no stretch.
    std::vector<ProfilePoint> pointsAlong(const AlignmentCurve& line, const RvcDbAlignment& road,
                                          const ProfileCurve& roadProfile) const;
    void fields(FieldList& file);
    bool operator==(const OffsetProfileData&) const = default;
};

struct RvcOffsetProfileCreationData : EdgeLook {
    CxDbObjectId alignment;
    OffsetProfileData offset;
};

/// Adds a profile with this look to a drawing.
CxDbObjectId addToDrawing(std::unique_ptr<RvcDbVAlignment> profile, const EdgeLook& look, CxDbDatabase* drawing);
/// Makes the profile of an edge in a drawing; without one in that of the edge. Null: the two roads share no stretch.
CxDbObjectId createOffsetProfile(const RvcOffsetProfileCreationData& wanted, CxDbDatabase* drawing = nullptr);
