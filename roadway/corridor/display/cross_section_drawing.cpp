// The cross-sections of a corridor, in the styles of their codes: in plan their links, in models also their shapes and
// points.
#include "platform/base/marker_style.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/display/element_styles.h"
#include "roadway/corridor/features/section_walk.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>
#include <unordered_map>

namespace {

using Data = RvcDispRepTDataCorridor;

/// The styles that show elements of one kind. Corridors have few different lists of codes: each is looked up once.
template <class Style> class ElementLooks {
public:
    ElementLooks(const Data& data, ElementKind kind) : data_(data), kind_(kind) {}

    /// Those of all codes that are switched on, each once.
    const std::vector<const Style*>& of(const CodeList& codes) {
        const auto [known, isNew] = byCodes_.try_emplace(codes);
        if (!isNew) return known->second;
        const RvcCodeStyles& styles = data_.codeStyles.of(kind_);
        const auto add = [&](std::string_view code, const RvcCodeStyleEntry& entry) {
            if (!data_.corridor->isCodeOn(kind_, code)) return;
            const Style* style = shown(entry.styleId);
            if (style && !std::ranges::count(known->second, style)) known->second.push_back(style);
        };
        if (codes.empty()) add("", styles.noCode);
        for (const std::string& code : codes)
            add(code, styles.styleOf(code));
        return known->second;
    }

private:
    /// Null: nothing of it is shown here.
    const Style* shown(CxDbObjectId id) {
        const auto [known, isNew] = open_.try_emplace(id);
        if (isNew) known->second = open<Style>(id, Access::read);
        const Style* style = known->second.get();
        const auto shows = [&](int component) { return data_.shownComponent(*style, component); };
        return style && (shows(0) || shows(1)) ? style : nullptr;
    }

    const Data& data_;
    const ElementKind kind_;
    std::unordered_map<CodeList, std::vector<const Style*>> byCodes_;
    std::unordered_map<CxDbObjectId, Opened<Style>> open_;
};

class CrossSectionDrawing {
public:
    explicit CrossSectionDrawing(Data& data) : data_(data) {}

    void draw(uint32_t baseline, double station, const PlacedSection& section) {
        const Place place{baseline, station, section};
        if (data_.view != StyleView::plan) {
            drawShapes(place);
            drawPoints(place);
        }
        drawLinks(place);
    }

private:
    struct Place {
        uint32_t baseline;
        double station;
        const PlacedSection& section;
    };

    /// Each under a marker of its own, once for each of its styles.
    template <class Element, class Style, class Draw>
    void drawAll(const Place& place, ElementKind kind, const std::vector<Element>& elements, ElementLooks<Style>& looks,
                 Draw draw) {
        const TraitsScope ofElements(*data_.stream);
        CorridorMarker::Element drawn{kind, place.baseline, place.section.region, place.station,
                                      place.section.subassembly};
        for (drawn.index = 0; drawn.index < elements.size(); ++drawn.index) {
            const Element& element = elements[drawn.index];
            const auto& styles = looks.of(element.codes);
            if (element.isHidden() || styles.empty()) continue;
            data_.stream->traits.marker = data_.addMarker({drawn});
            for (const Style* style : styles)
                draw(element, drawn.index, *style);
        }
    }

    void drawLinks(const Place& place) {
        const RvcSubassemblyData& section = *place.section.data;
        const PointLookup pointAt = [&](uint32_t index) -> std::optional<CxGePoint3d> {
            const RvcSubassemblyPointData* point = section.point(index);
            return point ? std::optional(place.section.locationOf(*point)) : std::nullopt;
        };
        drawAll(place, ElementKind::link, section.links(), links_, [&](auto& link, uint32_t, auto& style) {
            drawLinkWithStyle(*data_.stream, link, pointAt, style, data_.view);
        });
    }

    void drawPoints(const Place& place) {
        drawAll(place, ElementKind::point, place.section.data->points(), points_,
                [&](auto& point, uint32_t, auto& style) {
                    style.drawMarker(*data_.stream, place.section.locationOf(point), 1, data_.view);
                });
    }

    void drawShapes(const Place& place) {
        const RvcSubassemblyData& section = *place.section.data;
        drawAll(place, ElementKind::shape, section.shapes(), shapes_, [&](auto& shape, uint32_t index, auto& style) {
            std::vector<CxGePoint3dArray> loops{section.getOuterOutline(index)};
            for (const IndexList& hole : shape.innerLinkLists)
                if (section.isInnerLoopClear(index, hole)) loops.push_back(section.linkChainToPoints(hole));
            for (CxGePoint3dArray& loop : loops)
                for (CxGePoint3d& point : loop)
                    point = place.section.locationOf({point.x, point.y, point.z});
            const auto status =
                drawShapeWithStyle(*data_.stream, loops, place.section.placement->direction(), style, data_.view, true);
            data_.lacksHatch |= status == Crvx::eHatchFailed;
        });
    }

    Data& data_;
    ElementLooks<RvcDbMarkerStyle> points_{data_, ElementKind::point};
    ElementLooks<RvcDbRoadwayLinkStyle> links_{data_, ElementKind::link};
    ElementLooks<RvcDbRoadwayShapeStyle> shapes_{data_, ElementKind::shape};
};

} // namespace

void drawCrossSections(Data& data) {
    CrossSectionDrawing drawing(data);
    const auto& baselines = data.corridor->imp().baselines;
    for (uint32_t i = 0; i < baselines.size(); ++i)
        for (SectionWalk walk(baselines[i]); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection())
                drawing.draw(i, walk.station(), *section);
}
