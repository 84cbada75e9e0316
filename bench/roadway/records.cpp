// What the records cost while a corridor is built: ten subassemblies at a station, ten points each.
#include "platform/alignments/alignment.h"
#include "platform/host/db/field_list.h"
#include "platform/profiles/profile.h"
#include "roadway/roadwaystate/roadway_state_data.h"

#include <benchmark/benchmark.h>

namespace {

// Times the handling of a single station's records: filling, copying, changing, placing and
// storing them. The benchmarks start from the same data, made by applied out of the structure from
// chain and the parameters from parameters, with draw adding points, links and shapes to each
// subassembly. Those that change a result work on a fresh copy in each pass, so their times
// include what copyResult measures alone. The ids 1 to 10 are plain numbers without objects in a
// drawing, and they link the structure, the sections and the loops.
constexpr uint64_t subassemblies = 10;

RvcAssemblyData chain() {
    RvcAssemblySAGroup group{.name = "Right"};
    for (uint64_t i = 1; i <= subassemblies; ++i) {
        // The first entry gets parent id 0 from i - 1, so the start of the chain needs no case of
        // its own.
        group.entries.push_back({.subassembly = RvcObjectReference(CxDbObjectId(i)),
                                 .parent = RvcObjectReference(CxDbObjectId(i - 1)),
                                 .pointIndex = RvcAssemblyReferencePair::lastPoint});
    }
    RvcAssemblyBaseline main;
    main.groups = {group};
    RvcAssemblyData assembly;
    assembly.setMainBaseline(main);
    return assembly;
}

RvcVantrelRoadwayParams parameters() {
    RvcVantrelRoadwayParams params;
    for (int i = 0; i < 12; ++i) {
        // Parameters 0 to 7 are real and 8 to 11 are integers. writeOutputParameter sets
        // "Parameter 3" as a real one, so it has to stay among the first eight.
        params.addParam("Parameter " + std::to_string(i), i < 8 ? ParamKind::real : ParamKind::integer);
    }
    return params;
}

/// Draws four pavement layers, as the code of a lane does.
void draw(RvcSubassemblyData& section) {
    constexpr const char* codes[] = {"Top", "Pave1", "Pave2", "Base", "Datum"};
    // The section must be empty at the start, because indexes are worked out and not asked for:
    // layer n has points 2n and 2n + 1, and its link has index n. Five surfaces bound four layers.
    for (int layer = 0; layer < 5; ++layer) {
        section.addPoint(0, -0.1 * layer, "Crown");
        section.addPoint(3.5, -0.07 - 0.1 * layer, "ETW");
        section.addLinkWithCodes(2 * layer, 2 * layer + 1, codes[layer]);
    }
    for (uint32_t layer = 0; layer < 4; ++layer) {
        const uint32_t shape = section.addShape(layer, codes[layer]);
        // Closes the outline in the order top, outer side, bottom, inner side. For layer 1 these
        // are link 1 (points 2-3), a new link 3-5, link 2 (points 4-5) and a new link 4-2. The
        // surfaces' links must all exist before this loop, or the new side links would take their
        // indexes.
        section.addLinkToShape(shape, section.addLink(2 * layer + 1, 2 * layer + 3));
        section.addLinkToShape(shape, layer + 1);
        section.addLinkToShape(shape, section.addLink(2 * layer + 2, 2 * layer));
    }
}

/// Makes a result as the rebuild does: with the structure and the parameters that it shares with its neighbours.
RvcRoadwayStateData applied(const RvcAssemblyData& assembly, const RvcVantrelRoadwayParams& params) {
    RvcRoadwayStateData result;
    result.setAssemblyData(assembly);
    for (uint64_t i = 1; i <= subassemblies; ++i) {
        RvcSubassemblyData& section = result.provideSubassemblyData(CxDbObjectId(i));
        section.setParams(params, Usage::both, Usage::both, false);
        draw(section);
    }
    return result;
}

void applyAssembly(benchmark::State& state) {
    const RvcAssemblyData assembly = chain();
    const RvcVantrelRoadwayParams params = parameters();
    // The structure and the parameters are made once, outside the loop, so only their use in a
    // result is timed.
    for (auto _ : state)
        benchmark::DoNotOptimize(applied(assembly, params));
}
BENCHMARK(applyAssembly);

void copyResult(benchmark::State& state) {
    const RvcRoadwayStateData result = applied(chain(), parameters());
    for (auto _ : state)
        benchmark::DoNotOptimize(RvcRoadwayStateData(result));
}
BENCHMARK(copyResult);

void writeOutputParameter(benchmark::State& state) {
    const RvcRoadwayStateData result = applied(chain(), parameters());
    for (auto _ : state) {
        // Without a new copy, passes after the first would write to a result that already holds
        // its own values. From the copy, each of the ten subassemblies is written to once.
        RvcRoadwayStateData copy = result;
        for (uint64_t i = 1; i <= subassemblies; ++i) {
            copy.getSubassemblyData(CxDbObjectId(i))->setRunParam("Parameter 3", ParamKind::real, false)->set(1.0);
        }
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(writeOutputParameter);

void placeResult(benchmark::State& state) {
    const RvcRoadwayStateData result = applied(chain(), parameters());
    for (auto _ : state) {
        // Placing works on a copy, so that every pass begins with subassemblies that have not been
        // placed.
        RvcRoadwayStateData copy = result;
        benchmark::DoNotOptimize(copy.transformAllSubassemblies());
    }
}
BENCHMARK(placeResult);

void writeAndRead(benchmark::State& state) {
    RvcRoadwayStateData result = applied(chain(), parameters());
    for (auto _ : state) {
        std::string bytes;
        // The flag gives the direction: false fills the string and true takes the fields from it
        // again, through the same fields method.
        FieldList out(bytes, false);
        result.fields(out);
        RvcRoadwayStateData read;
        FieldList in(bytes, true);
        read.fields(in);
        benchmark::DoNotOptimize(read);
        state.counters["bytes"] = static_cast<double>(bytes.size());
    }
}
BENCHMARK(writeAndRead);

void placeAlongAlignment(benchmark::State& state) {
    // The elements are 100, 50 and 80 long, 230 together, which is also where the profile ends. In
    // the second the curvature goes from 0 to -0.005, a radius of 200, and the third keeps it.
    const RvcDbAlignment road(AlignmentPath{{0, 0}, 0, 0, {{100}, {50, 0, -0.005}, {80, -0.005, -0.005}}});
    const RvcDbVAlignment profile({}, {{0, 50}, {230, 51}});
    RvcRoadwayStateData result = applied(chain(), parameters());
    // Station 120 lies 20 into the second element, where the curvature is changing, so placing has
    // to deal with more than a straight or a plain arc.
    for (uint64_t i = 1; i <= subassemblies; ++i)
        result.setSubassemblyAlong(CxDbObjectId(i), 120);
    for (auto _ : state) {
        RvcRoadwayStateData copy = result;
        benchmark::DoNotOptimize(copy.transformBaselineSubassemblies(&road, &profile, "", false, false));
    }
}
BENCHMARK(placeAlongAlignment);

} // namespace
