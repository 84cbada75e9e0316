// Preparing the roadway state for the run of one subassembly.
#pragma once

#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/subassembly.h"

/// The state in which a subassembly runs: that of its drawing, or of the working one while it is in none.
RvcDbRoadwayState* roadwayStateOf(const RvcDbSubassembly& subassembly);

/// Makes the subassembly the current one. Its record then holds its own parameters and its targets, those that overrule
/// them at the station, and nothing drawn. The subassembly itself is only read. Null: there is no state.
RvcDbRoadwayState* setUpRunParameters(const RvcDbSubassembly& subassembly, RunMode mode,
                                      const std::string& baselineName, const RvcDbSubassembly::ParamSets& targets);
