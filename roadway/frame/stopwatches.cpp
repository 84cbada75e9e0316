#include "roadway/frame/stopwatches.h"

RoadwayStopwatches& roadwayStopwatches() {
    static RoadwayStopwatches stopwatches;
    return stopwatches;
}
