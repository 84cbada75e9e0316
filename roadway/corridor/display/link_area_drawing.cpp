// The areas that links with some codes sweep along the corridor: filled as the code set style says, or in shaded views
// faces with their material.
#include "roadway/corridor/display/area_fill.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/features/link_areas.h"
#include "roadway/corridor/model/corridor.h"

namespace {

using Data = RvcDispRepTDataCorridor;

void drawFaces(TesStreamCxGi& out, const LinkCodeArea& area, CxDbObjectId material) {
    CxGePoint3dArray points = area.left.points();
    points.insert(points.end(), area.right.points().begin(), area.right.points().end());
    std::vector<int32_t> faces;
    for (const auto& [a, b, c] : stripTriangles(area.left.points(), area.right.points()))
        faces.insert(faces.end(), {3, a, b, c});
    const TraitsScope ofArea(out);
    out.traits.material = material;
    out.shell(points, faces);
}

/// Each ends with its region.
template <class Draw>
void forEachArea(const RvcImpCorridor::BASELINE& baseline, const std::set<std::string>& codes, Draw draw) {
    LinkCodeAreas areas(codes);
    std::optional<uint32_t> region;
    for (SectionWalk walk(baseline); walk.nextStation();) {
        while (const PlacedSection* section = walk.nextSection()) {
            if (region != section->region) {
                std::ranges::for_each(areas.endStation(), draw);
                std::ranges::for_each(areas.endRegion(), draw);
            }
            region = section->region;
            areas.addSection(*section);
        }
        std::ranges::for_each(areas.endStation(), draw);
    }
    std::ranges::for_each(areas.endRegion(), draw);
}

} // namespace

void drawLinkAreas(Data& data) {
    const bool isShaded = data.stream->isShaded();
    const RvcCodeStyles& styles = data.codeStyles.of(ElementKind::link);
    const auto look = isShaded ? &RvcCodeStyleEntry::areaMaterialId : &RvcCodeStyleEntry::areaStyleId;
    std::set<std::string> codes = styles.codesWith(look);
    std::erase_if(codes, [&](const std::string& code) { return !data.corridor->isCodeOn(ElementKind::link, code); });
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
    for (const RvcImpCorridor::BASELINE& baseline : data.corridor->imp().baselines)
        forEachArea(baseline, codes, draw);
}
