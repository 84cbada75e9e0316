// What single edits of a large project cost, on a road of 50 km unless another length is given.
#include "bench/project/project.h"
#include "platform/alignments/alignment.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/sections/sample_line.h"
#include "platform/sections/section_view.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/support/scratch_folder.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <jemalloc/jemalloc.h>
#include <string_view>

namespace {

double secondsOf(const std::function<void()>& work) {
    const double start = secondsNow();
    work();
    return secondsNow() - start;
}

/// The bytes that the program has in use.
double bytesInUse() {
    uint64_t now = 1; // any number asks for new ones
    mallctl("epoch", nullptr, nullptr, &now, sizeof now);
    size_t bytes = 0, size = sizeof bytes;
    mallctl("stats.allocated", &bytes, &size, nullptr, 0);
    return static_cast<double>(bytes);
}

/// Something that a user changes; each time a little further.
struct Edit {
    const char* name;
    void (*apply)(Project& project, double step);
};

void setLaneSlope(MeasuredRoad& road, double step) {
    open<RvcDbSubassembly>(road.lane, Access::write)->setDoubleParam("DefaultSlope", -0.025 - 0.0001 * step);
}

auto corridorOf(Project& project) { return open<RvcDbCorridor>(project.corridor, Access::write); }
/// A region in the middle of the road, where that runs straight.
uint32_t middleRegion(Project& project) { return 20 * project.kilometres + 7; }

const Edit edits[] = {
    {"region/distance",
     [](Project& project, double step) {
         corridorOf(project)->setRegionTangentFrequency(0, middleRegion(project), 10 + step);
     }},
    {"region/end",
     [](Project& project, double step) {
         const auto corridor = corridorOf(project);
         const uint32_t region = middleRegion(project);
         const double end = corridor->regionEndStation(0, region)->station;
         corridor->setRegionEndStation(0, region, end - 0.01 * step, false);
     }},
    {"region/target line",
     [](Project& project, double step) {
         const auto line = open<CxDb3dPolyline>(project.targetLines[30 * project.kilometres], Access::write);
         line->subTransformBy(CxGeMatrix3d::translation({0.001 * step, 0, 0}));
     }},
    {"region/new target line",
     [](Project& project, double step) {
         const auto alignment = open<RvcDbAlignment>(project.road.alignment, Access::read);
         const double station = 500.0 * project.kilometres + step;
         project.drawing
             .add(std::make_unique<CxDb3dPolyline>(
                 CxGePoint3dArray{*alignment->pointAt(station, 3.7), *alignment->pointAt(station + 5, 3.7)}))
             ->setLayer(project.targetLayer);
     }},
    {"region/sample line",
     [](Project& project, double step) {
         const auto group = open<RvcDbSampleLineGroup>(project.sampleLineGroup, Access::read);
         const auto line = open<RvcDbSampleLine>(group->sampleLines()[25 * project.kilometres], Access::write);
         line->setPlace(line->station() + 0.01 * step, 25, 20);
     }},
    {"region/side road",
     [](Project& project, double step) {
         const auto profile = open<RvcDbVAlignment>(project.sideProfiles[2 * project.kilometres], Access::write);
         std::vector<ProfilePoint> points = profile->points();
         points.front().elevation += 0.01 * step;
         profile->setPoints(points);
     }},
    {"road/name", [](Project& project, double step) { corridorOf(project)->setName("Road " + std::to_string(step)); }},
    {"road/lane slope", [](Project& project, double step) { setLaneSlope(project, step); }},
    {"road/alignment",
     [](Project& project, double step) {
         const auto alignment = open<RvcDbAlignment>(project.road.alignment, Access::write);
         AlignmentPath path = alignment->path();
         path.start.y += 0.01 * step;
         alignment->setPath(path);
     }},
    {"road/profile",
     [](Project& project, double step) {
         const auto profile = open<RvcDbVAlignment>(project.road.profile, Access::write);
         std::vector<ProfilePoint> points = profile->points();
         for (ProfilePoint& point : points)
             point.elevation += 0.01 * step;
         profile->setPoints(points);
     }},
    {"road/ground",
     [](Project& project, double step) {
         open<RvcDbSurfaceTin>(project.road.ground, Access::write)
             ->editSurface()
             .addPointArray(CxGePoint3dArray{{500.0 + step, 15, 103}});
     }},
};

/// Looks at one section view in the middle of the road: what it shows is made only then, triangles of surfaces too.
void look(MeasuredRoad& road) {
    const auto group = open<RvcDbSampleLineGroup>(road.sampleLineGroup, Access::read);
    const auto line = open<RvcDbSampleLine>(group->sampleLines()[group->sampleLines().size() / 2], Access::read);
    open<RvcDbSectionView>(line->sectionViews().front(), Access::read)->elevationRange();
}

/// Applies an edit as a command of its own, has rebuilt what follows from it, and takes both back.
void measure(benchmark::State& bench, MeasuredRoad& road, const std::function<void(double)>& edit) {
    double step = 0, change = 0, rebuild = 0, view = 0, undo = 0, kept = 0;
    for (auto _ : bench) {
        const size_t steps = road.drawing.undo().undoCount();
        const double before = bytesInUse();
        change += secondsOf([&] {
            const CommandScope command(road.drawing, "EDIT");
            edit(++step);
        });
        rebuild += secondsOf([&] { road.rebuild(); });
        kept += (bytesInUse() - before) / 1e6;
        view += secondsOf([&] { look(road); });
        undo += secondsOf([&] {
            while (road.drawing.undo().undoCount() > steps)
                road.drawing.undo().undo();
        });
        bench.PauseTiming();
        road.rebuild();
        bench.ResumeTiming();
    }
    const auto average = [](double seconds) { return benchmark::Counter(seconds, benchmark::Counter::kAvgIterations); };
    bench.counters["edit"] = average(change);
    bench.counters["rebuild"] = average(rebuild);
    bench.counters["view"] = average(view);
    bench.counters["undo"] = average(undo);
    bench.counters["MB"] = average(kept);
}

/// Works on for a day: 1,000 edits of all kinds, one in fifty of the whole road. Every fourth is taken back, and a
/// rebuild comes after every tenth. Tells how much memory the program has in use in the end, and how much of it undo
/// keeps.
void measureDay(benchmark::State& bench, Project& project) {
    constexpr int count = 1000, betweenRoadEdits = 50, betweenUndos = 4, betweenRebuilds = 10;
    std::vector<const Edit*> ofRegion, ofRoad;
    for (const Edit& edit : edits)
        (std::string_view(edit.name).starts_with("region/") ? ofRegion : ofRoad).push_back(&edit);
    project.drawing.undo().clear();
    for (auto _ : bench)
        for (int i = 1; i <= count; ++i) {
            const bool isOfRoad = i % betweenRoadEdits == 1;
            const auto& kinds = isOfRoad ? ofRoad : ofRegion;
            const size_t turn = isOfRoad ? i / betweenRoadEdits : i;
            {
                const CommandScope command(project.drawing, "EDIT");
                kinds[turn % kinds.size()]->apply(project, turn / kinds.size() % 2 ? 1 : -1);
            }
            if (i % betweenUndos == 0) project.drawing.undo().undo();
            if (i % betweenRebuilds == 0) project.rebuild();
        }
    const double inUse = bytesInUse();
    project.drawing.undo().clear();
    bench.counters["MB"] = inUse / 1e6;
    bench.counters["undo"] = (inUse - bytesInUse()) / 1e6;
}

/// Saves the project and opens the file: tells how large it is, how long both take, and how much memory the drawing
/// needs before and afterwards.
void measureFile(benchmark::State& bench, Project& project) {
    const ScratchFolder folder;
    const std::string file = folder.path() / "project.road";
    project.drawing.undo().clear();
    const double before = bytesInUse();
    double save = 0, open = 0, opened = 0;
    for (auto _ : bench) {
        save += secondsOf([&] { project.drawing.save(file); });
        const double others = bytesInUse();
        CxDbDatabase copy;
        open += secondsOf([&] { copy.read(file); });
        opened = bytesInUse() - others;
    }
    bench.counters["file MB"] = static_cast<double>(std::filesystem::file_size(file)) / 1e6;
    bench.counters["save"] = save;
    bench.counters["open"] = open;
    bench.counters["MB before"] = before / 1e6;
    bench.counters["MB opened"] = opened / 1e6;
}

} // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    useProductFolder();
    const LoadedModule module;
    Project project(argc > 1 ? std::atoi(argv[1]) : 50);
    const auto add = [](const char* name, const std::function<void(benchmark::State&)>& run) {
        benchmark::RegisterBenchmark(name, run)->Iterations(1)->Unit(benchmark::kMillisecond);
    };
    add("file", [&](benchmark::State& bench) { measureFile(bench, project); });
    for (const Edit& edit : edits)
        add(edit.name,
            [&](benchmark::State& bench) { measure(bench, project, [&](double step) { edit.apply(project, step); }); });
    add("day", [&](benchmark::State& bench) { measureDay(bench, project); });
    const auto addCurved = [&](const char* name, const AlignmentPath& path, double sectionDistance) {
        add(name, [=](benchmark::State& bench) {
            CurvedRoad road(path, sectionDistance);
            measure(bench, road, [&](double step) { setLaneSlope(road, step); });
        });
    };
    addCurved("winding road/lane slope", windingPath(8), 25);
    addCurved("roundabout/lane slope", roundaboutPath(), 0.52);
    benchmark::RunSpecifiedBenchmarks();
}
