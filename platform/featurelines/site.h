// Sites: parts of a drawing whose feature lines belong together.
#pragma once

#include "platform/entities/entity.h"

/// A part of a drawing whose feature lines belong together. Draws nothing; objects name the site that they live in.
class RvcDbSite : public RvcDbEntity {};

/// Gives the sites of a drawing, in handle order.
CxDbObjectIdArray siteIds(CxDbDatabase& drawing);
/// Gives the feature lines of every kind in a site, in handle order. Null: the lines that live in no site.
CxDbObjectIdArray featureLinesOf(CxDbDatabase& drawing, CxDbObjectId site);
