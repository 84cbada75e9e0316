// What corridors ask intersections, which lay out regions of them.
#pragma once

#include "platform/hooks/land_hooks.h"
#include "roadway/common/station_range.h"

#include <map>

struct IntersectionHooks {
    /// The intersection that manages a region; null: the region is the user's own.
    Hook<CxDbObjectId(CxDbObjectId corridor, const Guid& baseline, const Guid& region)> ofRegion;
    /// The intersection that has laid out a region, or one that a user has split into this and others. Null: the region
    /// was laid by a user, or left to him by an intersection that is erased.
    Hook<CxDbObjectId(CxDbObjectId corridor, const Guid& baseline, const Guid& region)> laidOutBy;
    /// Tells the intersection that has laid out a region that a user has split it: both parts are his own from now on.
    Hook<void(CxDbObjectId corridor, const Guid& baseline, const Guid& region, const Guid& made)> noteSplit;
    /// Tells the intersections that have regions along a baseline that a user has led it along another line.
    Hook<void(CxDbObjectId corridor, const Guid& baseline)> noteOtherLine;
    /// Lets intersections lay out those regions of a corridor that did not follow the latest changes.
    Hook<void(CxDbObjectId corridor)> updateRegions;
    /// Whether there are such regions.
    Hook<bool(CxDbObjectId corridor)> hasWaitingRegions;
    /// The stretches of a road that intersections take, up to which users may have laid regions of their own.
    Hook<std::map<CxDbObjectId, StationSpan>(CxDbObjectId road)> stretchesOn;
};
IntersectionHooks& intersectionHooks();
