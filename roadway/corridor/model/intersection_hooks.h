// What corridors ask intersections, which lay out regions of them.
#pragma once

#include "platform/hooks/land_hooks.h"
#include "roadway/common/station_range.h"

#include <map>

struct IntersectionHooks {
    /// The intersection that manages a region; null: the region is the user's own.
    Hook<CxDbObjectId(CxDbObjectId corridor, const Guid& baseline, const Guid& region)> ofRegion;
    /// Lets the intersection that manages a region forget it: from now on it is the user's own.
    Hook<void(CxDbObjectId corridor, const Guid& baseline, const Guid& region)> releaseRegion;
    /// Lets intersections lay out those regions of a corridor that did not follow the latest changes.
    Hook<void(CxDbObjectId corridor)> updateRegions;
    /// Whether there are such regions.
    Hook<bool(CxDbObjectId corridor)> hasWaitingRegions;
    /// The stretches of a road that intersections take, up to which users may have laid regions of their own.
    Hook<std::map<CxDbObjectId, StationSpan>(CxDbObjectId road)> stretchesOn;
};
IntersectionHooks& intersectionHooks();
