#include "sample/junctions.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/intersection/intersection.h"
#include "tests/support/sample_drawing.h"

#include <gtest/gtest.h>

namespace {

struct SampleJunctionsTest : testing::Test, SampleDrawing {
    const SampleJunctions junctions = addSampleJunctions(drawing, sample);
};

/// The distance of a point beside a line, and its height above the profile there.
struct Beside {
    double inPlan, above;
};
Beside besideLine(const CxGePoint3d& point, CxDbObjectId profileId) {
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
    const auto place = *open<RvcDbAlignment>(profile->alignmentId(), Access::read)->stationOffsetOf(point);
    return {std::abs(place.offset), point.z - profile->elevationAt(place.station).value_or(-999)};
}

} // namespace

TEST_F(SampleJunctionsTest, PavementsMeetWithoutHolesAndSteps) {
    for (const CxDbObjectId id : {junctions.junctionCorridor, junctions.sideRoadCorridor})
        EXPECT_EQ(open<RvcDbCorridor>(id, Access::write)->rebuildAll(false), Crvx::eOk);
    for (const RvcEvent& event : eventLog(&drawing))
        EXPECT_EQ(event.kind, RvcEvent::information) << event.message;

    size_t sections = 0;
    const auto corridor = open<RvcDbCorridor>(junctions.junctionCorridor, Access::read);
    for (const CxDbObjectId id : {junctions.crossing, junctions.tee}) {
        const auto intersection = open<RvcDbIntersection>(id, Access::read);
        const auto& main = intersection->getRoads()[0];
        const auto& side = intersection->getRoads()[1];
        for (const RvcIxBaselineInfo& managed : intersection->getCorridorRegionData().baselines) {
            if (!managed.isCurbReturn) continue;
            const CorridorBaseline& baseline =
                corridor->imp().baselines[*corridor->baselineIndexFromGuid(managed.guid)];
            for (const auto& [station, result] : baseline.regions[0].stationData()) {
                RvcRoadwayStateData placed = result;
                placed.transformToAlignment(baseline.alignmentId, baseline.profileId, "", false, false);
                const auto& lane = placed.records().begin()->second;
                EXPECT_TRUE(lane.point(0)->codes.contains("ETW") && lane.point(1)->codes.empty()) << station;
                const CxGePoint3d inner = lane.point(1)->position();
                // The lane ends at the edge of the main road or in the middle of the side road.
                const Beside ends[]{besideLine(inner, main.left.profileId), besideLine(inner, main.right.profileId),
                                    besideLine(inner, side.profileId)};
                const auto nearest = std::ranges::min_element(ends, {}, &Beside::inPlan);
                EXPECT_LT(nearest->inPlan, 1e-4) << station;
                EXPECT_NEAR(nearest->above, 0, 1e-3) << station;
                ++sections;
            }
        }
    }
    EXPECT_GT(sections, 50u);
}
