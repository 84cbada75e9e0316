// Small questions about a whole corridor, or about all corridors of a drawing, that attributes and other modules ask.
#pragma once

#include "platform/host/db/object_id.h"
#include "roadway/common/station_range.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class CxDbDatabase;
class RvcDbCorridor;
struct AlignmentLocation;

/// The places of the baselines that run along an alignment.
std::vector<uint32_t> baselinesWithAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment);
/// Whether a baseline or an offset baseline runs along an alignment.
bool usesAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment);

/// The codes of the points that lie at a location, each once. The alignment is that of baselines or of offset
/// baselines, the station one at which an assembly was applied.
std::vector<std::string> getPointCodesAtLocation(const RvcDbCorridor& corridor, const AlignmentLocation& location);

// ---- What only other modules call
/// Finds corridors with a region that applies one of the assemblies, by default in the drawing of the first one.
std::set<CxDbObjectId> findCorridorsUsingAssemblies(const std::set<CxDbObjectId>& assemblies,
                                                    CxDbDatabase* database = nullptr, CxDbObjectId except = {});
/// Stations of the alignment at which the corridor has cross-sections. The alignment may stand for one of the
/// corridor's drawing in another one.
std::set<double> collectAlignmentStations(const RvcDbCorridor& corridor, CxDbObjectId alignment,
                                          const StationSpan& limits = everywhere);
/// The name of the offset baseline that runs along an alignment; where regions call it differently, the first name.
std::optional<std::string> findOffsetBaselineNameByAlignment(const RvcDbCorridor& corridor, uint32_t baseline,
                                                             CxDbObjectId alignment);
/// Whether a surface of the corridor takes the feature lines of the code.
bool isSurfaceFeatureLineCode(const RvcDbCorridor& corridor, std::string_view code);
/// The codes of which the main assembly baseline has just two feature lines, such as the edges of the road.
std::vector<std::string> getPairedFeatureLineCodes(const RvcDbCorridor& corridor, uint32_t baseline);
/// How much parameters change along a region: for each column the number of different values over the number of all, as
/// parameters of subassemblies have them in the results. -1: there are none.
///
/// The columns: boolean, integer, real, text, point; three times one object that is aimed at, twice a list of them.
using ParamVariability = std::vector<double>;
/// How much parameters change, by the names of baselines, then of regions. Regions of one name stand
/// behind each other in one list; of baselines of one name the first counts.
std::map<std::string, std::map<std::string, ParamVariability>> getParamVariability(const RvcDbCorridor& corridor);
