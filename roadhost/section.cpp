#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/settings/name_templates.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/station_map.h"
#include "roadway/roadwaystate/state_data_reader.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace {

/// Prints the shortest text that gives the same number again.
void printNumber(double number) {
    char digits[32];
    const char* end = std::to_chars(std::begin(digits), std::end(digits), number).ptr;
    std::printf("\t%.*s", static_cast<int>(end - digits), digits);
}

/// Reads a station as people write it, like "650", "650.5" or "6+50.5". None: it is no station.
std::optional<double> stationFrom(std::string text) {
    if (const size_t plus = text.find('+', 1); plus != std::string::npos) text.erase(plus, 1);
    char* rest = nullptr;
    const double station = std::strtod(text.c_str(), &rest);
    return text.empty() || *rest || !std::isfinite(station) ? std::nullopt : std::optional(station);
}

/// Prints one line a point, as it lies in the assembly and in the drawing.
void printSection(const std::string& road, double rawStation, const RvcRoadwayStateDataReader& placed) {
    RvcRoadwayStateData inAssembly = placed.stateData();
    inAssembly.transformAllSubassemblies();
    for (const auto& id : placed.subassemblyDataListOf()) {
        const auto* section = inAssembly.getSubassemblyData(id);
        for (uint32_t i = 0; section && i < section->pointCount(); ++i) {
            const RvcSubassemblyPointData& local = *section->point(i);
            const CxGePoint3d place = *placed.pointPositionAt(id, i);
            std::printf("%s", road.c_str());
            printNumber(rawStation);
            std::printf("\t%s\t%s", nameOf(id).c_str(), join(local.codes.names(), ",").c_str());
            for (const double number : {local.y, local.z, place.x, place.y, place.z})
                printNumber(number);
            std::puts("");
        }
    }
}

} // namespace

int section(std::span<const std::string> arguments) {
    if (arguments.size() != 2) return usage();
    const std::optional<double> station = stationFrom(arguments[1]);
    if (!station) {
        std::fprintf(stderr, "\"%s\" is no station. Give a number, such as 120.5.\n", arguments[1].c_str());
        return 2;
    }
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;

    std::puts("road\traw station\tsubassembly\tcodes\toffset\televation\tx\ty\tz");
    int code = 1;
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&*drawing)) {
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        for (uint32_t baseline = 0; baseline < corridor->baselineCount(); ++baseline) {
            const std::string road = corridor->name() + ", " + corridor->baselineName(baseline).value_or("");
            const auto alignment = open<RvcDbAlignment>(*corridor->baselineAlignmentId(baseline), Access::read);
            for (const double raw : alignment ? alignment->rawStations(*station) : std::vector{*station})
                if (const auto applied = corridor->getAppliedAssemblyAtStation(baseline, raw, true)) {
                    printSection(road, raw, *corridor->makeStateDataReader(baseline, *applied));
                    code = 0;
                }
        }
    }
    if (code) std::fprintf(stderr, "No corridor of the drawing reaches station %s.\n", arguments[1].c_str());
    return code;
}
