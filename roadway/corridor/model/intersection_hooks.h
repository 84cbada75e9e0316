// What corridors ask intersections, which lay out regions of them.
#pragma once

#include "platform/hooks/land_hooks.h"

struct IntersectionHooks {
    /// The intersection that manages a region; null: the region is the user's own.
    Hook<CxDbObjectId(CxDbObjectId corridor, const Guid& baseline, const Guid& region)> ofRegion;
    /// Lets the intersection that manages a region forget it: from now on it is the user's own.
    Hook<void(CxDbObjectId corridor, const Guid& baseline, const Guid& region)> releaseRegion;
    /// Lets intersections lay out those regions of a corridor that did not follow the latest changes.
    Hook<void(CxDbObjectId corridor)> updateRegions;
    /// Whether there are such regions.
    Hook<bool(CxDbObjectId corridor)> hasWaitingRegions;
};
IntersectionHooks& intersectionHooks();
