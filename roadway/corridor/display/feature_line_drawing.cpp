// The feature lines of a corridor, in the styles of their codes.
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

namespace {

using Data = RvcDispRepTDataCorridor;

void drawLine(const Data& data, const RvcCorridorFeatureLine& line, const CopyOnWrite<FeatureLineAddress>& address,
              const std::vector<ShownRegion>& regions) {
    TesStreamCxGi& out = *data.stream;
    for (const ShownRegion& region : regions) {
        auto pieces = line.pieces(region.span);
        std::erase_if(pieces, [](const auto& piece) { return piece.size() < 2; });
        if (pieces.empty()) continue;
        const TraitsScope ofRegion(out);
        out.traits.marker = data.addMarker({CorridorMarker::Line{address, region.index}});
        for (const auto& piece : pieces)
            out.polyline(RvcCorridorFeatureLine::placesOf(piece));
    }
}

} // namespace

std::vector<ShownRegion> shownRegions(const RvcImpCorridor& corridor, uint32_t baseline,
                                      const FeatureLineOwner& owner) {
    std::vector<ShownRegion> shown;
    const auto& regions = corridor.baselines[baseline].regions;
    for (uint32_t i = 0; i < regions.size(); ++i)
        if (const auto span = regions[i].shown ? corridor.regionAlongLines(baseline, i, owner) : std::nullopt)
            shown.push_back({i, *span});
    return shown;
}

void drawFeatureLines(const Data& data) {
    const RvcImpCorridor& corridor = data.corridor->imp();
    for (uint32_t i = 0; i < corridor.baselines.size(); ++i)
        for (const auto& set : corridor.baselines[i].featureLines) {
            const std::vector<ShownRegion> regions = shownRegions(corridor, i, set.owner);
            for (const auto& [code, lines] : set.linesByCode) {
                const auto style = shownStyleOf(corridor.featureLineCodes, code);
                const DisplayStyle* display = style ? data.shownComponent(*style, 0) : nullptr;
                if (!display) continue;
                const TraitsScope ofCode = data.stream->pushDisplayStyle(*display);
                for (uint32_t line = 0; line < lines.size(); ++line)
                    drawLine(data, lines[line], FeatureLineAddress{i, set.owner, code, line}, regions);
            }
        }
}
