/*
 * Prints the cross-sections that the corridors of a drawing have at one station. The station text
 * is read in the drawing's own notation, then turned into raw stations for each baseline, since an
 * alignment may count its stations anew along the way. Where a baseline has an applied assembly at
 * such a place, a heading and a table of points follow. The exit code is 0 as soon as one section
 * was printed.
 */
#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadhost/table.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/station_map.h"
#include "roadway/roadwaystate/run_reports.h"
#include "roadway/roadwaystate/state_data_reader.h"

#include <cmath>
#include <cstdio>
#include <optional>
#include <vector>

namespace {

// Besides text that is no number, this refuses infinities and NaN, which would otherwise get
// through the arithmetic and comparisons of stationFrom.
std::optional<double> finiteNumber(std::string_view text) {
    const auto number = RvcWin32Utils::numberFrom<double>(text);
    return number && std::isfinite(*number) ? number : std::nullopt;
}

/// Reads a station as the drawing writes it, like "0+650.50" or "6+50.50", or as a plain number. None: it is no
/// station.
std::optional<double> stationFrom(std::string_view text, const ValueFormat& format) {
    // The search starts at the second character, so a sign in front is not taken for the
    // delimiter. Without a delimiter the whole text is read as a plain number.
    const size_t plus = text.find('+', 1);
    const std::optional<double> start = finiteNumber(text.substr(0, plus));
    if (plus == std::string_view::npos || !start) return start;
    const std::optional<double> rest = finiteNumber(text.substr(plus + 1));
    // The value of one unit before the plus. At oneDigit the step is 10, and each further position
    // multiplies it by ten. With a step of 100, "6+50.50" gives 6 * 100 + 50.5 = 650.5.
    const double step = std::pow(10, format.delimiterPosition - ValueFormat::oneDigit + 1);
    // The part after the plus must lie from 0 up to, but not including, the step, and the part
    // before it must be whole. With a step of 100, "6+100" and "6.5+20" are refused, and so is
    // "6+-0" because of its sign bit.
    if (!rest || std::signbit(*rest) || *rest >= step || *start != std::trunc(*start)) return std::nullopt;
    // The sign belongs to the whole station: with a step of 100, "-1+20" is -120, not -80. Taking
    // it with copysign also keeps it for "-0+50", where the start is a negative zero and a
    // comparison with 0 would miss it.
    return std::copysign(std::abs(*start) * step + *rest, *start);
}

/// Prints one line a point, as it lies in the assembly and in the drawing.
void printSection(const RvcRoadwayStateDataReader& placed) {
    // A copy is transformed, so that the reader keeps its own data for the positions in the
    // drawing. Both are asked with the same id and point index, which keeps the two halves of a
    // row on the same point.
    RvcRoadwayStateData inAssembly = placed.stateData();
    inAssembly.transformAllSubassemblies();
    Table table({{"Subassembly", Table::left}, {"Codes", Table::left}, {"Offset"}, {"Elevation"}, {"X"}, {"Y"}, {"Z"}});
    for (const auto& id : placed.subassemblyDataListOf()) {
        const auto* section = inAssembly.getSubassemblyData(id);
        for (uint32_t i = 0; section && i < section->pointCount(); ++i) {
            const RvcSubassemblyPointData& local = *section->point(i);
            const CxGePoint3d place = *placed.pointPositionAt(id, i);
            std::vector<std::string> row{nameOf(id), join(local.codes.names())};
            for (const double number : {local.y, local.z, place.x, place.y, place.z})
                row.push_back(rounded(number, 3));
            table.add(std::move(row));
        }
    }
    table.print();
}

} // namespace

int section(std::span<const std::string> arguments) {
    if (arguments.size() != 2) return usage();
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;
    const ValueFormat format = valueFormat(attr::station, commandSettings(&*drawing, "", false));
    const std::optional<double> station = stationFrom(arguments[1], format);
    if (!station) {
        std::fprintf(stderr, "\"%s\" is no station. Stations are numbers like 120.5 or %s.\n", arguments[1].c_str(),
                     formatValue(120.5, format).c_str());
        return 2;
    }
    areCorridorsBuilt(*drawing); // an old road is better than none

    // Stays 1 until the first section is printed. Meanwhile it also tells whether a blank line has
    // to part the next section from one before it.
    int code = 1;
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&*drawing)) {
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        for (uint32_t baseline = 0; baseline < corridor->baselineCount(); ++baseline) {
            const CxDbObjectId line = corridor->baselineAlignmentId(baseline).value();
            const auto alignment = open<RvcDbAlignment>(line, Access::read);
            // One written station can stand for several raw ones, or for none. Without an
            // alignment there are no equations to resolve, so the number is used as it is.
            const std::vector<double> places = alignment ? alignment->rawStations(*station) : std::vector{*station};
            for (const double raw : places)
                if (const auto applied = corridor->getAppliedAssemblyAtStation(baseline, raw, true)) {
                    if (code == 0) std::puts("");
                    const std::string name = corridor->baselineName(baseline).value_or("");
                    std::printf("%s, %s, %s", corridor->name().c_str(), (name.empty() ? nameOf(line) : name).c_str(),
                                stationText(line, raw, &*drawing).c_str());
                    // Where stations are counted anew, several places may have this number.
                    std::puts(places.size() > 1 ? (" (" + rounded(raw, 3) + " without station equations)").c_str()
                                                : "");
                    printSection(*corridor->makeStateDataReader(baseline, *applied));
                    code = 0;
                }
        }
    }
    // This is also reached when the station was well written but no alignment has a raw station
    // for it.
    if (code) std::fprintf(stderr, "No corridor of the drawing reaches station %s.\n", arguments[1].c_str());
    return code;
}
