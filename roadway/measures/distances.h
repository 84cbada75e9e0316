// Distances between two objects that a user picks, one of which may be a feature line of a corridor. Only other modules
// measure them.
#pragma once

#include "platform/geometry/curves.h"
#include "platform/host/db/object_id.h"

class RvcDbCorridor;

/// Where a picked object runs.
class RvcMeasuredObject {
public:
    /// Takes a point or any curve; all other objects run nowhere. An alignment has the elevations of the profile.
    explicit RvcMeasuredObject(CxDbObjectId object, CxDbObjectId profile = {});
    /// Takes the piece of a corridor's feature line that, seen in the view, is nearest to the pick. It runs nowhere
    /// when nothing of the kind was drawn under the marker.
    RvcMeasuredObject(const RvcDbCorridor& corridor, int64_t marker, const CxGePoint3d& pick,
                      const CxGeMatrix3d& toView = {});

    /// Whether both are one object, or were picked as one feature line: then there is nothing to measure.
    bool isSameAs(const RvcMeasuredObject& other) const { return object_ == other.object_ && marker_ == other.marker_; }

    const CurvePath& path() const { return path_; }
    /// The place in plan of a point, or of a line that stands upright; none for all others.
    std::optional<CxGePoint3d> planPoint() const;
    /// The elevation of the object at a place where it meets the other one.
    std::optional<double> elevationAt(const CxGePoint3d& place, const RvcMeasuredObject& other) const;

private:
    CxDbObjectId object_;
    int64_t marker_ = 0; // of a feature line of a corridor
    CurvePath path_;     // a line without length for a point
    CxDbObjectId alignment_, profile_;
};

struct RvcMinDistance {
    enum Verdict { apart = 0, nowhere = 1, touching = 2, overlapping = 3 } verdict = nowhere;
    double distance = 0;
    CxGePoint2d onFirst, onSecond; // not set for objects that overlap
};
/// The shortest distance of two objects in plan. Objects overlap when they share a stretch.
RvcMinDistance computeMinDistance(const RvcMeasuredObject& first, const RvcMeasuredObject& second);

struct RvcVerticalDistance {
    enum Verdict { found = 0, noCrossing = 1, firstHasNoElevation = 2, secondHasNoElevation = 3 } verdict = noCrossing;
    CxGePoint3d onFirst, onSecond; // one above the other
};
/// The height between two objects at their crossing in plan that, seen in the view, is nearest to the pick.
RvcVerticalDistance computeVerticalDistance(const RvcMeasuredObject& first, const RvcMeasuredObject& second,
                                            const CxGePoint3d& pick, const CxGeMatrix3d& toView = {});
