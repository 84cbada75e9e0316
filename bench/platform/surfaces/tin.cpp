#include "platform/surfaces/tin.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace {

constexpr double size = 2000;

CxGePoint3d groundAt(double x, double y) {
    return {4'500'000 + x, 5'300'000 + y, 100 + 10 * std::sin(x / 100) * std::cos(y / 130)};
}

RvcSurfaceTin ground(int64_t count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, size);
    std::vector<CxGePoint3d> points;
    for (int64_t i = 0; i < count; ++i) {
        const double x = place(random), y = place(random);
        points.push_back(groundAt(x, y));
    }
    RvcSurfaceTin surface;
    surface.addPointArray(points);
    return surface;
}

void triangulate(benchmark::State& state) {
    const auto data = ground(state.range(0));
    for (auto _ : state) {
        auto surface = data; // the data have not been asked, so the copy has no triangles either
        benchmark::DoNotOptimize(surface.isValid());
    }
}
BENCHMARK(triangulate)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

void triangulateWithBoundary(benchmark::State& state) {
    auto data = ground(state.range(0));
    std::vector<CxGePoint3d> circle;
    for (int i = 0; i < 400; ++i) {
        const double angle = i * std::numbers::pi / 200;
        circle.push_back(groundAt(size / 2 + 900 * std::cos(angle), size / 2 + 900 * std::sin(angle)));
    }
    data.addBoundary(circle, RvcSurface::outer);
    for (auto _ : state) {
        auto surface = data;
        benchmark::DoNotOptimize(surface.isValid());
    }
}
BENCHMARK(triangulateWithBoundary)->Arg(100000)->Unit(benchmark::kMillisecond);

/// Cuts one more hole into a long road that has many, listed in the order of their stations or, with 1, in any. Its
/// triangles without holes are known.
void cutHole(benchmark::State& state) {
    constexpr double width = 10, between = 10;
    const auto hole = [](double x) {
        return CxGePoint3dArray{groundAt(x, 2), groundAt(x + 2, 2), groundAt(x + 2, 4), groundAt(x, 4)};
    };
    const auto length = static_cast<double>(state.range(0)) * between;
    RvcSurfaceTin road;
    for (double x = 0; x <= length; x += between)
        road.addBreakline(CxGePoint3dArray{groundAt(x, 0), groundAt(x, width / 2), groundAt(x, width)});
    std::vector<double> places;
    for (double x = between; x < length; x += between)
        places.push_back(x);
    if (state.range(1)) std::ranges::shuffle(places, std::mt19937(1));
    for (const double x : places)
        road.addBoundary(hole(x), RvcSurface::hide);
    benchmark::DoNotOptimize(road.isValid());
    for (auto _ : state) {
        auto surface = road;
        surface.addBoundary(hole(between / 2), RvcSurface::hide);
        benchmark::DoNotOptimize(surface.isValid());
    }
}
BENCHMARK(cutHole)->Args({1000, 0})->Args({4000, 0})->Args({4000, 1})->Unit(benchmark::kMillisecond);

/// Asks along a road through the surface, as the stations of a corridor do.
template <class Ask> void askAlongARoad(benchmark::State& state, Ask ask) {
    const auto surface = ground(state.range(0));
    benchmark::DoNotOptimize(surface.isValid());
    double way = 0;
    for (auto _ : state) {
        way = way < size / 2 ? way + 0.5 : 0;
        benchmark::DoNotOptimize(ask(surface, groundAt(500 + way, 600 + 0.7 * way)));
    }
}

void elevation(benchmark::State& state) {
    askAlongARoad(state, [](const auto& surface, const auto& place) { return surface.elevationAt(place); });
}
BENCHMARK(elevation)->Arg(1000)->Arg(100000);

void daylightSlope(benchmark::State& state) {
    askAlongARoad(state, [](const auto& surface, const auto& place) {
        return surface.firstHit(place + CxGeVector3d{0, 0, 5}, {70000, -70000, -50000});
    });
}
BENCHMARK(daylightSlope)->Arg(1000)->Arg(100000);

void daylightSlopeThatMisses(benchmark::State& state) {
    askAlongARoad(state, [](const auto& surface, const auto& place) {
        return surface.firstHit(place + CxGeVector3d{0, 0, 5}, {70000, -70000, 50000});
    });
}
BENCHMARK(daylightSlopeThatMisses)->Arg(100000);

} // namespace
