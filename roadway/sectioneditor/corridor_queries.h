// What the section editor asks its corridor.
#pragma once

#include "roadway/sectioneditor/editor_data.h"

class RvcDbCorridor;
struct RvcStationRangeRecord;

/// Lists the baselines with an alignment and a name. Offset baselines that have sections stand behind their own one:
/// those of the region at the station for the given baseline, those of the first region for all others.
std::vector<RvcCSVBaselineChoice> getBaselineChoices(const RvcDbCorridor& corridor, uint32_t baseline, double station);

/// Lists the stations where users have changed results, or where they or transitions overrule parameters; ascending.
std::vector<double> getFlaggedStations(const RvcDbCorridor& corridor, uint32_t baseline);

/// The station ranges of the regions that renew a pavement.
std::vector<StationSpan> collectRehabRegionRanges(const RvcDbCorridor& corridor, uint32_t baseline);

/// The station of the first section that belongs to a region: one at a shared boundary belongs to the region before.
/// None: there is no such region.
std::optional<double> regionRangeStart(const RvcDbCorridor& corridor, const RvcStationRangeRecord& region);

/// The state that the editor has after the corridor has changed.
RvcCSVEditorState followCorridor(const RvcDbCorridor& corridor, RvcCSVEditorState state);

// ---- What only other modules call
/// The ground that a region covers along one of its lines (the empty name means the main baseline): a closed polygon in
/// plan, with its stations as third values. Empty: there are no two sections.
CxGePoint3dArray regionOutlinePolygon(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                      std::string_view offsetName = {});
