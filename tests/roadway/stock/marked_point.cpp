#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "tests/roadway/stock/drawn.h"
#include "tests/support/road_lines.h"

// The roadway state leads to the mark, which lies in the result of another subassembly.
TEST(LinkToMarkedPoint, LeadsToTheMarkOfAnotherSubassembly) {
    CxDbDatabase drawing;
    RvcDbRoadwayState& state = *RvcDbRoadwayState::getRoadwayState(&drawing);
    state.imp().runMode = RunMode::corridor;
    RvcCurrentRoadwayState& context = state.imp().context;
    context.alignmentId = addStraight(drawing, {0, 0}, 100);
    const auto run = [&](std::string_view className, CxDbObjectId id, double offset, double elevation) {
        state.setSubassemblyId(id);
        context.offset = offset;
        context.elevation = elevation;
        const auto offered = std::ranges::find(subassemblyLibrary()->classes, className, &SubassemblyClass::name);
        EXPECT_TRUE(offered->create()->run("GetInputParameters", state));
        EXPECT_TRUE(offered->create()->run("Draw", state));
    };
    EXPECT_THROW(run("Subassembly.LinkToMarkedPoint2", drawing.materials(), 3, 100), std::runtime_error);
    // The link runs on a line of its own, which lies 5 to the right of the other one and has other stations
    const CxDbObjectId road = context.alignmentId;
    context.alignmentId = addStraight(drawing, {-50, -5}, 200);
    context.station = 50;
    run("Subassembly.MarkPoint", drawing.layers(), 3, 101);
    context.alignmentId = road;
    context.station = 0;
    run("Subassembly.LinkToMarkedPoint2", drawing.linetypes(), 3, 100);
    const RvcSubassemblyData& link = *state.imp().data.getSubassemblyData(drawing.linetypes());
    ASSERT_EQ(link.linkCount(), 1u);
    EXPECT_EQ(link.point(1)->position(), CxGePoint3d(0, 5, 1));
    EXPECT_EQ(link.getAllLinkCodes(), (std::vector<std::string>{"Top", "Datum"}));
    EXPECT_EQ(link.findParam("End Offset", ParamKind::text).value->get<std::string>(), "5.000");
}
