// Single labels of a corridor's cross-section: what they say, where they stand, and what users have changed on them.
#include "platform/attributes/attribute_ids.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/subassembly/attribute_ids.h"

#include <algorithm>
#include <cmath>
#include <iterator>

// ---- Settings

const RvcLabel* RvcImpSectionCorridor::ownSettingsOf(const SectionLabel& label) const {
    // The element kind picks the table; the group and the key of the element pick the entry. Null
    // means that the label follows the general settings.
    return labelOverrides.of(label.drawn.kind).find(label.group, label.drawn.key());
}

// A null id stands for three cases alike: no settings of its own, settings without a style, or a
// style attribute that holds no id.
CxDbObjectId RvcImpSectionCorridor::labelStyleOf(const SectionLabel& label) const {
    const RvcLabel* own = ownSettingsOf(label);
    const RvcAttribute* style = own ? own->find(attr::labelStyle) : nullptr;
    return style ? style->get<CxDbObjectId>().value_or(CxDbObjectId()) : CxDbObjectId();
}

void RvcImpSectionCorridor::setSettingsOf(const SectionLabel& label, RvcLabel settings) {
    // The kind follows from the element, whatever the caller's settings say, so settings taken
    // from a link label can be put on a point label.
    settings.setLabelKind(labelKindOf(label.drawn.kind));
    labelOverrides.of(label.drawn.kind).set(label.group, label.drawn.key(), std::move(settings), labelSettings);
}

bool RvcDbSectionCorridor::isLabelMarker(int64_t marker) const {
    assertReadEnabled();
    return imp().hasLabelItem(marker);
}

bool RvcDbSectionCorridor::hasLabelOverride(int64_t marker) const {
    assertReadEnabled();
    const SectionLabel* label = imp().drawnLabels.find(marker);
    return label && imp().ownSettingsOf(*label);
}

// An unknown marker is no error: it gives the general settings, with their label kind left as it
// is. For a known label the kind is adjusted to its element, also when the settings are the
// general ones.
Crvx::ErrorStatus RvcDbSectionCorridor::getLabelData(int64_t marker, RvcLabel& settings) const {
    assertReadEnabled();
    const SectionLabel* label = imp().drawnLabels.find(marker);
    const RvcLabel* own = label ? imp().ownSettingsOf(*label) : nullptr;
    settings = own ? *own : imp().labelSettings;
    if (label) settings.setLabelKind(labelKindOf(label->drawn.kind));
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSectionCorridor::setLabelData(int64_t marker, const RvcLabel& settings) {
    const SectionLabel* label = imp().drawnLabels.find(marker);
    if (!label) return Crvx::eNotFound;
    RvcLabel present;
    getLabelData(marker, present);
    // Setting what holds already ends here, before write access is needed and before a change is
    // announced.
    if (settings == present) return Crvx::eOk;
    assertWriteEnabled();
    changed(Change::state);
    imp().setSettingsOf(*label, settings);
    return Crvx::eOk;
}

// False only if the marker belongs to no drawn label, the one failure that setLabelData reports.
bool RvcDbSectionCorridor::resetLabel(int64_t marker) { return setLabelData(marker, imp().labelSettings) == Crvx::eOk; }

// ---- What they say, and where they stand

namespace {

struct ViewEdge {
    uint32_t attribute;
    ElementKind kind;
    double along; // a link, from its start to its end
    bool isTop;
};
constexpr ViewEdge edges[] = {
    {attr::pointTop, ElementKind::point, 0, true},       {attr::pointBottom, ElementKind::point, 0, false},
    {attr::linkStartTop, ElementKind::link, 0, true},    {attr::linkStartBottom, ElementKind::link, 0, false},
    {attr::linkMiddleTop, ElementKind::link, 0.5, true}, {attr::linkMiddleBottom, ElementKind::link, 0.5, false},
    {attr::linkEndTop, ElementKind::link, 1, true},      {attr::linkEndBottom, ElementKind::link, 1, false},
};

/// The place above or below the whole element, on the edge of the view. None: the attribute asks for no such place, or
/// the element lies beside the view.
std::optional<CxGePoint3d> placeOnEdge(const SectionLabel& label, const ElementLabel& whole, uint32_t attribute) {
    const auto edge = std::ranges::find(edges, attribute, &ViewEdge::attribute);
    if (edge == std::end(edges) || edge->kind != label.drawn.kind) return {};
    // Reckoned in true offsets: for a link from offset 2 to offset 6, the middle at 0.5 gives 4.
    // Points have 0 here, so only their start counts.
    const double offset = std::lerp(whole.start.x, whole.end.x, edge->along);
    const auto& [low, high] = label.frame.elevations;
    // The elevation is taken from the frame itself, so it is the offset that decides whether the
    // place is inside.
    const ViewPoint place = label.frame.toDrawing(offset, edge->isTop ? high : low);
    return place.inside ? std::optional(CxGePoint3d{place.point.x, place.point.y, 0}) : std::nullopt;
}

} // namespace

// Undoes the drawing transformation with the frame that was stored with the label. It must be the
// frame the label was drawn with, even if the view has changed since, or the offsets and
// elevations come out wrong.
ElementLabel SectionLabel::inSection() const {
    const auto placeOf = [&](const CxGePoint3d& point) -> CxGePoint3d {
        const CxGePoint2d place = frame.fromDrawing(point.inPlan());
        return {place.x, place.y, 0};
    };
    // A link may be drawn only in part, where the view cuts it off; its whole ends are kept apart
    // for this purpose. The outline is filled for shapes alone.
    const bool isLink = drawn.kind == ElementKind::link;
    ElementLabel whole{.kind = drawn.kind,
                       .code = drawn.code,
                       .start = placeOf(isLink ? drawn.wholeStart : drawn.start),
                       .end = placeOf(isLink ? drawn.wholeEnd : drawn.end)};
    if (drawn.kind == ElementKind::shape)
        std::ranges::transform(drawn.outline, std::back_inserter(whole.outline), placeOf);
    return whole;
}

// Three sources are asked in turn: the edges of the view, then the contents of the element, then
// the place of the label. The first two work on the whole element in true size, the last on the
// label as it was drawn.
bool RvcDbSectionCorridor::getAttributeOfLabel(const SectionLabel& label, RvcAttribute& attribute) const {
    const RvcLabel* own = imp().ownSettingsOf(label);
    const RvcLabel& settings = own ? *own : imp().labelSettings;
    const ElementLabel whole = label.inSection();
    if (const auto place = placeOnEdge(label, whole, attribute.id())) {
        // The place on the edge is passed through the label's settings as an anchor, so that the
        // answer is what they make of it and not the bare edge point.
        RvcAttribute dragged(attr::labelAnchor);
        LabelPlace::at(*place).getAttribute(dragged, settings);
        return attribute.set(*dragged.get<CxGePoint3d>()) == Crvx::eOk;
    }
    // The element is given in true size, so the vertical factor of the view has to go along
    // separately.
    const LabelContents contents{.element = whole,
                                 .codeSetStyle = styleId(),
                                 .drawing = database(),
                                 .verticalFactor = label.frame.verticalFactor};
    return contents.getAttribute(attribute) || label.drawn.place().getAttribute(attribute, settings);
}

// Gives nothing for a marker that is not among the drawn labels, or if no source knows the place.
std::optional<CxGePoint3d> RvcDbSectionCorridor::labelPlaceAt(int64_t marker) const {
    assertReadEnabled();
    const SectionLabel* label = imp().drawnLabels.find(marker);
    RvcAttribute place(attr::labelPlace);
    return label && getAttributeOfLabel(*label, place) ? place.get<CxGePoint3d>() : std::nullopt;
}

Crvx::ErrorStatus RvcDbSectionCorridor::subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const {
    assertReadEnabled();
    // The grips of the base class are offered only when no label grips were appended.
    return appendLabelGrips(grips) ? Crvx::eOk : RvcDbBridgeImpl::subGetGripPoints(request, grips);
}

Crvx::ErrorStatus RvcDbSectionCorridor::subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) {
    // A drag of zero length must not count as a change to the labels.
    if (!offset.isZero()) dragLabels(grips, offset);
    return Crvx::eOk;
}
