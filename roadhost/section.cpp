#include "platform/base/name_templates.h"
#include "platform/framework/texts.h"
#include "platform/host/db/database.h"
#include "roadhost/commands.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "tests/support/host_program.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace {

/// The shortest text that gives the same number again.
void printNumber(double number) {
    char digits[32];
    const char* end = std::to_chars(std::begin(digits), std::end(digits), number).ptr;
    std::printf("\t%.*s", static_cast<int>(end - digits), digits);
}

/// One line a point, as it lies in the assembly and in the drawing.
void printPoints(const RvcRoadwayStateData& result, std::string_view baseline, CxDbObjectId alignment,
                 CxDbObjectId profile) {
    RvcRoadwayStateData inAssembly = result, inDrawing = result;
    inAssembly.transformAllSubassemblies();
    inDrawing.transformToAlignment(alignment, profile, baseline, false, false);
    for (const CxDbObjectId id : result.getBaselineSubassemblyIds(baseline)) {
        const auto* section = inAssembly.getSubassemblyData(id);
        const auto* placed = inDrawing.getSubassemblyData(id);
        for (uint32_t i = 0; section && placed && i < section->pointCount(); ++i) {
            const auto &local = *section->point(i), &place = *placed->point(i);
            std::printf("%s\t%s", nameOf(id).c_str(), join(local.codes.names(), ",").c_str());
            for (const double number : {local.y, local.z, place.x, place.y, place.z})
                printNumber(number);
            std::putchar('\n');
        }
    }
}

void printSection(const RvcRoadwayStateData& result, const RvcImpCorridor::BASELINE& baseline,
                  const RvcImpCorridor::ASSEMBLY_INFO& region) {
    printPoints(result, "", baseline.alignmentId, baseline.profileId);
    for (const std::string& name : region.offsetBaselineNames()) {
        const auto* offset = region.findOffsetBaseline(name);
        if (!offset) continue;
        const bool ownLine = !offset->offsetAlignmentId.isNull();
        printPoints(result, name, ownLine ? offset->offsetAlignmentId : baseline.alignmentId,
                    ownLine ? offset->offsetProfileId : baseline.profileId);
    }
}

} // namespace

int section(std::span<const std::string> arguments) {
    if (arguments.size() != 2) return usage();
    char* rest = nullptr;
    const double station = std::strtod(arguments[1].c_str(), &rest);
    if (arguments[1].empty() || *rest || !std::isfinite(station)) {
        std::fprintf(stderr, "\"%s\" is no station. Give a number, such as 120.5.\n", arguments[1].c_str());
        return 2;
    }
    const LoadedModule module;
    if (!module) return failed("The corridor module does not load", module.status());
    CxDbDatabase drawing;
    if (const auto status = drawing.read(arguments[0]); status != Crvx::eOk)
        return failed("The drawing does not open", status);

    std::puts("subassembly\tcodes\toffset\televation\tx\ty\tz");
    int code = 1;
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&drawing)) {
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        for (uint32_t baseline = 0; baseline < corridor->baselineCount(); ++baseline)
            if (const auto applied = corridor->getAppliedAssemblyAtStation(baseline, station, true)) {
                const RvcImpCorridor::BASELINE& record = corridor->imp().baselines[baseline];
                printSection(applied->result, record, record.regions[applied->region]);
                code = 0;
            }
    }
    if (code) std::fprintf(stderr, "No corridor of the drawing reaches station %g.\n", station);
    return code;
}
