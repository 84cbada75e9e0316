// Distances between two objects that a user picks, one of which may be a feature line of a corridor.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/ge/curves.h"

class RvcDbCorridor;

/// Where a picked object runs.
class RvcMeasuredObject {
public:
    /// A point or a curve of any kind; every other object runs nowhere. An alignment has the elevations of the profile.
    explicit RvcMeasuredObject(CxDbObjectId object, CxDbObjectId profile = {});
    /// The piece of a corridor's feature line that, seen in the view, is nearest to the pick. Nowhere: nothing of the
    /// kind was drawn under the marker.
    RvcMeasuredObject(const RvcDbCorridor& corridor, int64_t marker, const CxGePoint3d& pick,
                      const CxGeMatrix3d& toView = {});

    const CurvePath& path() const { return path_; }
    /// Of a point, and of a line that stands upright.
    std::optional<CxGePoint3d> planPoint() const;
    /// At a place where it runs, as it meets the other object there.
    std::optional<double> elevationAt(const CxGePoint3d& place, const RvcMeasuredObject& other) const;

private:
    CurvePath path_; // of a point a line without length
    CxDbObjectId alignment_, profile_;
};

struct RvcMinDistance {
    enum Verdict { apart = 0, nowhere = 1, touching = 2, overlapping = 3 } verdict = nowhere;
    double distance = 0;
    CxGePoint2d onFirst, onSecond; // not of objects that overlap
};
/// In plan. Objects overlap when they share a stretch.
RvcMinDistance computeMinDistance(const RvcMeasuredObject& first, const RvcMeasuredObject& second);

struct RvcVerticalDistance {
    enum Verdict { found = 0, noCrossing = 1, firstHasNoElevation = 2, secondHasNoElevation = 3 } verdict = noCrossing;
    CxGePoint3d onFirst, onSecond; // one above the other
};
/// At the crossing in plan that, seen in the view, is nearest to the pick.
RvcVerticalDistance computeVerticalDistance(const RvcMeasuredObject& first, const RvcMeasuredObject& second,
                                            const CxGePoint3d& pick, const CxGeMatrix3d& toView = {});
