#include "tests/trials/trials.h"

static const Trial trials[] = {
    {"cuts", "How wide and how high is the road at a station?", playCuts},
    {"junctions", "Is each place of a junction paved once, and evenly?", playJunctions},
};

std::span<const Trial> allTrials() { return trials; }
