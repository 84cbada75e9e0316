#include "roadway/common/stopwatches.h"

#include "platform/common/command_line.h"
#include "platform/common/reset.h"

RoadwayStopwatches& roadwayStopwatches() { return globalState<RoadwayStopwatches>(); }

namespace {

struct SectionWork {
    const char* label;
    Stopwatch RoadwayStopwatches::*stopwatch;
};
constexpr SectionWork sectionWork[] = {
    {"Time for finding intersections: ", &RoadwayStopwatches::findingIntersections},
    {"Time for creating solids: ", &RoadwayStopwatches::creatingSolids},
    {"Time for slicing solids: ", &RoadwayStopwatches::slicingSolids},
    {"Time for copying corridor sections: ", &RoadwayStopwatches::copyingCorridorSections},
};

} // namespace

void reportSectionSolidTimes() {
    for (const auto& [label, stopwatch] : sectionWork)
        cxutPrintf("%s%s\n", label, (roadwayStopwatches().*stopwatch).text(true).c_str());
}

void resetSectionSolidTimers() {
    for (const auto& [label, stopwatch] : sectionWork)
        (roadwayStopwatches().*stopwatch).text(true);
}
