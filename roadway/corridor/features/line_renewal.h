// Feature lines of which only a stretch was formed anew.
#pragma once

#include "roadway/corridor/model/feature_lines.h"

/// The stations of a stretch, with the one before it and the one behind it if the road goes on there.
struct FormedStretch {
    StationSpan span;
    bool hasBefore = false, hasBehind = false;
    std::vector<double> axes; // the offsets at which the baselines of the assemblies lie there
};

/// Puts the pieces of a stretch into the lines of one code to which they belong: those that have had the same ends.
/// Only where the road itself begins or ends may these have moved. False and unchanged: the lines began or ended
/// otherwise there.
bool renewStretch(std::vector<RvcCorridorFeatureLine>& lines, const std::vector<RvcCorridorFeatureLine>& now,
                  const FormedStretch& stretch);
