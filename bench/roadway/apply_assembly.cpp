// What applying an assembly of ten subassemblies costs at each station, apart from what their code does.
#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/subassembly.h"

#include <benchmark/benchmark.h>

namespace {

/// A plain lane, drawn without a code file.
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

/// 0: straight and level; 1: it leans, and turns about its inner edge.
void applyAtStation(benchmark::State& state) {
    for (const std::string_view name : {"RvcDbAssembly", "RvcDbSubassembly"})
        if (!cxrxFindCxRxClass(name)) registerClass({name, "RvcDbGeo"});
    static CxRxClass* const lane = registerClass({"PlainLane", "RvcDbSubassembly"});
    benchmark::DoNotOptimize(lane);
    CxDbDatabase drawing;
    auto alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{10000}}}));
    if (state.range(0)) {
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
        const CxDbObjectId next = drawing.add(std::make_unique<PlainLane>())->objectId();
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
}
BENCHMARK(applyAtStation)->Arg(0)->Arg(1);

} // namespace
