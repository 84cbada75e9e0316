// The feature lines of a corridor that quantities are taken from.
#pragma once

#include "roadway/corridor/model/feature_lines.h"

#include <string>
#include <vector>

class RvcDbCorridor;

struct CodeFeatureLine {
    std::string code;
    const RvcCorridorFeatureLine* line; // good until the next rebuild
};
/// Collects the feature lines of all codes that are drawn and have a style of their own, baseline by baseline.
std::vector<CodeFeatureLine> collectCodeFeatureLines(const RvcDbCorridor& corridor);
/// Collects only the feature lines of one assembly baseline.
std::vector<CodeFeatureLine> collectCodeFeatureLines(const RvcDbCorridor& corridor, uint32_t baseline,
                                                     const FeatureLineOwner& owner);
