// Which codes of a corridor are paid for, as what, and the feature lines that quantities are taken from.
#pragma once

#include "roadway/corridor/model/feature_lines.h"

#include <string>
#include <vector>

class RvcDbCorridor;

/// The codes that have any pay item, or the given one; those of all kinds together. Points have theirs in the corridor,
/// links and shapes in its code set style.
std::set<std::string> getCodesWithPayItems(const RvcDbCorridor& corridor, std::initializer_list<ElementKind> kinds,
                                           const std::optional<RvcPayItemId>& only = {});

// ---- What only other modules call
/// The pay items of all points and links, each once.
std::vector<RvcPayItemId> getAllPayItems(const RvcDbCorridor& corridor);

struct CodeFeatureLine {
    std::string code;
    const RvcCorridorFeatureLine* line; // good until the next rebuild
};
/// Collects the feature lines of all codes that are drawn and have a style of their own, baseline by baseline.
std::vector<CodeFeatureLine> collectCodeFeatureLines(const RvcDbCorridor& corridor);
/// Collects only the feature lines of one assembly baseline.
std::vector<CodeFeatureLine> collectCodeFeatureLines(const RvcDbCorridor& corridor, uint32_t baseline,
                                                     const FeatureLineOwner& owner);
