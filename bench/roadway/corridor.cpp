// Rebuilding and drawing a road with a cross-section every metre, each of ten lanes.
#include "bench/roadway/long_road.h"
#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/polyline.h"
#include "platform/host/gi/picture.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/changed_transitions.h"
#include "roadway/quantities/pay_item_quantities.h"
#include "roadway/styles/code_set_style.h"
#include "tests/support/scratch_folder.h"

#include <benchmark/benchmark.h>

namespace {

void wholeCorridor(benchmark::State& bench) {
    LongRoad road(static_cast<int>(bench.range(0)));
    road.corridor->rebuildAll(true); // the memory is there from now on
    for (auto _ : bench)
        if (road.corridor->rebuildAll(true) != Crvx::eOk) bench.SkipWithError("The road is not built.");
    bench.counters["stations"] = static_cast<double>(road.corridor->baselineStations(0)->size());
}
BENCHMARK(wholeCorridor)->ArgName("km")->Arg(10)->Arg(20)->Arg(60)->Unit(benchmark::kMillisecond);

/// Rebuilds a road whose first lane reaches to a surveyed line along it, in this drawing or in an attached one.
void alongALine(benchmark::State& bench, bool isAttached) {
    LongRoad road(static_cast<int>(bench.range(0)));
    const ScratchFolder folder;
    CxDbDatabase other;
    CxGePoint3dArray points;
    const auto alignment = open<RvcDbAlignment>(*road.corridor->baselineAlignmentId(0), Access::read);
    for (double station = 0; station <= alignment->endStation(); station += 2)
        points.push_back(*alignment->pointAt(station, 5));
    TesObjectReference line =
        (isAttached ? other : road.drawing).add(std::make_unique<CxDb3dPolyline>(points))->objectId();
    if (isAttached) {
        const std::string file = (folder / "Line.dwg").text();
        if (other.save(file) != Crvx::eOk) bench.SkipWithError("The other drawing is not saved.");
        const CxDbObjectId block = attachDrawing(road.drawing, file);
        line = {line.id(), road.drawing.add(std::make_unique<BlockReference>(block))->objectId()};
    }
    RvcVantrelParamValue target(ParamType::objects);
    target.set(std::vector{line});
    for (uint32_t region = 0; region < bench.range(0); ++region) {
        const CxDbObjectId lane = road.corridor->imp().regionAt(0, region)->assemblyData.getSubassemblyIds().front();
        road.corridor->setRegionTarget({0, region, lane, ParamKind::offsetTargets}, "Lane Edge", target);
    }
    for (auto _ : bench)
        road.corridor->rebuildAll(true);
}
BENCHMARK_CAPTURE(alongALine, own, false)->ArgName("km")->Arg(10)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(alongALine, attached, true)->ArgName("km")->Arg(10)->Unit(benchmark::kMillisecond);

/// Rebuilds a single lane, whose target layer has the edges of plots on both sides of the road.
void amongLines(benchmark::State& bench) {
    LongRoad road(2, 1);
    const auto alignment = open<RvcDbAlignment>(*road.corridor->baselineAlignmentId(0), Access::read);
    std::vector<TesObjectReference> lines;
    for (int i = 0; i < bench.range(0); ++i) {
        const double station = i * 7 % 1970, offset = (i % 2 ? 1 : -1) * (4 + i * 13 % 100);
        const CxGePoint3dArray points{*alignment->pointAt(station, offset), *alignment->pointAt(station + 30, offset)};
        lines.emplace_back(road.drawing.add(std::make_unique<CxDb3dPolyline>(points))->objectId());
    }
    RvcVantrelParamValue target(ParamType::objects);
    target.set(lines);
    target.bySide = true;
    for (uint32_t region = 0; region < 2 && !lines.empty(); ++region) {
        const CxDbObjectId lane = road.corridor->imp().regionAt(0, region)->assemblyData.getSubassemblyIds().front();
        const RvcDbCorridor::TargetPlace place{0, region, lane, ParamKind::offsetTargets};
        road.corridor->setRegionTarget(place, "Lane Edge", target);
        road.corridor->setRegionTargetLayers(place, "Lane Edge", {road.drawing.currentLayer()});
    }
    for (auto _ : bench)
        road.corridor->rebuildAll(true);
}
BENCHMARK(amongLines)->ArgName("lines")->Arg(0)->Arg(300)->Arg(3000)->Unit(benchmark::kMillisecond);

/// Rebuilds a road with many transitions. The first rebuild adds their ends to the stations.
void transitions(benchmark::State& bench) {
    LongRoad road(20, 1);
    const RvcImpCorridor& model = road.corridor->imp();
    RvcCorridorTransitionGroup group;
    group.baseline = model.baselines[0].guid;
    for (const CorridorRegion& region : model.baselines[0].regions)
        group.saByRegion.emplace(region.stations.guid, region.assemblyData.getSubassemblyIds().front());
    for (int i = 0; i < bench.range(0); ++i) {
        const double start = 20000.0 * i / static_cast<double>(bench.range(0));
        group.transitions.push_back({.param = "Width",
                                     .startStation = start + 0.4,
                                     .endStation = start + 0.6,
                                     .startValue = 3.0,
                                     .endValue = 4.0});
    }
    road.corridor->setTransitionGroups(group.baseline, {group});
    for (auto _ : bench) {
        road.corridor->setBaselineAddedStations(0, {});
        road.corridor->rebuildAll(true);
    }
}
BENCHMARK(transitions)->ArgName("transitions")->Arg(0)->Arg(2000)->Unit(benchmark::kMillisecond);

/// Changes one of many transitions, as a user does. Each of them drives the lane of every region.
void transitionEdit(benchmark::State& bench) {
    LongRoad road(20, 1);
    RvcRegionFrequency frequency;
    frequency.tangentFrequency = frequency.curveFrequency = 10;
    road.setRegions(static_cast<int>(bench.range(0)), *road.corridor->regionAssembly(0, 0), frequency);
    const auto groupCount = static_cast<uint32_t>(bench.range(1));
    const Guid baseline = *road.corridor->getBaselineGuid(0);
    RvcCorridorTransitionGroupVector groups(groupCount);
    for (uint32_t i = 0; i < groupCount; ++i) {
        groups[i].baseline = baseline;
        for (const CorridorRegion& region : road.corridor->imp().baselines[0].regions)
            groups[i].saByRegion.emplace(region.stations.guid, region.assemblyData.getSubassemblyIds().front());
        const double start = 20000.0 * i / groupCount;
        groups[i].transitions = {{.param = "Width",
                                  .startStation = start + 5,
                                  .endStation = start + 15,
                                  .startValue = 3.0,
                                  .endValue = 4.0}};
    }
    applyTransitionGroups(*road.corridor, baseline, groups);
    road.corridor->rebuildAll(true);
    for (auto _ : bench) {
        groups[groupCount / 2].transitions[0].endValue =
            groups[groupCount / 2].transitions[0].endValue->asDouble() + 0.01;
        const CommandScope command(road.drawing, "EDIT");
        if (!applyTransitionGroups(*road.corridor, baseline, groups)) bench.SkipWithError("The road is another one.");
    }
}
BENCHMARK(transitionEdit)
    ->ArgNames({"regions", "transitions"})
    ->Args({400, 1})
    ->Args({400, 300})
    ->Unit(benchmark::kMillisecond);

/// Sets the distance of cross-sections in each of many regions, one after the other in one command.
void regionSettings(benchmark::State& bench) {
    LongRoad road(1, 1);
    const auto count = static_cast<uint32_t>(bench.range(0));
    road.setRegions(static_cast<int>(count), *road.corridor->regionAssembly(0, 0), {});
    road.corridor->rebuildAll(true);
    double distance = 20;
    for (auto _ : bench) {
        const CommandScope command(road.drawing, "EDIT");
        ++distance;
        road.corridor->imp().changeTogether([&] {
            for (uint32_t i = 0; i < count; ++i)
                road.corridor->setRegionTangentFrequency(0, i, distance);
        });
    }
}
BENCHMARK(regionSettings)->ArgName("regions")->Arg(100)->Arg(200)->Arg(400)->Unit(benchmark::kMillisecond);

/// Rebuilds ten regions, or one of them, along a line that bends to and fro, as surveyed ones do, or does not.
void corners(benchmark::State& bench, bool all) {
    LongRoad road(16, 1);
    if (bench.range(0)) {
        AlignmentPath path;
        for (int i = 0; i < 16000; ++i)
            path.elements.push_back({.length = 1, .corner = i % 2 ? 0.02 : -0.02});
        open<RvcDbAlignment>(*road.corridor->baselineAlignmentId(0), Access::write)->setPath(path);
    }
    road.corridor->rebuildAll(true);
    for (auto _ : bench)
        if (all)
            road.corridor->rebuildAll(true);
        else
            road.corridor->rebuildRegion(0, 5, true);
}
BENCHMARK_CAPTURE(corners, ofAll, true)->ArgName("corners")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(corners, ofOneRegion, false)->ArgName("corners")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void oneRegion(benchmark::State& bench) {
    LongRoad road(static_cast<int>(bench.range(0)));
    road.corridor->rebuildAll(true);
    for (auto _ : bench)
        road.corridor->rebuildRegion(0, 0, true);
}
BENCHMARK(oneRegion)->ArgName("km")->Arg(1)->Arg(20)->Unit(benchmark::kMillisecond);

/// A surface over the top of all lanes.
const CorridorSurface finishedRoad{.name = "Finished road", .linkCodes = {{"Top", true}}};

void surface(benchmark::State& bench) {
    LongRoad road(static_cast<int>(bench.range(0)));
    road.corridor->rebuildAll(true);
    for (auto _ : bench) {
        const RvcSurfaceTin made = road.corridor->imp().buildSurfaceIntoTin(finishedRoad, RvcSurfaceTin());
        if (!made.isValid()) bench.SkipWithError("The surface has no triangles.");
        bench.counters["points"] = made.getNumberOfPoints();
    }
}
BENCHMARK(surface)->ArgName("km")->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);

/// Computes what a surface is made from, as each command does that has changed the road.
void surfaceSignature(benchmark::State& bench) {
    LongRoad road(static_cast<int>(bench.range(0)));
    road.corridor->rebuildAll(true);
    for (auto _ : bench)
        benchmark::DoNotOptimize(road.corridor->imp().computeSurfaceSourceSignature(finishedRoad));
}
BENCHMARK(surfaceSignature)->ArgName("km")->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);

/// Draws the road. In plan it has a line for each link, and the feature lines; models have shapes and points too.
void drawing(benchmark::State& bench) {
    LongRoad road(static_cast<int>(bench.range(0)));
    road.corridor->rebuildAll(true);
    View view;
    if (bench.range(1)) view.eyeToWorld = CxGeMatrix3d::rotation(1, {1, 0, 0});
    for (auto _ : bench)
        bench.counters["pieces"] = static_cast<double>(drawOne(*road.corridor, view).size());
}
BENCHMARK(drawing)
    ->ArgNames({"km", "model"})
    ->Args({1, false})
    ->Args({10, false})
    ->Args({1, true})
    ->Unit(benchmark::kMillisecond);

/// Measures a pay item by the area of all lanes, or by the length of their edges.
void payItem(benchmark::State& bench, ElementKind kind) {
    LongRoad road(static_cast<int>(bench.range(0)));
    road.corridor->rebuildAll(true);
    road.corridor->setCodePayItems("ETW", {{"points"}});
    open<RvcDbRoadwayStyleSet>(road.corridor->codeSetStyleId(), Access::write)
        ->editStyles()
        .of(ElementKind::link)
        .codes["Top"]
        .payItems = {{"links"}};
    const PayItemQuery query{.item = {kind == ElementKind::link ? "links" : "points"}};
    for (auto _ : bench)
        if (getPayItemQuantityTotal(*road.corridor, query) == 0) bench.SkipWithError("There is nothing to pay for.");
}
BENCHMARK_CAPTURE(payItem, area, ElementKind::link)->ArgName("km")->Arg(10)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(payItem, length, ElementKind::point)->ArgName("km")->Arg(10)->Arg(20)->Unit(benchmark::kMillisecond);

} // namespace
