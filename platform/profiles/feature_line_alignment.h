// An alignment and a profile in place of a feature line.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/profiles/profile_curve.h"

#include <string_view>
#include <vector>

class RvcDbFeatureLine;

/// The elevations of a line, with stations from 0 along it in plan: a point at each vertex and elevation point.
std::vector<ProfilePoint> profileOf(const RvcDbFeatureLine& line);

struct AlignmentAndProfile {
    CxDbObjectId alignment, profile;
};

/// Makes an alignment and a profile along a feature line, in its drawing, for uses that require an alignment. Null ids:
/// there is no such line, or it has no length.
AlignmentAndProfile createFromFeatureLine(CxDbObjectId featureLine, CxDbObjectId site, std::string_view name,
                                          std::string_view profileLayer);
