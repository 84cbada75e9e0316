// Sites: parts of a drawing whose feature lines belong together.
#pragma once

#include "platform/entities/entity.h"

/// A part of a drawing whose feature lines belong together. Draws nothing; objects name the site that they live in.
class RvcDbSite : public RvcDbEntity {};

// Both lists are in handle order
CxDbObjectIdArray siteIds(CxDbDatabase& drawing);
/// The feature lines of every kind in a site. Null: those that live in no site.
CxDbObjectIdArray featureLinesOf(CxDbDatabase& drawing, CxDbObjectId site);
