// Forming the feature lines of ten kilometres: a section every metre, a hundred coded points each.
#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/features/line_build.h"
#include "roadway/corridor/model/corridor.h"

#include <benchmark/benchmark.h>

namespace {

// Times the forming of feature lines for a straight road that is built in memory, without running
// any subassembly code. The structure from twoSides is put into a section for each station, and
// LongRoad files these sections in the single region of its baseline. The benchmark then has the
// corridor form its lines again and again from the same sections. The three constants set the size
// of the data as well as the number of items reported, so they have to describe what is really
// built.
constexpr int sections = 10'000, subassemblies = 10, points = 10;

RvcAssemblyData twoSides() {
    RvcAssemblyBaseline main;
    for (const int side : {0, 1}) {
        RvcAssemblySAGroup group{.name = side ? "Right" : "Left"};
        for (uint64_t i = 1; i <= subassemblies / 2; ++i) {
            // Numbers the left side 1 to 5 and the right side 6 to 10: for side 1 and i = 2 this
            // gives 1 * 10 / 2 + 2 = 7.
            const uint64_t id = side * subassemblies / 2 + i;
            // Each entry hangs on the last point of the one before it on its side. The first of a
            // side has parent id 0, so 6 does not hang on 5.
            group.entries.push_back({.subassembly = RvcObjectReference(CxDbObjectId(id)),
                                     .parent = RvcObjectReference(CxDbObjectId(i > 1 ? id - 1 : 0)),
                                     .pointIndex = RvcAssemblyReferencePair::lastPoint});
        }
        main.groups.push_back(group);
    }
    RvcAssemblyData assembly;
    assembly.setMainBaseline(main);
    return assembly;
}

/// Makes a cross-section that has the same codes on either side.
RvcRoadwayStateData section(const RvcAssemblyData& assembly) {
    RvcRoadwayStateData result;
    result.setAssemblyData(assembly);
    for (uint64_t id = 1; id <= subassemblies; ++id) {
        RvcSubassemblyData& data = result.provideSubassemblyData(CxDbObjectId(id));
        const double side = id > subassemblies / 2 ? 1 : -1;
        // Codes repeat across the sides but not within one: id 2 and id 7 both give 1 * 10 + 3 =
        // "P13" for i = 3. A section therefore has 50 codes, each at two points with opposite
        // offsets.
        for (int i = 0; i < points; ++i)
            data.addPoint(side * (0.1 + i), -0.02 * i,
                          "P" + std::to_string((id - 1) % (subassemblies / 2) * points + i));
    }
    return result;
}

struct LongRoad {
    CxDbDatabase drawing;
    const CxDbObjectId alignment =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{sections}}}))->objectId();
    RvcImpCorridor corridor;
    // Refers to an element inside the corridor, and its initialiser uses the alignment, so both
    // must be declared above it.
    CorridorBaseline& baseline = corridor.baselines.emplace_back(StationReferenceKind::plainStations, alignment);

    LongRoad() {
        baseline.profileId =
            drawing
                .add(std::make_unique<RvcDbVAlignment>(alignment, std::vector<ProfilePoint>{{0, 100}, {sections, 50}}))
                ->objectId();
        auto& region = baseline.regions.emplace_back(StationReferenceKind::plainStations, CxDbObjectId(), alignment);
        const RvcAssemblyData assembly = twoSides();
        for (int i = 0; i < sections; ++i)
            region.putStationData(i, section(assembly));
    }
};

void formFeatureLines(benchmark::State& state) {
    LongRoad road;
    for (auto _ : state) {
        road.corridor.updateCodeSetStylesAndFeatureLines(true);
    }
    // One pass counts 10,000 * 10 * 10 = 1,000,000 points.
    state.SetItemsProcessed(state.iterations() * sections * subassemblies * points);
}
BENCHMARK(formFeatureLines)->Unit(benchmark::kMillisecond);

} // namespace
