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
    Stopwatch findingIntersections, creatingSolids, slicingSolids, copyingCorridorSections;
};

/// The stopwatches of the process.
RoadwayStopwatches& roadwayStopwatches();

// ---- What only other modules call
/// Prints how long cutting corridors has taken, a line for each kind of work, and sets these stopwatches back.
void reportSectionSolidTimes();
/// Sets the stopwatches of cutting corridors back.
void resetSectionSolidTimers();
