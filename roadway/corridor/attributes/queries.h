// Small questions about a whole corridor that attributes and other modules ask.
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>
#include <string>
#include <vector>

class RvcDbCorridor;
struct AlignmentLocation;

/// The places of the baselines that run along it.
std::vector<uint32_t> baselinesWithAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment);
/// A baseline runs along it, or an offset baseline.
bool usesAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment);

/// The codes of the points that lie there, each once. The alignment is that of baselines or of offset baselines, the
/// station one at which an assembly was applied.
std::vector<std::string> getPointCodesAtLocation(const RvcDbCorridor& corridor, const AlignmentLocation& location);
