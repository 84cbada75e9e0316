// What applying an assembly of ten subassemblies costs at each station.
#include "platform/alignments/alignment.h"
#include "platform/files/environment.h"
#include "platform/files/library_folder.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/module/host_program.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/subassembly.h"

#include <benchmark/benchmark.h>

namespace {

/// A lane that runs next to no code, to show what the assembly itself costs.
class PlainLane : public RvcDbSubassembly {
public:
    Crvx::ErrorStatus runForRoadwayState(const std::string&, const ParamSets&) const override {
        RvcImpRoadwayState& state = RvcDbRoadwayState::getRoadwayState(database())->imp();
        RvcSubassemblyData& section = *state.data.getSubassemblyData(objectId());
        section.clear();
        section.addPoint(0, 0);
        section.addPoint(3.5, -0.07);
        section.addLink(0, 1);
        state.context.axisOfRotation.isSet = state.context.axisOfRotation.hasPivot = true;
        return Crvx::eOk;
    }
};

CxDbObjectId plainLane(CxDbDatabase& drawing, int) {
    registerClass({"PlainLane", "RvcDbSubassembly"});
    return drawing.add(std::make_unique<PlainLane>())->objectId();
}

CxDbObjectId stockSubassembly(CxDbDatabase& drawing, int number) {
    constexpr const char* classes[] = {"Subassembly.CrownedLane", "Subassembly.ShoulderWidening", "Subassembly.Ditch"};
    return RvcDbSubassembly::createInDatabase(
        classes[number % 3], (libraryFolder() / "VTRStockSubassemblies.dll").string(), "", "", &drawing);
}

void applyAtStation(benchmark::State& state, CxDbObjectId (*make)(CxDbDatabase&, int), bool turns) {
    RvcWin32Utils::setEnvironment("INSTALL_DIR", libraryFolder().string()); // code files there are trusted
    const LoadedModule module;
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    auto alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{10000}}}));
    if (turns) {
        alignment->setSuperelevation(
            {.stations = {{0, 1, {0, 0, 0.04, 0.04}, {0, 0, -0.04, -0.04}}}, .mode = AxisOfRotation::innerEdge});
    }
    const std::vector<ProfilePoint> points{{0, 10}, {10000, 60}};
    const CxDbObjectId profile =
        drawing.add(std::make_unique<RvcDbVAlignment>(alignment->objectId(), points))->objectId();

    RvcAssemblyData structure;
    structure.addGroup("Right");
    CxDbObjectId last;
    for (int i = 0; i < 10; ++i) {
        const CxDbObjectId next = make(drawing, i);
        if (last.isNull())
            structure.addSubassembly(next, "Right");
        else
            structure.attachSubassembly(next, last, RvcAssemblyData::AttachTo::lastPoint);
        last = next;
    }
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    RvcDbRoadwayState::getRoadwayState(&drawing)->imp().data.setAssemblyData(structure);

    const ApplyRequest::Targets none;
    RvcSubassemblyRunStatus status;
    double station = 0;
    for (auto _ : state) {
        assembly->applyAtStation({station, alignment->objectId(), profile, none}, status);
        station = station < 9999 ? station + 1 : 0;
    }
    if (status.code) state.SkipWithError("the code failed");
}
BENCHMARK_CAPTURE(applyAtStation, withoutCode, plainLane, false);
BENCHMARK_CAPTURE(applyAtStation, aboutAnEdge, plainLane, true);
BENCHMARK_CAPTURE(applyAtStation, stockCode, stockSubassembly, false);

} // namespace
