/*
 * Checks the state that a drawing keeps for the subassemblies that run, one for each drawing.
 * Parameters are set and read for the subassembly whose id was set last, and saveSubassemblyParams
 * keeps them within reach after the next one has taken over. The static functions need no state:
 * they turn points into station, offset and elevation and back, and follow a slope down to a
 * surface.
 */
#include "roadway/roadwaystate/roadway_state.h"

#include "platform/host/db/audit.h"
#include "platform/host/db/database.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/module/host_program.h"
#include "roadway/roadwaystate/attribute_ids.h"
#include "sample/road.h"

#include <gtest/gtest.h>

namespace {

struct RoadwayState : testing::Test {
    // Has to come first: members are built from top to bottom and destroyed in reverse, so the
    // module is there before the drawing and outlives it.
    const LoadedModule module;
    CxDbDatabase drawing;
    RvcDbRoadwayState& state = *RvcDbRoadwayState::getRoadwayState(&drawing);
    const CxDbObjectId lane = drawing.currentLayer(), kerb = drawing.currentTextStyle(); // any two ids
};

} // namespace

TEST_F(RoadwayState, BelongsToOneDrawing) {
    CxDbDatabase other;
    EXPECT_EQ(RvcDbRoadwayState::getRoadwayState(&drawing), &state);
    EXPECT_NE(RvcDbRoadwayState::getRoadwayState(&other), &state);
    EXPECT_EQ(RvcDbRoadwayState::getRoadwayState(nullptr), nullptr);
}

TEST_F(RoadwayState, ParametersAreThoseOfTheSubassemblyThatRuns) {
    EXPECT_FALSE(state.setParam("Width", ParamKind::real, 3.5));
    state.setSubassemblyId(lane);
    EXPECT_FALSE(state.setParam("Width", ParamKind::real, 3.5)) << "nothing is added";
    state.imp().addParam("Width", ParamKind::real)->set(3.0);
    EXPECT_TRUE(state.setParam("Width", ParamKind::real, 3.5));
    EXPECT_EQ(state.getParam<double>("Width", ParamKind::real), 3.5);
    // With true the lookup goes to the saved parameters, and nothing has been saved yet.
    EXPECT_FALSE(state.getParam<double>("Width", ParamKind::real, true));

    state.imp().addParam("Edge", ParamKind::point)->set(CxGePoint3d{0, 3.5, -0.1});
    EXPECT_TRUE(state.saveSubassemblyParams());
    state.setSubassemblyId(kerb);
    // Edge was set for lane, so kerb does not have it among its own parameters and finds it only
    // among the saved ones.
    EXPECT_FALSE(state.getPointParam("Edge", false));
    EXPECT_EQ(state.getPointParam("Edge", true), (CxGePoint3d{0, 3.5, -0.1}));

    RvcAttribute width(attr::parameterReferenceDouble);
    RvcAttributeContext context;
    // The request names lane itself and so gets its 3.5 although kerb is the current one.
    context.parameter = ParameterRequest{static_cast<int64_t>(lane.value()), "Width"};
    EXPECT_TRUE(state.getAttribute(width, context));
    EXPECT_EQ(width.get<double>(), 3.5);
}

TEST_F(RoadwayState, DoesNotStandInADrawing) {
    const CxDbObjectId stray = drawing.add(std::make_unique<RvcDbRoadwayState>())->objectId();
    CxDbAuditInfo info;
    // Without fixErrors the audit reports the stray state but leaves it in place.
    EXPECT_EQ(auditDrawing(drawing, info), Crvx::eAuditLeft);
    EXPECT_FALSE(stray.isErased());
    info = {};
    info.fixErrors = true;
    EXPECT_EQ(auditDrawing(drawing, info), Crvx::eAuditFixed);
    EXPECT_TRUE(stray.isErased());
}

// The first tangent runs to the east at elevation 0 of the drawing's y axis; the ground there rises by 22 in 400.
TEST_F(RoadwayState, FindsPlacesAcrossTheRoad) {
    const SampleRoad road = addSampleRoad(drawing);
    const auto place = RvcDbRoadwayState::stationOffsetFromPoint(road.alignment, {40, -5, 12.5});
    // For a road to the east, 5 to the south is 5 to the right, and the right is positive.
    EXPECT_EQ(place.place, (SectionPlace{40, 5, 12.5}));
    const auto point = RvcDbRoadwayState::pointFromStationOffset(road.alignment, *place.place);
    EXPECT_TRUE(point.place->isEqualTo({40, -5, 12.5}));
    EXPECT_EQ(RvcDbRoadwayState::stationOffsetFromPoint({}, {}).status, Crvx::eNullId);

    const double ground = 90 + 22.0 / 400 * 190; // at x = 40
    const auto down = [&](double offset, bool toRight, double maxDistance = 0) {
        // The start lies 2 above the ground and the slope falls by 0.5, so it lands 4 further on
        // towards the chosen side: 6 goes to 10, -6 to -10 and -1 to 3.
        return RvcDbRoadwayState::slopeToSurface(road.ground, road.alignment, {40, offset, ground + 2}, toRight, -0.5,
                                                 maxDistance);
    };
    EXPECT_NEAR(down(6, true).place->offset, 10, 1e-6);
    EXPECT_NEAR(down(-6, false).place->offset, -10, 1e-6);
    EXPECT_NEAR(down(-1, true).place->offset, 3, 1e-6) << "across the centre line";
    EXPECT_NEAR(down(0, false).place->elevation, ground, 1e-6);
    // The slope needs 4 to reach the ground, which is more than the limit of 3; the default of 0
    // let the same distance pass.
    EXPECT_EQ(down(6, true, 3).status, Crvx::eTooFar);
    EXPECT_EQ(RvcDbRoadwayState::slopeToSurface(road.ground, road.alignment, {40, 0, ground + 2}, true, 0.5).status,
              Crvx::eNoIntersection);
}
