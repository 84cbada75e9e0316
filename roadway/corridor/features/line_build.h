// The feature lines of a baseline, made from the results that its regions keep.
#pragma once

#include "roadway/corridor/features/line_former.h"
#include "roadway/corridor/model/baseline.h"

/// How the feature lines of a corridor are formed.
LineRules lineRulesOf(const RvcImpCorridor& corridor);

/// Makes a set of feature lines for each assembly baseline that has any. Lines run through the
/// stations of all regions in their order; hidden regions make gaps. Offset baselines run along
/// their own alignment; those without one keep their distance from the baseline.
///
/// Goes through all results once, about 70 ns a coded point. The lines of the last build, if given, leave their memory
/// to the new ones: a long road has many megabytes of them.
std::vector<BaselineFeatureLines> buildFeatureLines(const CorridorBaseline& baseline,
                                                    const std::vector<std::string>& codes, const LineRules& rules,
                                                    std::vector<BaselineFeatureLines> old = {});
