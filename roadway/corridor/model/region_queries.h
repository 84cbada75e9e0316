// Small questions of other modules about the regions of a corridor.
#pragma once

#include "platform/windows/guid.h"

#include <cstdint>
#include <map>
#include <vector>

class RvcDbCorridor;

/// A boundary that two regions share belongs to the earlier one. False: there is no such region.
bool isStationInRegion(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station);

/// Those of some stations that lie in the region which has the same key.
std::map<Guid, double> filterStationsInRegion(const RvcDbCorridor& corridor, uint32_t baseline,
                                              const std::map<Guid, uint32_t>& regions,
                                              const std::map<Guid, double>& stations);

/// Of each corner of the alignment at which cross-sections would cross: whether they are bent as a whole, not only
/// their slopes. Those of single stations stand behind the others.
std::vector<bool> getBaselineEntryFlags(const RvcDbCorridor& corridor, uint32_t baseline);
