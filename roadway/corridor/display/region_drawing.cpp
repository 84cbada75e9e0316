// What the style of a corridor shows of its regions: their outlines, and lines across them at stations.
#include "platform/geometry/polygon.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region_boundary.h"
#include "roadway/styles/element_styles.h"

#include <algorithm>
#include <ranges>

namespace {

using Data = RvcDispRepTDataCorridor;
using Piece = CorridorMarker::RegionPiece;

/// Lines across a region at some of its stations.
struct StationLines {
    Piece::Kind kind;
    const DisplayStyle* display = nullptr;
    std::optional<std::set<double>> stations; // none: all
};

void drawPiece(const Data& data, const DisplayStyle& display, const Piece& piece, std::span<const CxGePoint2d> points,
               bool closed) {
    const TraitsScope ofStyle = data.stream->pushDisplayStyle(display);
    data.stream->traits.marker = data.addMarker({piece});
    data.stream->polyline(RvcGeUtils::inSpace(points), closed);
}

/// Draws what one baseline of the assembly gives to a region.
void drawRegion(const Data& data, Piece place, const DisplayStyle* outline, std::span<const StationLines> lines,
                const RegionBoundary& boundary, const StationSpan& span) {
    if (outline) {
        BoundaryStrip strip;
        strip.add(boundary, span);
        if (const auto points = strip.take(); !points.empty()) drawPiece(data, *outline, place, points, true);
    }
    for (const StationLines& each : lines) {
        place.kind = each.kind;
        for (const auto& [station, ends] : boundary) {
            if (station < span.start || station > span.end) continue;
            if (each.stations && !each.stations->contains(station)) continue;
            place.station = station;
            drawPiece(data, *each.display, place, std::array{ends.left, ends.right}, false);
        }
    }
}

} // namespace

void drawRegions(const Data& data) {
    const RvcDbCorridor& corridor = *data.corridor;
    const auto style = open<RvcDbCorridorStyle>(corridor.styleId(), Access::read);
    if (!style) return;
    const DisplayStyle* outline = data.shownComponent(*style, style->regionOutline);
    const StationLines kinds[] = {
        {Piece::Kind::section, data.shownComponent(*style, style->allStations), {}},
        {Piece::Kind::overruledSection, data.shownComponent(*style, style->changedStations), {}},
        {Piece::Kind::markedSection, data.shownComponent(*style, style->problemStations), {}},
    };
    std::vector<StationLines> lines;
    std::ranges::copy_if(kinds, std::back_inserter(lines), &StationLines::display);
    if (!outline && lines.empty()) return;

    for (uint32_t i = 0; i < corridor.baselineCount(); ++i) {
        for (StationLines& each : lines) {
            const auto only = [&](const auto& stations) { each.stations.emplace(stations.begin(), stations.end()); };
            if (each.kind == Piece::Kind::overruledSection) only(std::views::keys(corridor.getOverriddenStations(i)));
            if (each.kind == Piece::Kind::markedSection) only(corridor.getMarkedStations(i));
        }
        const CorridorBaseline& baseline = corridor.imp().baselines[i];
        const std::vector<RegionRange> ranges = baseline.regionRanges();
        for (uint32_t r = 0; r < ranges.size(); ++r) {
            const auto draw = [&](std::string_view name, const StationSpan& span) {
                if (const auto boundary = corridor.regionBoundaryPoints(i, r, name, true))
                    drawRegion(data, {.baseline = i, .region = r}, outline, lines, *boundary, span);
            };
            for (const std::string& name : baseline.regions[r].offsetBaselineNames())
                if (const auto span = corridor.imp().offsetBaselineSpan(i, r, name)) draw(name, *span);
            draw("", ranges[r]);
        }
    }
}
