// The areas that links with some codes sweep along the corridor: filled as the code set style says, or in shaded views
// faces with their material.
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/features/link_areas.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/styles/area_fill.h"
#include "roadway/styles/code_set_style.h"

#include <algorithm>

namespace {

using Data = RvcDispRepTDataCorridor;

void drawFaces(TesStreamCxGi& out, const LinkCodeArea& area, CxDbObjectId material) {
    CxGePoint3dArray points = area.left();
    points.insert(points.end(), area.right().begin(), area.right().end());
    std::vector<int32_t> faces;
    for (const auto& [a, b, c] : area.triangles())
        faces.insert(faces.end(), {3, a, b, c});
    const TraitsScope ofArea(out);
    out.traits.material = material;
    out.shell(points, faces);
}

/// The codes that have an area style or a material.
std::set<std::string> shownCodes(const RvcDbCorridor& corridor, const RvcCodeStyles& styles, RvcCodeStyles::Id look) {
    std::set<std::string> codes = styles.codesWith(look);
    std::erase_if(codes, [&](const std::string& code) { return !corridor.isCodeOn(ElementKind::link, code); });
    return codes;
}

} // namespace

void drawLinkAreas(Data& data) {
    const bool isShaded = data.stream->isShaded();
    const RvcCodeStyles& styles = data.codeStyles.of(ElementKind::link);
    const auto look = isShaded ? &RvcCodeStyleEntry::areaMaterialId : &RvcCodeStyleEntry::areaStyleId;
    const std::set<std::string> codes = shownCodes(*data.corridor, styles, look);
    if (codes.empty()) return;

    std::map<CxDbObjectId, Opened<RvcDbStyle>> fills;
    const auto draw = [&](const LinkCodeArea& area) {
        const CxDbObjectId id = styles.find(area.code)->*look;
        if (isShaded) return drawFaces(*data.stream, area, id);
        const auto [fill, isNew] = fills.try_emplace(id);
        if (isNew) fill->second = open<RvcDbStyle>(id, Access::read);
        const CxGePoint3dArray outline = area.outline();
        if (!fill->second) return;
        const auto level = CxGeMatrix3d::translation({0, 0, outline.front().z});
        const auto status = fillArea(*data.stream, *fill->second, data.view, std::span(&outline, 1), level);
        data.lacksHatch |= status == Crvx::eHatchFailed;
    };
    const auto drawAndGoOn = [&](const LinkCodeArea& area) {
        draw(area);
        return true;
    };
    for (const CorridorBaseline& baseline : data.corridor->imp().baselines)
        visitLinkAreas(baseline, codes, drawAndGoOn);
}

bool collectCorridorLinkCodeAreas(std::string_view name, const std::function<bool(const CorridorArea&)>& visit) {
    const auto corridor = open<RvcDbCorridor>(RvcDbCorridor::findCorridorByName(name), Access::read);
    if (!corridor) return false;
    const auto codeSet = open<RvcDbRoadwayStyleSet>(corridor->codeSetStyleId(), Access::read);
    if (!codeSet) return true;
    const RvcCodeStyles& styles = codeSet->styles().of(ElementKind::link);
    const auto codes = shownCodes(*corridor, styles, &RvcCodeStyleEntry::areaMaterialId);
    const auto visitArea = [&](const LinkCodeArea& area) {
        const RvcCodeStyleEntry& look = *styles.find(area.code);
        return visit({look.areaMaterialId, look.styleId, area});
    };
    std::ranges::all_of(corridor->imp().baselines,
                        [&](const auto& baseline) { return visitLinkAreas(baseline, codes, visitArea); });
    return true;
}
