#include "platform/common/progress.h"
#include "platform/host/db/database.h"
#include "platform/services/event_log.h"
#include "platform/surfaces/surface_entity.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/feature_lines.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/module/host_program.h"
#include "roadway/roadwaystate/run_reports.h"

#include <chrono>
#include <cstdio>
#include <unistd.h>

namespace {

/// Measures how long each region takes, from the progress that the rebuild reports.
class RegionTimes {
public:
    RegionTimes() {
        RvcProgress::setDisplay([this](const std::string& title, size_t k, size_t count) {
            if (isatty(STDERR_FILENO))
                std::fprintf(stderr, "\r%s: %zu of %zu%s", title.c_str(), k, count, k == count ? "\n" : "");
            if (k == 0) begin_ = Clock::now();
            if (k == count)
                milliseconds_.push_back(std::chrono::duration<double, std::milli>(Clock::now() - begin_).count());
        });
    }
    ~RegionTimes() { RvcProgress::setDisplay({}); }
    RegionTimes(const RegionTimes&) = delete;
    RegionTimes& operator=(const RegionTimes&) = delete;

    void clear() { milliseconds_.clear(); }
    double of(size_t region) const { return region < milliseconds_.size() ? milliseconds_[region] : 0; }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point begin_;
    std::vector<double> milliseconds_;
};

void printRegion(const CorridorBaseline& baseline, const CorridorRegion& region, double milliseconds) {
    size_t points = 0, links = 0, shapes = 0;
    for (const auto& [station, result] : region.stationData())
        for (const auto& [subassembly, record] : result.records()) {
            points += record.pointCount();
            links += record.linkCount();
            shapes += record.shapeCount();
        }
    const auto shown = [&](double station) { return stationText(baseline.alignmentId, station, nullptr); };
    std::printf("  %-16s %8s to %8s: %4zu stations, %6zu points, %6zu links, %6zu shapes, %.1f ms\n",
                region.assemblyName.c_str(), shown(region.stations.range.start()).c_str(),
                shown(region.stations.range.end()).c_str(), region.stationData().size(), points, links, shapes,
                milliseconds);
}

void printFeatureLines(const RvcImpCorridor& corridor) {
    struct Sum {
        size_t lines = 0, points = 0;
    };
    std::map<std::string, Sum> byCode;
    for (const CorridorBaseline& baseline : corridor.baselines)
        for (const auto& set : baseline.featureLines)
            for (const auto& [code, lines] : set.linesByCode)
                for (const RvcCorridorFeatureLine& line : lines) {
                    ++byCode[code].lines;
                    byCode[code].points += line.points.size();
                }
    std::puts("  Feature lines");
    for (const auto& [code, sum] : byCode)
        std::printf("    %-16s %3zu, %5zu points\n", code.c_str(), sum.lines, sum.points);
}

/// Prints the surfaces as the drawing has them: they have followed the corridor when that was closed.
void printSurfaces(CxDbObjectId id) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    for (const CorridorSurface& surface : corridor->surfaces()) {
        const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::read);
        if (!shown) continue;
        const RvcSurfaceTin& tin = shown->surface();
        size_t triangles = 0;
        for (uint32_t i = 0; i < tin.triangleCount(); ++i)
            triangles += !tin.getDeletedFlag(i);
        std::printf("  Surface %s: %u points, %zu triangles\n", surface.name.c_str(), tin.getNumberOfPoints(),
                    triangles);
    }
}

} // namespace

int rebuild(std::span<const std::string> arguments) {
    if (arguments.size() != 1) return usage();
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;

    if (objectsOf<RvcDbCorridor>(&*drawing).empty()) std::puts("The drawing has no corridor.");
    int code = 0;
    RegionTimes times;
    const auto print = [&](const RvcDbCorridor& corridor, Crvx::ErrorStatus status) {
        std::printf("%s\n", corridor.name().c_str());
        size_t built = 0;
        for (const CorridorBaseline& baseline : corridor.imp().baselines)
            for (const auto& region : baseline.regions)
                printRegion(baseline, region, times.of(built++));
        printFeatureLines(corridor.imp());
        times.clear();
        if (status != Crvx::eOk) code = failed("Not everything could be built", status);
    };
    afterCorridorRebuildHook() = printSurfaces;
    if (!rebuildCorridorsInDependencyOrder(*drawing, true, {.corridorRebuilt = print}))
        return failed("The corridors are built from each other in a circle", Crvx::eInvalidInput);
    for (const RvcEvent& event : eventLog(&*drawing))
        std::printf("%s: %s\n", event.source.c_str(), event.message.c_str());
    if (const auto status = drawing->save(); status != Crvx::eOk) return failed("The drawing was not saved", status);
    return code;
}
