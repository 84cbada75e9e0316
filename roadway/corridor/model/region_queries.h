// Small questions of other modules about the regions of a corridor.
#pragma once

#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"
#include "roadway/common/revision.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

class RvcDbCorridor;

/// Whether a station lies in a region that exists. A boundary that two regions share belongs to the earlier one.
bool isStationInRegion(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, double station);

/// Picks the stations that lie in the region which has the same key.
std::map<Guid, double> filterStationsInRegion(const RvcDbCorridor& corridor, uint32_t baseline,
                                              const std::map<Guid, uint32_t>& regions,
                                              const std::map<Guid, double>& stations);

/// Tells for each corner of the alignment at which sections would cross whether they are bent as a whole, not only
/// their slopes. Those of single stations stand behind the others.
std::vector<bool> getBaselineEntryFlags(const RvcDbCorridor& corridor, uint32_t baseline);

/// The build state of a baseline and its regions together. None: there is no such baseline.
std::optional<BuildState> baselineBuildStateAt(const RvcDbCorridor& corridor, uint32_t baseline);

/// The offset baseline of a region that runs along the alignment.
std::optional<std::string> findRegionOffsetBaselineNameByAlignment(const RvcDbCorridor& corridor, uint32_t baseline,
                                                                   uint32_t region, CxDbObjectId alignment);

/// Whether no corner of the alignment bends the cross-sections at the station.
bool isStationFreeOfStationRecords(const RvcDbCorridor& corridor, CxDbObjectId alignment, double station);

// What was entered by hand near a station
/// Whether parameters are overruled in the result at the station.
bool stationHasFlaggedSubassembly(const RvcDbCorridor& corridor, uint32_t baseline, double station);
/// Whether the station lies before the next result of its region, and not on one, and parameters are
/// overruled in that result and count there.
bool nextStationHasFlaggedSubassembly(const RvcDbCorridor& corridor, uint32_t baseline, double station);
/// Whether the next result, with no result at the station itself, was changed by hand and is kept by rebuilds.
bool nextStationHasSubassemblyError(const RvcDbCorridor& corridor, uint32_t baseline, double station);
