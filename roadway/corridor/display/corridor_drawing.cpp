// What a corridor shows of itself: its cross-sections, as the code set style says, and its feature lines.

#include "platform/framework/display.h"
#include "roadway/corridor/display/code_set_style.h"
#include "roadway/corridor/display/element_styles.h"
#include "roadway/corridor/display/slope_patterns.h"
#include "roadway/corridor/features/section_walk.h"
#include "roadway/corridor/model/corridor.h"

namespace {

constexpr int lineColour = 3; // green

void drawFeatureLines(const RvcImpCorridor::BASELINE& baseline, const RvcFeatureLineCodeMap& codes, DrawContext& out) {
    for (const auto& set : baseline.featureLines)
        for (const auto& [code, lines] : set.linesByCode) {
            const auto settings = codes.find(code);
            if (settings != codes.end() && !settings->second.isShown) continue;
            for (const RvcCorridorFeatureLine& line : lines)
                for (const auto piece : line.pieces())
                    out.polyline(line.placesOf(piece));
        }
}

/// A link looks like each of its codes.
void drawLink(const PlacedSection& section, const RvcSubassemblyLinkData& link, const CodeSwitches& switches,
              const RvcCodeStyles& looks, TesStreamCxGi& out) {
    const PointLookup pointAt = [&](uint32_t index) -> std::optional<CxGePoint3d> {
        const RvcSubassemblyPointData* point = section.data->point(index);
        if (!point) return {};
        return section.locationOf(*point);
    };
    const auto draw = [&](const RvcCodeStyleEntry& look) {
        drawLinkWithStyle(out, link, pointAt, look.styleId, StyleView::plan);
    };
    if (link.codes.empty()) draw(looks.noCode);
    for (const std::string& code : link.codes)
        if (switches.isOn(ElementKind::link, code)) draw(looks.styleOf(code));
}

} // namespace

bool RvcDbCorridor::subWorldDraw(CxGiWorldDraw& out) {
    assertReadEnabled();
    TesStreamCxGi stream(&out);
    if (const auto codeSet = open<RvcDbRoadwayStyleSet>(imp().codeSetStyleId, Access::read)) {
        const RvcCodeStyles& looks = codeSet->styles().of(ElementKind::link);
        for (const RvcImpCorridor::BASELINE& baseline : imp().baselines)
            for (SectionWalk walk(baseline); walk.nextStation();)
                while (const PlacedSection* section = walk.nextSection())
                    for (const RvcSubassemblyLinkData& link : section->data->links())
                        if (!link.isHidden()) drawLink(*section, link, imp().codeSwitches, looks, stream);
    }
    stream.traits.trueColor = CxCmColor::index(lineColour);
    for (const RvcImpCorridor::BASELINE& baseline : imp().baselines)
        drawFeatureLines(baseline, imp().featureLineCodes, stream);
    drawSlopePatterns(imp(), stream);
    return true;
}
