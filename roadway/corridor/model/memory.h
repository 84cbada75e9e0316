// How much memory a corridor takes, about. Only other modules ask.
#pragma once

#include "roadway/corridor/model/imp_corridor.h"

struct RvcMemoryStatisticData {
    uint64_t used = 0, allocated = 0;
    uint64_t ownUsed = 0, ownAllocated = 0; // of the record itself, without what it holds
};

// Estimates. Each takes as long as a copy of the record. Markers of what was drawn don't count.
RvcMemoryStatisticData estimateCorridorMemory(const RvcImpCorridor& corridor);
RvcMemoryStatisticData estimateBaselinesMemory(const RvcImpCorridor& corridor);
RvcMemoryStatisticData estimateBaselineMemory(const RvcImpCorridor& corridor, uint32_t baseline);
RvcMemoryStatisticData estimateSurfaceDefinitionsMemory(const RvcImpCorridor& corridor);
