// Labels of the points, links and shapes of a subassembly: what they say, where they stand, and what users have changed
// on single ones.
#include "platform/attributes/attribute_ids.h"
#include "roadway/subassembly/label_contents.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

// ---- What was drawn

int64_t RvcImpSubassembly::addLabelMarker(int64_t viewKey, ElementLabel label) {
    const uint32_t index = label.index;
    // The marker keeps the whole label, not just its index, so that labelAt() can later find the
    // settings by kind and key.
    return markers.add(viewKey, {.kind = SubassemblyMarker::label, .index = index, .labelled = std::move(label)});
}

const ElementLabel* RvcImpSubassembly::labelAt(int64_t marker) const {
    // Null for an unknown marker and for one of another kind. The result points into the markers
    // and must not be kept beyond them.
    const SubassemblyMarker* drawn = markers.find(marker);
    return drawn && drawn->kind == SubassemblyMarker::label ? &drawn->labelled : nullptr;
}

// ---- What labels say

bool RvcDbSubassembly::getAttributeOfLabel(const ElementLabel& label, RvcAttribute& attribute) const {
    assertReadEnabled();
    const CxGePoint3d origin = labelOrigin();
    // Places are given relative to the label origin: with the origin at (10, 4), the point (12, 5)
    // becomes (2, 1).
    const auto placeOf = [&](const CxGePoint3d& point) -> LabelContents::Place {
        return {point.x - origin.x, point.y - origin.y};
    };
    const LabelContents contents{
        .element = label, .codeSetStyle = codeSetStyleId(), .drawing = database(), .placeOf = placeOf};
    // The place of the label is asked only for attributes that its contents do not know.
    return contents.getAttribute(attribute) || label.place().getAttribute(attribute, imp().settingsOf(label));
}

// ---- Settings

const RvcLabel* RvcImpSubassembly::ownSettingsOf(const ElementLabel& label) const {
    const OwnLabelSettings& all = elementLabelSettings.of(label.kind);
    // Null means that the label follows the general settings. Otherwise the pointer leads into the
    // map and ends with its entry.
    const auto found = all.find(label.key());
    return found == all.end() ? nullptr : &found->second;
}

const RvcLabel& RvcImpSubassembly::settingsOf(const ElementLabel& label) const {
    const RvcLabel* own = ownSettingsOf(label);
    return own ? *own : labelSettings;
}

void RvcImpSubassembly::setSettingsOf(const ElementLabel& label, RvcLabel settings) {
    // The settings may come from the general ones, which serve points, links and shapes alike, so
    // the kind is set before they are stored.
    settings.setLabelKind(labelKindOf(label.kind));
    setLabelSettings(elementLabelSettings.of(label.kind), label.key(), std::move(settings), labelSettings);
}

bool RvcDbSubassembly::hasElementLabelSettings(ElementKind kind) const {
    assertReadEnabled();
    return !imp().elementLabelSettings.of(kind).empty();
}

bool RvcDbSubassembly::hasAnyElementLabelSettings() const {
    using enum ElementKind;
    return hasElementLabelSettings(point) || hasElementLabelSettings(link) || hasElementLabelSettings(shape);
}

void RvcDbSubassembly::clearElementLabelSettings(ElementKind kind) {
    assertWriteEnabled();
    changed(Change::state);
    recordGraphicsModified();
    imp().elementLabelSettings.of(kind).clear();
}

void RvcDbSubassembly::clearAllElementLabelSettings() {
    for (const ElementKind kind : elementKinds)
        clearElementLabelSettings(kind);
}

// ---- Single labels, by their markers

bool RvcDbSubassembly::isLabelMarker(int64_t marker) const {
    assertReadEnabled();
    return imp().labelAt(marker);
}

bool RvcDbSubassembly::hasLabelOverride(int64_t marker) const {
    assertReadEnabled();
    const ElementLabel* label = imp().labelAt(marker);
    return label && imp().ownSettingsOf(*label);
}

Crvx::ErrorStatus RvcDbSubassembly::getLabelData(int64_t marker, RvcLabel& settings) const {
    assertReadEnabled();
    const ElementLabel* label = imp().labelAt(marker);
    if (!label) return Crvx::eNotFound;
    // Without a label the caller's settings stay untouched. With one, the kind is set afterwards
    // because the fallback is shared by labels of different kinds.
    settings = imp().settingsOf(*label);
    settings.setLabelKind(labelKindOf(label->kind));
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSubassembly::setLabelData(int64_t marker, const RvcLabel& settings) {
    const ElementLabel* label = imp().labelAt(marker);
    if (!label) return Crvx::eNotFound;
    // Compared with the settings in effect, own or general. Equal ones return before write access
    // is needed, and a label without own settings does not get an entry.
    if (settings == imp().settingsOf(*label)) return Crvx::eOk;
    assertWriteEnabled();
    changed(Change::state); // no corridor is built from it
    recordGraphicsModified();
    imp().setSettingsOf(*label, settings);
    return Crvx::eOk;
}

bool RvcDbSubassembly::resetLabel(int64_t marker) {
    // True also if there was nothing to reset, which includes a marker that belongs to no label.
    return !hasLabelOverride(marker) || setLabelData(marker, imp().labelSettings) == Crvx::eOk;
}

std::optional<CxGePoint3d> RvcDbSubassembly::labelPlaceAt(int64_t marker) const {
    assertReadEnabled();
    const ElementLabel* label = imp().labelAt(marker);
    // The attribute carries the id of what is wanted, and getAttributeOfLabel() fills in the
    // value. The result is empty if there is no label or no place.
    RvcAttribute place(attr::labelPlace);
    return label && getAttributeOfLabel(*label, place) ? place.get<CxGePoint3d>() : std::nullopt;
}

// ---- Elements that get other numbers

void RvcImpSubassembly::renumberLabelSettings(const NewLabelKey& newKeyOf) {
    for (const ElementKind kind : elementKinds) {
        OwnLabelSettings& all = elementLabelSettings.of(kind);
        // The map is emptied first and refilled from the old entries, so new keys cannot be
        // mistaken for old ones that are still to be handled. Entries without a new key are
        // dropped.
        for (auto& [key, settings] : std::exchange(all, {}))
            if (const auto newKey = newKeyOf(kind, key)) {
                // An entry that moves to a key wins over one that stays there, whichever comes
                // first. If 3 becomes 2 while 2 stays 2, the settings of 3 end up at 2.
                if (*newKey == key)
                    all.try_emplace(key, settings);
                else
                    all.insert_or_assign(*newKey, settings);
            }
    }
}

namespace {

/// Calls the function with the elements of one kind in both records.
template <class Ask>
auto withElements(ElementKind kind, const RvcSubassemblyData& before, const RvcSubassemblyData& after, Ask ask) {
    // The three lists have different element types, so the function has to be generic and return
    // the same type for each.
    switch (kind) {
    case ElementKind::point: return ask(before.points(), after.points());
    case ElementKind::link: return ask(before.links(), after.links());
    case ElementKind::shape: break;
    }
    return ask(before.shapes(), after.shapes());
}

bool isLabelledAs(const RvcSubassemblyElementData& element, const std::string& code) {
    // A key without a code belongs to an element without codes.
    return code.empty() ? element.codes.empty() : element.codes.contains(code);
}

} // namespace

void RvcImpSubassembly::keepLabelSettings(const RvcSubassemblyData& before) {
    // Follows an element by its code and its rank among the elements with that code. Say the key
    // has index 4 and the code stood at 1 and 4: one element comes before it, so count is 1. If
    // the code now stands at 0 and 3, the first match lowers count to 0 and the second gives 3.
    renumberLabelSettings([&](ElementKind kind, ElementLabelKey key) -> std::optional<ElementLabelKey> {
        const auto numberNow = [&](const auto& old, const auto& now) {
            const auto isSame = [&](const auto& element) { return isLabelledAs(element, key.code); };
            // The index is kept if it lies beyond the old layout or the element there did not have
            // the code.
            if (key.index >= old.size() || !isSame(old[key.index])) return key.index;
            auto count = std::count_if(old.begin(), old.begin() + key.index, isSame);
            for (uint32_t i = 0; i < now.size(); ++i)
                if (isSame(now[i]) && count-- == 0) return i;
            return key.index; // it may come again
        };
        key.index = withElements(kind, before, layoutData, numberNow);
        return key;
    });
}

// With own label settings the function runs twice, first on a numbered copy and then on the
// layout. It must remove the same elements both times, so it may not depend on flags or on state
// that it changes itself.
bool RvcDbSubassembly::removeElements(const std::function<bool(RvcSubassemblyData&)>& remove) {
    RvcSubassemblyData& layout = changeLayout();
    if (!hasAnyElementLabelSettings()) return remove(layout);

    // In this copy the flags of each element say which number it had
    RvcSubassemblyData numbered = layout;
    for (uint32_t i = 0; i < numbered.pointCount(); ++i)
        numbered.point(i)->flags = i;
    for (uint32_t i = 0; i < numbered.linkCount(); ++i)
        numbered.link(i)->flags = i;
    for (uint32_t i = 0; i < numbered.shapeCount(); ++i)
        numbered.shape(i)->flags = i;
    remove(numbered);
    // A segment survives if its two end points are still neighbours in the link. If a link over
    // the points 4, 5, 6 loses point 4, segment 1 becomes segment 0 and the settings of the old
    // segment 0 are dropped. Point indices may have shifted in the copy, so the points are
    // compared by the old numbers in their flags.
    const auto segmentNow = [&](const Link& old, const Link& now, uint32_t segment) -> std::optional<uint32_t> {
        const auto number = [&](size_t place) { return numbered.point(now.pointIndices[place])->flags; };
        for (uint32_t i = 0; segment + 1 < old.pointIndices.size() && i + 1 < now.pointIndices.size(); ++i)
            if (number(i) == old.pointIndices[segment] && number(i + 1) == old.pointIndices[segment + 1]) return i;
        return {};
    };
    imp().renumberLabelSettings([&](ElementKind kind, ElementLabelKey key) -> std::optional<ElementLabelKey> {
        const uint32_t old = key.index;
        // An element whose old number is no longer among the flags has been removed, and its
        // settings go with it.
        key.index = withElements(kind, layout, numbered, [&](const auto&, const auto& left) -> uint32_t {
            const auto found = std::ranges::find(left, old, [](const auto& element) { return element.flags; });
            return found == left.end() ? noIndex : found - left.begin();
        });
        if (key.index == noIndex) return {};
        if (kind == ElementKind::link) {
            const auto segment = segmentNow(*std::as_const(layout).link(old), numbered.links()[key.index], key.segment);
            if (!segment) return {};
            key.segment = *segment;
        }
        return key;
    });
    // The layout itself changes last, because the renumbering above still reads the old links from
    // it.
    return remove(layout);
}
