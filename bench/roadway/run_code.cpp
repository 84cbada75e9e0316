// One run of a lane at a station of a road, with and without the engine around its code.
#include "roadway/subassembly/run/run_code.h"

#include "platform/alignments/alignment.h"
#include "platform/files/environment.h"
#include "platform/files/library_folder.h"
#include "platform/host/db/database.h"
#include "platform/subassemblycode/loader.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/module/host_program.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/section_run.h"

#include <benchmark/benchmark.h>

namespace {

// Compares running a subassembly through the engine with calling its drawing code directly. The
// fixture makes a straight road of 10,000 m and a lane, and binds the drawing's roadway state to
// the alignment whenever make creates a subassembly. The engine benchmarks pass the station
// through that shared state, writing it before every run, while codeAlone hands alignment and
// station straight to the run. The alignment must exist before make is called, and the state is
// fetched from the drawing, so it is declared after it.
struct LaneOnRoad {
    LaneOnRoad() {
        RvcWin32Utils::setEnvironment("INSTALL_DIR", libraryFolder().string());
        alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{10000}}}))->objectId();
        lane = open<RvcDbSubassembly>(make("Subassembly.Lane"), Access::read);
    }
    CxDbObjectId make(const std::string& className) {
        const std::string library = (libraryFolder() / "VTRStockSubassemblies.dll").string();
        const CxDbObjectId id = RvcDbSubassembly::createInDatabase(className, library, "", "", &drawing);
        state->imp().context.alignmentId = alignment;
        return id;
    }

    const LoadedModule module;
    CxDbDatabase drawing;
    CxDbObjectId alignment;
    Opened<RvcDbSubassembly> lane;
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(&drawing);
};

void throughTheEngine(benchmark::State& bench) {
    LaneOnRoad road;
    // A reference into the shared state, so that each assignment in the loop is what the next run
    // sees.
    double& station = road.state->imp().context.station;
    for (auto _ : bench) {
        // Moves on by one metre and returns to 0 after 9999, so the station stays on the road
        // however many passes are made, and neighbouring runs do not ask for the same place.
        station = station < 9999 ? station + 1 : 0;
        if (road.lane->runForRoadwayState("", {}) != Crvx::eOk) bench.SkipWithError("The lane does not run.");
    }
}
BENCHMARK(throughTheEngine);

/// Runs a slope that aims at the ground, beside the road.
void withTarget(benchmark::State& bench) {
    LaneOnRoad road;
    const CxDbObjectId ground = RvcDbSurfaceTin::create(road.drawing, "Ground");
    // A level rectangle at height 9 over the whole length of the road and 99 to either side, so
    // there is ground beside every station that is run.
    const std::vector<CxGePoint3d> corners{{0, -99, 9}, {10000, -99, 9}, {10000, 99, 9}, {0, 99, 9}};
    open<RvcDbSurfaceTin>(ground, Access::write)->editSurface().addPointArray(corners);
    road.lane.close();
    const auto slope = open<RvcDbSubassembly>(road.make("Subassembly.DaylightSlope"), Access::read);
    RvcDbSubassembly::ParamSets targets;
    // Targets are filed under the id of the subassembly that uses them, so the key has to be that
    // of the slope itself.
    targets[slope->objectId()].addParam("Ground", ParamKind::surface)->set(ground);
    double& station = road.state->imp().context.station;
    for (auto _ : bench) {
        station = station < 9999 ? station + 1 : 0;
        if (slope->runForRoadwayState("", targets) != Crvx::eOk) bench.SkipWithError("The slope does not run.");
    }
}
BENCHMARK(withTarget);

void codeAlone(benchmark::State& bench) {
    const LaneOnRoad road;
    RvcSubassemblyData section;
    // The parameters are taken over from the lane once, before the timing.
    section.setParams(road.lane->subassemblyData().params(), Usage::both, Usage::both, false);
    double station = 0;
    for (auto _ : bench) {
        station = station < 9999 ? station + 1 : 0;
        // Empties the section, or the drawing of each station would be added to that of the
        // stations before.
        section.clear();
        // Kept in a variable because the search returns a position within it. Finding the class
        // and creating its code happen in every pass and are part of the time.
        const auto classes = subassemblyLibrary()->classes;
        const auto code = std::ranges::find(classes, "Subassembly.Lane", &SubassemblyClass::name)->create();
        Subassembly::CrossSection::Run run(section, {.alignment = road.alignment, .station = station});
        Subassembly::CrossSection drawn(run);
        static_cast<const Subassembly::Code&>(*code).draw(drawn);
    }
}
BENCHMARK(codeAlone);

} // namespace
