// Applying the assembly of a region where its offset baselines run.
#pragma once

#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/imp_corridor.h"

class LineBeside;

/// How the own alignment of an offset baseline runs beside the main one. Null: it has none, and lies along that. Costs
/// as much as a look at all regions, so keep it for all stations of one.
std::shared_ptr<const LineBeside> ownLineOf(const OffsetBaseline& offset, const CorridorBaseline& baseline);

/// Applies an offset baseline of an assembly beside a station of the main one: straight across, where its own line
/// runs. `request` is that of the main baseline, and the roadway state still describes its station; afterwards it
/// describes the one on the offset alignment.
///
/// Nothing happens where the offset baseline does not reach. Gives the station at which it was applied.
std::optional<double> applyOffsetAtStation(const OffsetBaseline& offset, const LineBeside* ownLine,
                                           const RvcDbAssembly& assembly, const ApplyRequest& request,
                                           RvcSubassemblyRunStatus& status);

/// The station on the offset's alignment that `applyOffsetAtStation` would give beside one of the main baseline, with
/// nothing applied.
std::optional<double> offsetStationBeside(const OffsetBaseline& offset, const LineBeside* ownLine, double station);
