// One run of a lane at a station of a road, with and without the engine around its code.
#include "roadway/subassembly/run/run_code.h"

#include "platform/dotnet/loader.h"
#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "platform/windows/environment.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/section_code.h"
#include "tests/support/host_program.h"

#include <benchmark/benchmark.h>

namespace {

struct LaneOnRoad {
    LaneOnRoad() {
        RvcWin32Utils::setEnvironment("INSTALL_DIR", programFolder().string());
        alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{10000}}}))->objectId();
        const std::string library = (programFolder() / "VTRStockSubassemblies.dll").string();
        lane = open<RvcDbSubassembly>(RvcDbSubassembly::createInDatabase("Subassembly.Lane", library, "", "", &drawing),
                                      Access::read);
        state->imp().context.alignmentId = alignment;
    }

    const LoadedModule module;
    CxDbDatabase drawing;
    CxDbObjectId alignment;
    Opened<RvcDbSubassembly> lane;
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(&drawing);
};

void throughTheEngine(benchmark::State& bench) {
    LaneOnRoad road;
    double& station = road.state->imp().context.station;
    for (auto _ : bench) {
        station = station < 9999 ? station + 1 : 0;
        if (road.lane->runForRoadwayState("", {}) != Crvx::eOk) bench.SkipWithError("The lane does not run.");
    }
}
BENCHMARK(throughTheEngine);

void codeAlone(benchmark::State& bench) {
    const LaneOnRoad road;
    RvcSubassemblyData section;
    section.setParams(road.lane->subassemblyData().params(), Usage::both, Usage::both, false);
    double station = 0;
    for (auto _ : bench) {
        station = station < 9999 ? station + 1 : 0;
        section.clear();
        const auto classes = subassemblyLibrary()->classes;
        const auto code = std::ranges::find(classes, "Subassembly.Lane", &SubassemblyClass::name)->create();
        Subassembly::CrossSection drawn(section, {.alignment = road.alignment, .station = station});
        static_cast<const Subassembly::Code&>(*code).draw(drawn);
    }
}
BENCHMARK(codeAlone);

} // namespace
