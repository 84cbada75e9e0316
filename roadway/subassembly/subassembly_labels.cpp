// Labels of the points, links and shapes of a subassembly: what they say, where they stand, and what users have changed
// on single ones.
#include "platform/base/attribute_ids.h"
#include "platform/base/settings.h"
#include "platform/framework/subentity_services.h"
#include "platform/framework/texts.h"
#include "platform/host/rx/services.h"
#include "platform/math/polygon.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>
#include <cmath>

using LabelKey = RvcImpSubassembly::LabelKey;

// ---- What was drawn

int64_t RvcImpSubassembly::addLabelMarker(int64_t viewKey, ElementLabel label) {
    if (viewKey == noViewKey) return 0;
    const uint32_t index = label.index;
    return markers.add(viewKey, {.kind = GS_MARKER_INFO::label, .index = index, .labelled = std::move(label)});
}

const ElementLabel* RvcImpSubassembly::labelAt(int64_t marker) const {
    const GS_MARKER_INFO* drawn = markers.find(marker);
    return drawn && drawn->kind == GS_MARKER_INFO::label ? &drawn->labelled : nullptr;
}

// ---- What labels say

namespace {

/// In the words of the drawing.
std::string sideWord(double offset, CxDbDatabase* drawing) {
    if (std::abs(offset) <= CxGeContext::gTol.equalPoint) return {};
    const bool isLeft = offset < 0;
    const auto words = open<RvcDbSettings>(classSettings(drawing, desc<RvcDbEntity>(), false), Access::read);
    const std::string word = words ? valueOf(*words, isLeft ? attr::leftWord : attr::rightWord, "") : "";
    constexpr int32_t left = 20739, right = 21023;
    return word.empty() ? resourceText("RvcvBase130", isLeft ? left : right) : word;
}

} // namespace

bool RvcDbSubassembly::getAttributeOfLabel(const ElementLabel& label, RvcAttribute& attribute) const {
    assertReadEnabled();
    const auto is = [&](auto value) { return attribute.set(std::move(value)) == Crvx::eOk; };
    const bool isPoint = label.kind == ElementKind::point, isLink = label.kind == ElementKind::link;
    const bool isShape = label.kind == ElementKind::shape;
    const CxGeVector3d run = label.end - label.start;
    const auto start = [&] { return label.start - labelOrigin(); };
    const auto end = [&] { return label.end - labelOrigin(); };
    const auto description = [&] { return codeDescription(codeSetStyleId(), label.kind, label.code); };
    switch (attribute.id()) {
    case attr::pointCode: return isPoint && is(label.code);
    case attr::pointCodeDescription: return isPoint && is(description());
    case attr::pointOffset: return isPoint && is(start().x);
    case attr::pointOffsetSide: return isPoint && is(sideWord(start().x, database()));
    case attr::pointElevation: return isPoint && is(start().y);
    case attr::pointDistance: return isPoint && is(start().length());

    case attr::linkCode: return isLink && is(label.code);
    case attr::linkCodeDescription: return isLink && is(description());
    case attr::linkLength: return isLink && is(std::abs(run.x));
    case attr::linkSlopeLength: return isLink && is(run.length());
    case attr::linkGrade: return isLink && is(labelledGrade(run.x, run.y));
    case attr::linkStartOffset: return isLink && is(start().x);
    case attr::linkStartSide: return isLink && is(sideWord(start().x, database()));
    case attr::linkStartElevation: return isLink && is(start().y);
    case attr::linkEndOffset: return isLink && is(end().x);
    case attr::linkEndSide: return isLink && is(sideWord(end().x, database()));
    case attr::linkEndElevation: return isLink && is(end().y);
    case attr::linkElevationChange: return isLink && is(run.y);

    case attr::shapeCode: return isShape && is(label.code);
    case attr::shapeCodeDescription: return isShape && is(description());
    case attr::shapeArea: return isShape && is(RvcGeUtils::polygonArea(label.outline, true));
    }
    return label.place().getAttribute(attribute, imp().settingsOf(label));
}

// ---- Settings

namespace {
LabelKey keyOf(const ElementLabel& label) { return {label.index, label.segment, label.code}; }
} // namespace

const RvcLabel* RvcImpSubassembly::ownSettingsOf(const ElementLabel& label) const {
    const LabelSettings* all = elementLabelSettings(label.kind);
    const auto found = all->find(keyOf(label));
    return found == all->end() ? nullptr : &found->second;
}

const RvcLabel& RvcImpSubassembly::settingsOf(const ElementLabel& label) const {
    const RvcLabel* own = ownSettingsOf(label);
    return own ? *own : labelSettings;
}

void RvcImpSubassembly::setSettingsOf(const ElementLabel& label, RvcLabel settings) {
    settings.setLabelKind(labelKindOf(label.kind));
    setLabelSettings(*elementLabelSettings(label.kind), keyOf(label), std::move(settings), labelSettings);
}

RvcImpSubassembly::LabelSettings* RvcImpSubassembly::elementLabelSettings(ElementKind kind) {
    switch (kind) {
    case ElementKind::point: return &pointLabelSettings;
    case ElementKind::link: return &linkLabelSettings;
    case ElementKind::shape: return &shapeLabelSettings;
    }
    return nullptr;
}

const RvcImpSubassembly::LabelSettings* RvcImpSubassembly::elementLabelSettings(ElementKind kind) const {
    return const_cast<RvcImpSubassembly*>(this)->elementLabelSettings(kind);
}

bool RvcDbSubassembly::hasElementLabelSettings(ElementKind kind) const {
    assertReadEnabled();
    const RvcImpSubassembly::LabelSettings* settings = imp().elementLabelSettings(kind);
    return settings && !settings->empty();
}

bool RvcDbSubassembly::hasAnyElementLabelSettings() const {
    using enum ElementKind;
    return hasElementLabelSettings(point) || hasElementLabelSettings(link) || hasElementLabelSettings(shape);
}

void RvcDbSubassembly::clearElementLabelSettings(ElementKind kind) {
    assertWriteEnabled();
    changed(Change::state);
    recordGraphicsModified();
    if (RvcImpSubassembly::LabelSettings* settings = imp().elementLabelSettings(kind)) settings->clear();
}

void RvcDbSubassembly::clearAllElementLabelSettings() {
    for (const ElementKind kind : {ElementKind::point, ElementKind::link, ElementKind::shape})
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
    settings = imp().settingsOf(*label);
    settings.setLabelKind(labelKindOf(label->kind));
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSubassembly::setLabelData(int64_t marker, const RvcLabel& settings) {
    const ElementLabel* label = imp().labelAt(marker);
    if (!label) return Crvx::eNotFound;
    if (settings == imp().settingsOf(*label)) return Crvx::eOk;
    assertWriteEnabled();
    changed(Change::state); // no corridor is built from it
    recordGraphicsModified();
    imp().setSettingsOf(*label, settings);
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSubassembly::getLabelAttribute(int64_t marker, RvcAttribute& attribute) const {
    RvcLabel settings;
    if (const auto status = getLabelData(marker, settings)) return status;
    const RvcAttribute* setting = settings.find(attribute.id());
    if (!setting) return Crvx::eNotFound;
    attribute = *setting;
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSubassembly::setLabelAttribute(int64_t marker, const RvcAttribute& attribute) {
    RvcLabel settings;
    if (const auto status = getLabelData(marker, settings)) return status;
    settings.set(attribute);
    return setLabelData(marker, settings);
}

bool RvcDbSubassembly::toggleLabelFlag(int64_t marker) {
    RvcAttribute flipped(attr::labelFlipped);
    if (getLabelAttribute(marker, flipped)) return false;
    const bool isFlipped = !flipped.get<bool>().value_or(false);
    return setLabelAttribute(marker, {attr::labelFlipped, isFlipped}) == Crvx::eOk && isFlipped;
}

bool RvcDbSubassembly::resetLabel(int64_t marker) {
    return !hasLabelOverride(marker) || setLabelData(marker, imp().labelSettings) == Crvx::eOk;
}

std::vector<Grip> RvcDbSubassembly::gripsOfPickedLabels() const {
    assertReadEnabled();
    auto* services = service<RvcSubEntServices>();
    const auto* picked = services ? services->selection(objectId(), false) : nullptr;
    std::vector<Grip> grips;
    for (const int64_t marker : picked ? *picked : std::set<int64_t>()) {
        const ElementLabel* label = imp().labelAt(marker);
        RvcAttribute place(attr::labelPlace);
        if (!label || !getAttributeOfLabel(*label, place)) continue;
        auto data = std::make_shared<RvcDbGripData2>();
        data->appearance = RvcDbGripData::moves;
        data->marker = marker;
        grips.push_back({*place.get<CxGePoint3d>(), std::move(data)});
    }
    return grips;
}

void RvcDbSubassembly::dragLabel(int64_t marker, const CxGeVector3d& offset) {
    RvcAttribute dragged(attr::dragOffset);
    getLabelAttribute(marker, dragged);
    setLabelAttribute(marker, {attr::dragOffset, dragged.get<CxGeVector3d>().value_or(CxGeVector3d()) + offset});
}

// ---- Elements that get other numbers

void RvcImpSubassembly::renumberLabelSettings(const NewLabelKey& newKeyOf) {
    for (const ElementKind kind : {ElementKind::point, ElementKind::link, ElementKind::shape}) {
        LabelSettings& all = *elementLabelSettings(kind);
        for (auto& [key, settings] : std::exchange(all, {}))
            if (const auto newKey = newKeyOf(kind, key)) {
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
    switch (kind) {
    case ElementKind::point: return ask(before.points(), after.points());
    case ElementKind::link: return ask(before.links(), after.links());
    case ElementKind::shape: break;
    }
    return ask(before.shapes(), after.shapes());
}

bool isLabelledAs(const RvcSubassemblyElementData& element, const std::string& code) {
    return code.empty() ? element.codes.empty() : element.codes.contains(code);
}

} // namespace

void RvcImpSubassembly::keepLabelSettings(const RvcSubassemblyData& before) {
    renumberLabelSettings([&](ElementKind kind, LabelKey key) -> std::optional<LabelKey> {
        const auto numberNow = [&](const auto& old, const auto& now) {
            const auto isSame = [&](const auto& element) { return isLabelledAs(element, key.code); };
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
    const auto segmentNow = [&](const Link& old, const Link& now, uint32_t segment) -> std::optional<uint32_t> {
        const auto number = [&](size_t place) { return numbered.point(now.pointIndices[place])->flags; };
        for (uint32_t i = 0; segment + 1 < old.pointIndices.size() && i + 1 < now.pointIndices.size(); ++i)
            if (number(i) == old.pointIndices[segment] && number(i + 1) == old.pointIndices[segment + 1]) return i;
        return {};
    };
    imp().renumberLabelSettings([&](ElementKind kind, LabelKey key) -> std::optional<LabelKey> {
        const uint32_t old = key.index;
        key.index = withElements(kind, layout, numbered, [&](const auto&, const auto& left) -> uint32_t {
            const auto found = std::ranges::find(left, old, [](const auto& element) { return element.flags; });
            return found == left.end() ? noIndex : found - left.begin();
        });
        if (key.index == noIndex) return {};
        if (kind == ElementKind::link) {
            const auto segment =
                segmentNow(*std::as_const(layout).link(old), numbered.links()[key.index], key.secondIndex);
            if (!segment) return {};
            key.secondIndex = *segment;
        }
        return key;
    });
    return remove(layout);
}
