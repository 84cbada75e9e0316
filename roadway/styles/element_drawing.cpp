/*
 * Turns the elements of a cross-section into styled graphics and labels. Each draw function hands
 * drawAll two lambdas: one draws an element in a single style, the other lists the places for its
 * labels. For each visible element drawAll asks lookOf which styles and labels its codes call for,
 * then runs the lambdas. Looks, opened styles and marker sizes stay cached as long as the object
 * lives, so what isCodeOn and hasLabels answer for a list of codes is settled the first time it
 * turns up.
 */
#include "roadway/styles/element_drawing.h"

#include "platform/geometry/box_clip.h"
#include "platform/geometry/extents.h"
#include "platform/styles/display.h"
#include "platform/styles/marker_style.h"
#include "roadway/sections/subassembly_data.h"
#include "roadway/styles/element_styles.h"

#include <algorithm>

namespace {

/// The normal of the plane in which a loop lies, on the same side as the cross-section's own normal: at a corner of the
/// alignment the sides of a cross-section turn towards each other.
CxGeVector3d normalOf(const CxGePoint3dArray& loop, const CxGeVector3d& ofSection) {
    // Adds up the cross products of the triangles that fan out from the first corner; triangles
    // turned the other way at a hollow corner cancel out. A unit square gives (0,0,1) twice, so
    // (0,0,2), which becomes (0,0,1), or (0,0,-1) when the section's normal points down. Fewer
    // than three corners, or corners in one line, sum to zero and leave the section's normal.
    CxGeVector3d normal;
    for (size_t i = 2; i < loop.size(); ++i)
        normal = normal + (loop[i - 1] - loop[0]).cross(loop[i] - loop[0]);
    if (normal.isZero(1e-9)) return ofSection;
    return normal.normalized(0) * (normal.dot(ofSection) < 0 ? -1 : 1);
}

} // namespace

ElementDrawing::ElementDrawing(TesStreamCxGi& out, const RvcRoadwayStyleSetData& codeStyles, int view,
                               std::optional<PlanBox> window)
    : out_(out),
      codeStyles_(codeStyles),
      view_(view),
      window_(window) {}

// Defined here, where the style classes are complete: destroying the caches releases opened styles
// of classes that the header only declares.
ElementDrawing::~ElementDrawing() = default;

/// Gives what there is to draw for all codes that are switched on: their styles, each once and as far as they show
/// anything here, and their labels.
template <class Style>
auto ElementDrawing::lookOf(const CodeList& codes, ElementKind kind, Looks<Style>& looks) -> const Look<Style>& {
    // References to the looks may be handed out, as an unordered_map does not move its elements
    // when it grows.
    const auto [known, isNew] = looks.byCodes.try_emplace(codes);
    Look<Style>& look = known->second;
    if (!isNew) return look;
    const auto add = [&](std::string_view code, const RvcCodeStyleEntry& entry) {
        if (!isCodeOn(kind, code)) return;
        // Does not depend on the style: the label is kept even when the style cannot be opened or
        // shows nothing.
        if (hasLabels()) look.labels.push_back({std::string(code), entry.labelStyleId});
        // Opened styles stay in this map, which keeps the plain pointers in the looks valid. A
        // failed opening is kept as null too and not tried again.
        const auto [opened, isFirst] = looks.styles.try_emplace(entry.styleId);
        if (isFirst) opened->second = open<Style>(entry.styleId, Access::read);
        const Style* style = opened->second.get();
        const auto shows = [&](int component) { return shownComponent(out_, *style, component, view_); };
        // The null test must come first, since shows dereferences the style. Two codes that share
        // a style add it once, so an element is not drawn twice in it.
        if (style && !std::ranges::count(look.styles, style) && (shows(0) || shows(1))) look.styles.push_back(style);
    };
    const RvcCodeStyles& styles = codeStyles_.of(kind);
    if (codes.empty()) add("", styles.noCode);
    for (const std::string& code : codes)
        add(code, styles.styleOf(code));
    return look;
}

template <class Element, class Style, class Draw, class Labels>
void ElementDrawing::drawAll(ElementKind kind, const std::vector<Element>& elements, Looks<Style>& looks, Draw draw,
                             Labels labelsOf) {
    const TraitsScope ofElements(out_);
    for (uint32_t index = 0; index < elements.size(); ++index) {
        const Element& element = elements[index];
        // Skipped elements still count in the index, which is therefore the position in the
        // section's own list.
        if (element.isHidden()) continue;
        const Look<Style>& look = lookOf(element.codes, kind, looks);
        if (!look.styles.empty()) {
            // The marker is set before anything is clipped, so an element outside the window gets
            // one as well.
            out_.traits.marker = addMarker(kind, index);
            for (const Style* style : look.styles)
                draw(element, index, *style);
        }
        if (look.labels.empty()) continue;
        std::vector<ElementLabel> labels = labelsOf(element, index);
        for (const CodeLabel& ofCode : look.labels)
            for (ElementLabel& label : labels) {
                // The same records serve each code in turn; only these three fields are written
                // anew. A link with 2 codes and 3 seen segments leads to 6 calls of drawLabel.
                label.kind = kind;
                label.index = index;
                label.code = ofCode.code;
                drawLabel(label, ofCode.style);
            }
    }
}

void ElementDrawing::drawLinks(const RvcSubassemblyData& section) {
    const PlanBox* window = window_ ? &*window_ : nullptr;
    const PointLookup pointAt = [&](uint32_t index) -> std::optional<CxGePoint3d> {
        const RvcSubassemblyPointData* point = section.point(index);
        return point ? std::optional(locationOf(*point)) : std::nullopt;
    };
    const auto labelsOf = [&](const RvcSubassemblyLinkData& link, uint32_t) {
        std::vector<ElementLabel> labels;
        forEachSegment(link, pointAt, [&](const CxGePoint3d& from, const CxGePoint3d& to, uint32_t index) {
            const auto seen = RvcGeUtils::clipSegment(window, from, to);
            if (!seen) return;
            // Taken from the whole segment and not from its seen part, so that side and direction
            // stay the same wherever the window cuts it.
            SegmentRun run = SegmentRun::between(offsetOf(from), offsetOf(to));
            // Offsets decide nothing for a segment across the middle. It is turned round when its
            // point is the origin, so that the label starts at `to`.
            if (run.side == 0) run.isReversed = isOrigin(index);
            ElementLabel& label = labels.emplace_back();
            label.segment = labels.size() - 1;
            label.side = run.side;
            // The seen and the whole ends are swapped together: start and wholeStart always belong
            // to the same end.
            label.start = run.isReversed ? seen->second : seen->first;
            label.end = run.isReversed ? seen->first : seen->second;
            label.wholeStart = run.isReversed ? to : from;
            label.wholeEnd = run.isReversed ? from : to;
        });
        return labels;
    };
    drawAll(
        ElementKind::link, section.links(), links_,
        [&](auto& link, uint32_t, auto& style) { drawLinkWithStyle(out_, link, pointAt, style, view_, window); },
        labelsOf);
}

double ElementDrawing::sizeOf(const RvcDbMarkerStyle& style) {
    // The address will do as a key because points_ keeps the style open.
    const auto [known, isNew] = markerSizes_.try_emplace(&style);
    if (isNew) known->second = style.markerSize();
    return known->second;
}

void ElementDrawing::drawPoints(const RvcSubassemblyData& section) {
    const auto isSeen = [&](const CxGePoint3d& place) { return !window_ || window_->contains(place.inPlan()); };
    const auto draw = [&](const RvcSubassemblyPointData& point, uint32_t, const RvcDbMarkerStyle& style) {
        const CxGePoint3d place = locationOf(point);
        // The place alone decides, not the size: a marker just outside the window is left out even
        // if it would reach into it.
        if (isSeen(place)) style.drawMarker(out_, place, sizeOf(style), view_);
    };
    const auto labelsOf = [&](const RvcSubassemblyPointData& point, uint32_t) {
        const CxGePoint3d place = locationOf(point);
        return isSeen(place) ? std::vector{ElementLabel{.start = place, .end = place}} : std::vector<ElementLabel>();
    };
    drawAll(ElementKind::point, section.points(), points_, draw, labelsOf);
}

void ElementDrawing::drawShapes(const RvcSubassemblyData& section) {
    const auto draw = [&](const RvcSubassemblyShapeData& shape, uint32_t index, const RvcDbRoadwayShapeStyle& style) {
        // The loop is located first, for the window is given in the coordinates of the drawing and
        // not in those of the section.
        std::vector<CxGePoint3dArray> loops{seenOf(located(section.getOuterOutline(index)))};
        if (loops.front().empty()) return;
        for (const IndexList& hole : shape.innerLinkLists)
            if (section.isInnerLoopClear(index, hole))
                loops.push_back(seenOf(located(section.linkChainToPoints(hole))));
        const auto status = drawShapeWithStyle(out_, loops, normalOf(loops[0], normal()), style, view_);
        // One failed hatch is remembered for all sections that this object draws; later successes
        // do not clear it.
        lacksHatch_ |= status == Crvx::eHatchFailed;
    };
    const auto labelsOf = [&](const RvcSubassemblyShapeData&, uint32_t index) {
        ElementLabel label{.outline = located(section.getOuterOutline(index))};
        CxDbExtents box;
        // The label stands in the middle of the box round the seen part, while its outline stays
        // whole. If a shape reaches from x = 0 to 10 and the window ends at 4, the label stands at
        // x = 2.
        for (const CxGePoint3d& corner : seenOf(label.outline))
            box.addPoint(corner);
        if (box.isEmpty()) return std::vector<ElementLabel>();
        label.start = label.end = box.centre();
        return std::vector{label};
    };
    drawAll(ElementKind::shape, section.shapes(), shapes_, draw, labelsOf);
}

CxGePoint3dArray ElementDrawing::located(CxGePoint3dArray loop) const {
    // An override of locationOf gets only coordinates here, nothing else of a point, so it must
    // not depend on more.
    for (CxGePoint3d& point : loop)
        point = locationOf({point.x, point.y, point.z});
    return loop;
}

CxGePoint3dArray ElementDrawing::seenOf(CxGePoint3dArray loop) const {
    return window_ ? RvcGeUtils::clipArea(*window_, loop) : loop;
}
