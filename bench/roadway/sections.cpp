// Cutting a road anew at its sample lines after it has changed.
#include "bench/roadway/long_road.h"
#include "platform/common/usage.h"
#include "platform/host/db/undo.h"
#include "platform/sections/sample_line.h"

#include <benchmark/benchmark.h>

namespace {

/// Cuts ten kilometres with a sample line every 20 m, where the corridor has results or halfway between two of them.
void cutAnew(benchmark::State& bench, bool wholeRoad) {
    LongRoad road(10);
    road.corridor->rebuildAll(true);
    const CxDbObjectId corridor = road.corridor->objectId(), alignment = *road.corridor->baselineAlignmentId(0);
    road.corridor.close();
    const CxDbObjectId group = road.drawing.add(std::make_unique<RvcDbSampleLineGroup>(alignment))->objectId();
    open<RvcDbSampleLineGroup>(group, Access::write)
        ->addSource({.object = {corridor}, .kind = RvcSampledObjectInfo::corridor});
    const double shift = bench.range(0) ? 0.5 : 0;
    for (double station = 10 + shift; station < 10000; station += 20)
        road.drawing.add(std::make_unique<RvcDbSampleLine>(group, station, 50, 50));

    const auto cuts = [] { return usageOf(UsageGroup::sections, 4); };
    const int64_t before = cuts();
    for (auto _ : bench) {
        bench.PauseTiming();
        std::optional<CommandScope> command(std::in_place, road.drawing, "REBUILD");
        {
            const auto rebuilt = open<RvcDbCorridor>(corridor, Access::write);
            if (wholeRoad)
                rebuilt->rebuildAll(true);
            else
                rebuilt->rebuildRegion(0, 5, true);
        }
        bench.ResumeTiming();
        command.reset(); // sections follow at the end of the command
    }
    bench.counters["sections"] =
        benchmark::Counter(static_cast<double>(cuts() - before), benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(cutAnew, wholeRoad, true)->ArgName("between")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(cutAnew, oneRegion, false)->ArgName("between")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace
