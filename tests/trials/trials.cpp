#include "tests/trials/trials.h"

static const Trial trials[] = {
    {"cuts", "How wide and how high is the road at a station?", playCuts},
};

std::span<const Trial> allTrials() { return trials; }
