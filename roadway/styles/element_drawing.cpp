#include "roadway/styles/element_drawing.h"

#include "platform/base/display.h"
#include "platform/base/marker_style.h"
#include "roadway/sections/subassembly_data.h"
#include "roadway/styles/element_styles.h"

#include <algorithm>

ElementDrawing::ElementDrawing(TesStreamCxGi& out, const RvcRoadwayStyleSetData& codeStyles, int view)
    : out_(out),
      codeStyles_(codeStyles),
      view_(view) {}

ElementDrawing::~ElementDrawing() = default;

/// Those of all codes that are switched on, each once, as far as they show anything here.
template <class Style>
const std::vector<const Style*>& ElementDrawing::looksOf(const CodeList& codes, ElementKind kind, Looks<Style>& looks) {
    const auto [known, isNew] = looks.byCodes.try_emplace(codes);
    std::vector<const Style*>& shown = known->second;
    if (!isNew) return shown;
    const auto add = [&](std::string_view code, const RvcCodeStyleEntry& entry) {
        if (!isCodeOn(kind, code)) return;
        const auto [opened, isFirst] = looks.styles.try_emplace(entry.styleId);
        if (isFirst) opened->second = open<Style>(entry.styleId, Access::read);
        const Style* style = opened->second.get();
        const auto shows = [&](int component) { return shownComponent(out_, *style, component, view_); };
        if (style && !std::ranges::count(shown, style) && (shows(0) || shows(1))) shown.push_back(style);
    };
    const RvcCodeStyles& styles = codeStyles_.of(kind);
    if (codes.empty()) add("", styles.noCode);
    for (const std::string& code : codes)
        add(code, styles.styleOf(code));
    return shown;
}

template <class Element, class Style, class Draw>
void ElementDrawing::drawAll(ElementKind kind, const std::vector<Element>& elements, Looks<Style>& looks, Draw draw) {
    const TraitsScope ofElements(out_);
    for (uint32_t index = 0; index < elements.size(); ++index) {
        const Element& element = elements[index];
        const auto& styles = looksOf(element.codes, kind, looks);
        if (element.isHidden() || styles.empty()) continue;
        out_.traits.marker = addMarker(kind, index);
        for (const Style* style : styles)
            draw(element, index, *style);
    }
}

void ElementDrawing::drawLinks(const RvcSubassemblyData& section) {
    const PointLookup pointAt = [&](uint32_t index) -> std::optional<CxGePoint3d> {
        const RvcSubassemblyPointData* point = section.point(index);
        return point ? std::optional(locationOf(*point)) : std::nullopt;
    };
    drawAll(ElementKind::link, section.links(), links_,
            [&](auto& link, uint32_t, auto& style) { drawLinkWithStyle(out_, link, pointAt, style, view_); });
}

void ElementDrawing::drawPoints(const RvcSubassemblyData& section) {
    drawAll(ElementKind::point, section.points(), points_,
            [&](auto& point, uint32_t, auto& style) { style.drawMarker(out_, locationOf(point), 1, view_); });
}

void ElementDrawing::drawShapes(const RvcSubassemblyData& section) {
    drawAll(ElementKind::shape, section.shapes(), shapes_, [&](auto& shape, uint32_t index, auto& style) {
        std::vector<CxGePoint3dArray> loops{section.getOuterOutline(index)};
        for (const IndexList& hole : shape.innerLinkLists)
            if (section.isInnerLoopClear(index, hole)) loops.push_back(section.linkChainToPoints(hole));
        for (CxGePoint3dArray& loop : loops)
            for (CxGePoint3d& point : loop)
                point = locationOf({point.x, point.y, point.z});
        const auto status = drawShapeWithStyle(out_, loops, normal(), style, view_);
        lacksHatch_ |= status == Crvx::eHatchFailed;
    });
}
