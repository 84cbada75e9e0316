// Where the pavement of a corner needs cross-sections, beside those that its region has at regular distances.
//
// They stand across the curb return and end at other lines: the crowns and edges of the roads. Around the corner they
// fan out, and two neighbours may end far from each other. The straight way between their ends has to lie on the lines.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "platform/framework/object_reference.h"
#include "roadway/common/station_range.h"

#include <vector>

class RvcDbAlignment;

/// Finds the stations of these cross-sections along a stretch of a curb return. `pavement`: the side on which that
/// lies; `profiles`: those of the lines.
std::vector<double> stationsAlong(const RvcDbAlignment& curbReturn, const StationSpan& stretch, AlignmentSide pavement,
                                  const std::vector<TesObjectReference>& lines,
                                  const std::vector<TesObjectReference>& profiles);
