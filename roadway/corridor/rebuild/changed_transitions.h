// Transitions that an editor has changed.
#pragma once

#include "roadway/transitions/transition.h"

class RvcDbCorridor;

/// Stores the transitions of a baseline in place of those that it has, and builds the regions that have other values
/// with them. All else stays as it is, also what was out of date before. False and unchanged: there is no such
/// baseline.
bool applyTransitionGroups(RvcDbCorridor& corridor, const Guid& baseline, RvcCorridorTransitionGroupVector groups);

// ---- What only other modules call
/// Stores transitions as `applyTransitionGroups` does, in a corridor that it opens. False also when that fails.
bool setBaselineTransitionGroups(CxDbObjectId corridor, const Guid& baseline, RvcCorridorTransitionGroupVector groups);
