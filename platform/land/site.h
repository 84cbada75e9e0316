// Sites: parts of a drawing whose feature lines belong together.
#pragma once

#include "platform/base/entity.h"

/// Draws nothing; objects name the site that they live in.
class RvcDbSite : public RvcDbEntity {};

// All in handle order
CxDbObjectIdArray siteIds(CxDbDatabase& drawing);
/// Of every kind. Null: those that live in no site.
CxDbObjectIdArray featureLinesOf(CxDbDatabase& drawing, CxDbObjectId site);
