// What others do with long feature lines: joining their points into arcs, and measuring from one to another.
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "roadway/corridor/features/arc_vertices.h"
#include "roadway/measures/distances.h"

#include <benchmark/benchmark.h>

namespace {

/// A point each metre along bends with a radius of 300 to the left and to the right in turn, this far beside a road.
CxGePoint3dArray winding(int64_t count, double beside) {
    // The bend is counted in points, which are one metre apart in plan on the middle line: 400
    // steps of 1/300 turn the direction by about 1.33 radians.
    constexpr double radius = 300, bend = 400;
    CxGePoint3dArray points;
    CxGePoint3d place;
    double direction = 0;
    for (int64_t i = 0; i < count; ++i) {
        // The vector points to the right of the direction of travel, so a positive distance puts
        // the points on that side; at direction 0 it is (0, -1).
        points.push_back(place + CxGeVector3d{std::sin(direction), -std::cos(direction), 0} * beside);
        place = place + CxGeVector3d{std::cos(direction), std::sin(direction), 0.01};
        // Points 0 to 399 turn to the left and 400 to 799 turn back by the same angle, so the
        // direction stays between 0 and about 1.33 and the line never runs into itself.
        direction += (std::fmod(double(i) / bend, 2) < 1 ? 1 : -1) / radius;
    }
    return points;
}

void joinsArcs(benchmark::State& state) {
    const CxGePoint3dArray points = winding(state.range(0), 5);
    for (auto _ : state)
        benchmark::DoNotOptimize(joinIntoArcs(points, 0.01));
}
BENCHMARK(joinsArcs)->RangeMultiplier(10)->Range(100, 100'000)->Unit(benchmark::kMillisecond);

/// Joins the points of one arc of two radians.
void joinsOneArc(benchmark::State& state) {
    CxGePoint3dArray points;
    for (int64_t i = 0; i < state.range(0); ++i) {
        // The angle stops short of 2, at 1.98 for 100 points. More points make the same arc
        // denser, not longer, and the angle also serves as height, so the arc climbs.
        const double angle = 2.0 * static_cast<double>(i) / static_cast<double>(state.range(0));
        points.push_back({1000 * std::cos(angle), 1000 * std::sin(angle), angle});
    }
    for (auto _ : state)
        benchmark::DoNotOptimize(joinIntoArcs(points, 0.01));
}
BENCHMARK(joinsOneArc)->RangeMultiplier(10)->Range(100, 10'000)->Unit(benchmark::kMillisecond);

// The drawing is declared first because add, which fills both measured objects, already stores the
// polylines in it during construction.
struct TwoLines {
    CxDbDatabase drawing;
    RvcMeasuredObject first, second;
    TwoLines(CxGePoint3dArray a, CxGePoint3dArray b) : first(add(std::move(a))), second(add(std::move(b))) {}
    CxDbObjectId add(CxGePoint3dArray points) {
        return drawing.add(std::make_unique<CxDb3dPolyline>(std::move(points)))->objectId();
    }
};

void measuresBesideEachOther(benchmark::State& state) {
    // Both lines follow the same middle line at 5 and 9 to its right, so points with the same
    // index are 4 apart and equally high.
    const TwoLines lines(winding(state.range(0), 5), winding(state.range(0), 9));
    for (auto _ : state)
        benchmark::DoNotOptimize(computeMinDistance(lines.first, lines.second));
}
BENCHMARK(measuresBesideEachOther)->RangeMultiplier(10)->Range(100, 10'000)->Unit(benchmark::kMillisecond);

void measuresUpright(benchmark::State& state) {
    CxGePoint3dArray zigzag = winding(state.range(0), 0);
    // Shifts groups of ten points by turns: 0 to 9 by -3, 10 to 19 by 3. As the middle line always
    // advances in x, the zigzag changes from one side of it to the other after every tenth point,
    // which gives many crossings in plan.
    for (size_t i = 0; i < zigzag.size(); ++i)
        zigzag[i].y += i / 10 % 2 ? 3 : -3;
    const TwoLines lines(winding(state.range(0), 0), std::move(zigzag));
    for (auto _ : state)
        benchmark::DoNotOptimize(computeVerticalDistance(lines.first, lines.second, {}));
}
BENCHMARK(measuresUpright)->RangeMultiplier(10)->Range(100, 10'000)->Unit(benchmark::kMillisecond);

} // namespace
