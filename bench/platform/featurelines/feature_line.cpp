#include "platform/featurelines/feature_line.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

/// A long line beside a road that runs east.
void makeLong(RvcDbFeatureLine& line, int64_t count) {
    std::vector<FeatureVertex> vertices;
    for (int64_t i = 0; i < count; ++i) {
        const double along = static_cast<double>(i);
        vertices.push_back({{along * 10, 20 + 5 * std::sin(along / 10), along / 10}});
    }
    FeatureLineEdit(line).setVertices(std::move(vertices));
}

void elevationBeside(benchmark::State& state) {
    RvcDbFeatureLine line;
    makeLong(line, state.range(0));
    double along = 0;
    for (auto _ : state) {
        along = std::fmod(along + 3.7, 900);
        benchmark::DoNotOptimize(line.elevationAt({along, 0, 0}));
    }
}
BENCHMARK(elevationBeside)->Arg(100)->Arg(10000);

} // namespace
