// Tells whether a surface is still what its corridor would give it.
#pragma once

#include <cstdint>

/// What a surface of a corridor was made from, as two numbers that drawings keep. Both are 0 before it is made.
struct CorridorSurfaceRevision {
    uint64_t definition = 0; // its codes and masks
    uint64_t results = 0;    // what the corridor has for these

    bool operator==(const CorridorSurfaceRevision&) const = default;
};
