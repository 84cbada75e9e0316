#include "tests/support/sample_road.h"

#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "platform/land/profile.h"

SampleRoad addSampleRoad(CxDbDatabase& drawing) {
    constexpr double bend = -1.0 / 200;
    const AlignmentPath path{{0, 0}, 0, 0, {{100}, {50, 0, bend}, {80, bend, bend}}};
    const CxDbObjectId alignment = drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();

    const std::vector<ProfilePoint> points{{0, 10}, {120, 13.6, 60}, {230, 12.5}};
    return {alignment, drawing.add(std::make_unique<RvcDbVAlignment>(alignment, points))->objectId()};
}
