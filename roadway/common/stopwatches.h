// Where the module spends its time.
#pragma once

#include "platform/common/stopwatch.h"

/// Runs a stopwatch, or none, for as long as it lives.
class RvcStopwatchScope {
public:
    explicit RvcStopwatchScope(Stopwatch* stopwatch) : stopwatch_(stopwatch) {
        if (stopwatch_) stopwatch_->start();
    }
    ~RvcStopwatchScope() {
        if (stopwatch_) stopwatch_->stop();
    }
    RvcStopwatchScope(const RvcStopwatchScope&) = delete;
    RvcStopwatchScope& operator=(const RvcStopwatchScope&) = delete;

private:
    Stopwatch* stopwatch_;
};

struct RoadwayStopwatches {
    Stopwatch updatingStationData;
    Stopwatch findingIntersections, creatingSolids, slicingSolids, copyingCorridorSections;
};

/// The stopwatches of the process.
RoadwayStopwatches& roadwayStopwatches();
/// Prints how long cutting corridors has taken, a line for each kind of work; then they begin anew.
void reportSectionSolidTimes();
void resetSectionSolidTimers();
