// Where a corridor has results.
#pragma once

#include "roadway/corridor/model/corridor.h"

struct CorridorBaseline;

/// Whether a region is hidden and another one is shown at a station, or in the middle of the region. Who compares two
/// variants of a road means the one that he sees.
bool isBehindAnother(const CorridorBaseline& baseline, uint32_t region, std::optional<double> station = {});

/// The places of all results in the scope. A station that regions share belongs to each that has a result there; one
/// that is hidden behind another counts only where the scope names it.
std::vector<ChangeKeys> placesIn(const RvcDbCorridor& corridor, const RvcDbCorridor::ResultScope& scope);
