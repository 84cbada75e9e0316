// What it costs to file the results of a long corridor, and to ask them.
#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/module/host_program.h"

#include <benchmark/benchmark.h>

namespace {

/// A corridor of ten kilometres with a station every metre and ten subassemblies.
class LongCorridor {
public:
    // Builds one cross-section and files a copy of it under each station from 0 to 9999, so the
    // stations differ only in their keys and the benchmarks measure volume, not variety.
    LongCorridor() {
        RvcAssemblyData assembly;
        assembly.addGroup("Road");
        for (int i = 0; i < 10; ++i)
            assembly.addSubassembly(drawing_.add(std::make_unique<CxDbPoint>())->objectId(), "Road");
        RvcRoadwayStateData section;
        section.setAssemblyData(assembly);
        // The structure has to be set before this loop, because the ids come from it.
        for (const CxDbObjectId id : section.getSubassemblyIds()) {
            RvcSubassemblyData& record = section.provideSubassemblyData(id);
            for (const char* code : {"Crown", "Edge", "Edge_Sub", "Crown_Sub"})
                record.addPoint(0, 1.5, -0.03, code);
            // Joins the four points into a ring: 0-1, 1-2, 2-3 and, through the remainder, 3-0.
            // Only link 0 is coded "Pave"; the other three are "Subbase".
            for (uint32_t i = 0; i < 4; ++i)
                record.addLinkWithCodes(i, (i + 1) % 4, i ? "Subbase" : "Pave");
        }
        const CxDbObjectId road =
            drawing_.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{10000}}}))->objectId();
        const StationReferenceKind kind = corridor.imp().stationReferenceKind;
        auto& baseline = corridor.imp().baselines.emplace_back(kind, road);
        // The region names no assembly object. Its structure is assigned directly below and
        // matches the one in the sections.
        auto& region = baseline.regions.emplace_back(kind, CxDbObjectId(), road);
        region.assemblyData = assembly;
        for (int station = 0; station < 10000; ++station)
            region.putStationData(station, section);
    }

private:
    // Members are built in this order and destroyed in reverse, so the module outlives the
    // drawing, and the drawing outlives the corridor declared last.
    const LoadedModule module_;
    CxDbDatabase drawing_;

public:
    RvcDbCorridor corridor;
};

void writeCorridor(benchmark::State& state) {
    const LongCorridor road;
    std::string bytes;
    for (auto _ : state) {
        // Starts each pass with an empty string, so the size counted after the loop is that of one
        // corridor and not a sum.
        bytes.clear();
        FieldList file(bytes, FilerKind::file);
        road.corridor.dwgOutFields(file);
    }
    state.counters["MB"] = static_cast<double>(bytes.size()) / 1e6;
}
BENCHMARK(writeCorridor)->Unit(benchmark::kMillisecond);

void readCorridor(benchmark::State& state) {
    const LongCorridor road;
    std::string bytes;
    FieldList out(bytes, FilerKind::file);
    road.corridor.dwgOutFields(out);
    for (auto _ : state) {
        // A new corridor for each pass, so nothing read earlier is carried over. Building and
        // destroying it counts towards the time.
        RvcDbCorridor read;
        FieldList file(std::string_view(bytes), FilerKind::file);
        if (const auto status = read.dwgInFields(file)) state.SkipWithError(Crvx::errorStatusText(status));
    }
}
BENCHMARK(readCorridor)->Unit(benchmark::kMillisecond);

void measureCorridor(benchmark::State& state) {
    LongCorridor road;
    for (auto _ : state) {
        road.corridor.imp().baselines[0].regions[0].dataAtStationForWrite(0); // or the old answer is taken
        benchmark::DoNotOptimize(road.corridor.imp().extents());
    }
}
BENCHMARK(measureCorridor)->Unit(benchmark::kMillisecond);

void outlineCorridor(benchmark::State& state) {
    LongCorridor road;
    for (auto _ : state) {
        // As in measureCorridor, asking for write access to one station comes before each
        // question, and its cost is part of the time.
        road.corridor.imp().baselines[0].regions[0].dataAtStationForWrite(0);
        benchmark::DoNotOptimize(road.corridor.imp().getCorridorOutlines());
    }
}
BENCHMARK(outlineCorridor)->Unit(benchmark::kMillisecond);

} // namespace
