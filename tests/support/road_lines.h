#pragma once

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"

/// Adds a straight alignment, which runs to the east unless a direction is given.
inline CxDbObjectId addStraight(CxDbDatabase& drawing, const CxGePoint2d& start, double length, double direction = 0,
                                double startStation = 0) {
    const AlignmentPath path{start, direction, startStation, {{length}}};
    return drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
}

inline CxDbObjectId addProfile(CxDbDatabase& drawing, CxDbObjectId alignment, std::vector<ProfilePoint> points) {
    return drawing.add(std::make_unique<RvcDbVAlignment>(alignment, std::move(points)))->objectId();
}
