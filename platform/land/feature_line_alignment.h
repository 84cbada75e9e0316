// An alignment and a profile in place of a feature line.
#pragma once

#include "platform/host/db/object_id.h"

#include <string_view>

struct AlignmentAndProfile {
    CxDbObjectId alignment, profile;
};

/// New ones in the drawing of the feature line, for where an alignment is required. The profile has a point at each
/// vertex and elevation point. Null ids: there is no such line, or it is no longer than a point.
AlignmentAndProfile createFromFeatureLine(CxDbObjectId featureLine, CxDbObjectId site, std::string_view name,
                                          std::string_view profileLayer);
