#include "roadway/common/stopwatches.h"

#include "platform/host/reset.h"

RoadwayStopwatches& roadwayStopwatches() { return globalState<RoadwayStopwatches>(); }
