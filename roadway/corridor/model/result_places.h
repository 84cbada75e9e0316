// Where a corridor has results.
#pragma once

#include "roadway/corridor/model/corridor.h"

/// The places of all results in the scope. A station that regions share belongs to each that has a result there; one
/// that is hidden behind another counts only where the scope names it.
std::vector<ChangeKeys> placesIn(const RvcDbCorridor& corridor, const RvcDbCorridor::ResultScope& scope);
