// Edges of roads: alignments and profiles that run beside a road at one distance and follow it.
//
// The path of an edge is the true parallel of its road, its profile lies a constant slope or height beside that of the
// road. Where the road is superelevated, a sloping profile leans as its lanes do: the edge of a junction would
// otherwise step where the road runs into it. Both are laid anew whenever the road changes, and stay as they are when
// it goes.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"
#include "platform/profiles/profile_curve.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class AlignmentCurve;
class CxDbDatabase;
class FieldList;
class RvcDbAlignment;
class RvcDbVAlignment;
struct AlignmentPath;
struct Superelevation;

/// The stretch of a road beside which something lies. Its ends may follow those of the road.
struct ParentRange {
    double start = 0, end = 0; // stations of the road
    bool fromParentStart = false, toParentEnd = false;

    /// Moves the ends that follow the road to where it begins and ends now.
    void follow(double parentStart, double parentEnd);
    /// Turns the range with a road that runs the other way between the same two stations.
    void reverse(double parentStart, double parentEnd);
    bool covers(double station) const;
    void fields(FieldList& file);
    bool operator==(const ParentRange&) const = default;
};

struct OffsetAlignmentData {
    CxDbObjectId parent;
    double offset = 0; // left negative
    ParentRange range;

    /// The path of the edge. None: nothing of the road lies in the range, or the offset reaches the centre of a curve.
    std::optional<AlignmentPath> pathBeside(const AlignmentCurve& road) const;
    void fields(FieldList& file);
    bool operator==(const OffsetAlignmentData&) const = default;
};

/// How the elevation of an edge follows from that of the road straight across.
struct OffsetProfileData {
    enum Method : int32_t { bySlope = 0, byHeight = 1, byOption = 2 };
    static constexpr int32_t noOption = 4095;

    CxDbObjectId parent; // the profile of the road
    ParentRange range;
    int32_t method = bySlope;
    double slope = 0, height = 0; // the height is added by the two other methods
    int32_t option = noOption;    // kept for others

    /// The rise per unit away from the road at one of its stations, left of it below offset 0.
    double slopeAt(double roadStation, double offset, const Superelevation& ofRoad) const;
    double rise(double roadStation, double offset, const Superelevation& ofRoad) const;
    /// The profile of a line beside the road; without two points when the two share no stretch.
    std::vector<ProfilePoint> pointsAlong(const AlignmentCurve& line, const RvcDbAlignment& road,
                                          const ProfileCurve& roadProfile) const;
    void fields(FieldList& file);
    bool operator==(const OffsetProfileData&) const = default;
};

/// What all new lines beside roads have in common.
struct EdgeLook {
    std::string name;  // a template: the new object fills in the fields that are left
    std::string layer; // "*" in it stands for the name
    CxDbObjectId container, style, labelSet;
};
struct RvcOffsetAlignmentCreationData : EdgeLook {
    OffsetAlignmentData offset;
};
struct RvcOffsetProfileCreationData : EdgeLook {
    CxDbObjectId alignment;
    OffsetProfileData offset;
};

/// Adds a line with this look to a drawing; without one to that of the road. Null: there is no such line.
CxDbObjectId addToDrawing(std::unique_ptr<RvcDbAlignment> line, const EdgeLook& look, CxDbDatabase* drawing);
CxDbObjectId addToDrawing(std::unique_ptr<RvcDbVAlignment> profile, const EdgeLook& look, CxDbDatabase* drawing);
CxDbObjectId createOffsetAlignment(const RvcOffsetAlignmentCreationData& wanted, CxDbDatabase* drawing = nullptr);
CxDbObjectId createOffsetProfile(const RvcOffsetProfileCreationData& wanted, CxDbDatabase* drawing = nullptr);
