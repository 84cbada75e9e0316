// What a rebuild does with parameters for every subassembly at every station.
#include "platform/subassemblycode/parameters.h"

#include <benchmark/benchmark.h>

static RvcVantrelParams laneParams() {
    RvcVantrelParams params;
    for (const char* name : {"Width", "Slope", "PavementDepth1", "PavementDepth2", "BaseDepth", "SubbaseDepth",
                             "MaximumCutSlope", "MaximumFillSlope", "RoundingParameter"}) {
        RvcVantrelParamValue& value = *params.add(name, ParamKind::real);
        value.set(1.5);
        value.describe({.displayName = name, .description = "A length or slope of the cross-section component"});
    }
    for (const char* name : {"Side", "RoundingOption", "SlopeDirection"})
        params.add(name, ParamKind::integer);
    params.add("WidthTarget", ParamKind::offsetTargets);
    return params;
}

static void CopyParameters(benchmark::State& state) {
    const RvcVantrelParams params = laneParams();
    for (auto _ : state) {
        RvcVantrelParams copy = params;
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(CopyParameters);

static void FindParameter(benchmark::State& state) {
    const RvcVantrelParams params = laneParams();
    const std::string_view name = "MaximumFillSlope";
    for (auto _ : state)
        benchmark::DoNotOptimize(params.find(name, ParamKind::real)->get<double>());
}
BENCHMARK(FindParameter);
