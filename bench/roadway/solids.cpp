// The solids of a road: a section every 10 m, ten shapes each.
#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/region_solids.h"
#include "roadway/solids/solid_section.h"

#include <benchmark/benchmark.h>

namespace {

// Times the making of solids from the closed shapes in a corridor's sections, both swept along a
// region and cut by a line. RoadWithLayers files equal sections along a straight, falling road,
// each with one subassembly and a stack of layers. Both benchmarks only read this road, so it is
// built once per run, outside the timed loop.
constexpr int shapes = 10;

struct RoadWithLayers {
    CxDbDatabase drawing;
    RvcImpCorridor corridor;
    // Refers to an element of the corridor and is initialised with an alignment from the drawing,
    // so it has to follow both.
    CorridorBaseline& baseline;

    explicit RoadWithLayers(double length)
        : baseline(corridor.baselines.emplace_back(
              StationReferenceKind::plainStations,
              drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{length}}}))->objectId())) {
        baseline.profileId = drawing
                                 .add(std::make_unique<RvcDbVAlignment>(
                                     baseline.alignmentId, std::vector<ProfilePoint>{{0, 100}, {length, 50}}))
                                 ->objectId();
        // Just a number that ties the entry in the structure to the data in each section; no
        // subassembly is added to the drawing for it.
        const CxDbObjectId lane(7);
        RvcAssemblyBaseline main;
        main.groups.push_back({.name = "Right", .entries = {{.subassembly = RvcObjectReference(lane)}}});
        RvcAssemblyData assembly;
        assembly.setMainBaseline(main);
        auto& region =
            baseline.regions.emplace_back(StationReferenceKind::plainStations, CxDbObjectId(), baseline.alignmentId);
        // The end is included, so 1000 m give 101 sections.
        for (double station = 0; station <= length; station += 10) {
            RvcRoadwayStateData result;
            result.setAssemblyData(assembly);
            RvcSubassemblyData& section = result.provideSubassemblyData(lane);
            for (int i = 0; i < shapes; ++i) {
                // Each layer adds its own four points, so its links count from here: the second
                // layer starts at 4 and closes with 4-5, 5-6, 6-7 and 7-4.
                const uint32_t first = section.pointCount();
                const double top = -0.3 * i;
                // The lower edge of a layer is the upper edge of the next: layer 2 has its top at
                // -0.6 and its bottom at -0.9 on the inner side, where layer 3 begins.
                for (const auto& [y, z] : {std::pair{0.0, top}, {4.0, top - 0.1}, {4.0, top - 0.4}, {0.0, top - 0.3}})
                    section.addPoint(y, z);
                const uint32_t shape = section.addShape("Layer" + std::to_string(i));
                for (uint32_t k = 0; k < 4; ++k)
                    section.addLinkToShape(shape, section.addLink(first + k, first + (k + 1) % 4));
            }
            region.putStationData(station, std::move(result));
        }
    }
};

void sweepSolids(benchmark::State& state) {
    const RoadWithLayers road(1000.0 * double(state.range(0)));
    for (auto _ : state)
        benchmark::DoNotOptimize(sweepRegion(road.baseline, 0, {}).bodies.size());
    // The size is given in kilometres, so the fitted growth is that over the length of the road,
    // with 101, 401 and 1601 sections.
    state.SetComplexityN(state.range(0));
}
BENCHMARK(sweepSolids)->Unit(benchmark::kMillisecond)->Arg(1)->Arg(4)->Arg(16)->Complexity();

/// Cuts solids as a sample line does that crosses the road askew.
void cutSolids(benchmark::State& state) {
    const RoadWithLayers road(1000);
    // The line runs from 490 to 520 along the road while crossing from 20 on one side to 20 on the
    // other. The range of 480 to 530 used below encloses it with 10 to spare at both ends.
    const auto line = cutLinePieces(std::vector<CxGePoint2d>{{490, 20}, {520, -20}});
    for (auto _ : state)
        benchmark::DoNotOptimize(cutRegion(road.baseline, 0, "", {480, 530}, line));
}
BENCHMARK(cutSolids)->Unit(benchmark::kMicrosecond);

} // namespace
