#pragma once

#include "roadway/corridor/model/corridor.h"

/// The baseline of a corridor that runs along an alignment. There has to be one.
inline uint32_t baselineAlong(const RvcDbCorridor& corridor, CxDbObjectId alignment) {
    uint32_t baseline = 0;
    while (corridor.baselineAlignmentId(baseline).value() != alignment)
        ++baseline;
    return baseline;
}
