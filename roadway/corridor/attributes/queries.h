// Small questions about a whole corridor, or about all corridors of a drawing, that attributes and other modules ask.
#pragma once

#include "platform/host/db/object_id.h"
#include "roadway/common/station_range.h"

#include <cstdint>
#include <set>
#include <string>
#include <vector>

class CxDbDatabase;
class RvcDbCorridor;
struct AlignmentLocation;

/// Those with a region that applies one of the assemblies. Without a drawing: in that of the first assembly.
std::set<CxDbObjectId> findCorridorsUsingAssemblies(const std::set<CxDbObjectId>& assemblies,
                                                    CxDbDatabase* database = nullptr, CxDbObjectId except = {});

/// The places of the baselines that run along it.
std::vector<uint32_t> baselinesWithAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment);
/// A baseline runs along it, or an offset baseline.
bool usesAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment);

/// Stations of the alignment at which the corridor has cross-sections. The alignment may stand for one of the
/// corridor's drawing in another one.
std::set<double> collectAlignmentStations(const RvcDbCorridor& corridor, CxDbObjectId alignment,
                                          const StationSpan& limits = everywhere);

/// The codes of the points that lie there, each once. The alignment is that of baselines or of offset baselines, the
/// station one at which an assembly was applied.
std::vector<std::string> getPointCodesAtLocation(const RvcDbCorridor& corridor, const AlignmentLocation& location);
