/*
 * Stores, moves and draws labels, single ones as well as the group of a section. Setters store a
 * field and have the label drawn anew; drawing then opens the labelled object, asks it for the
 * place of an anchor and lets the style draw, which reads its values through LabelAnswers. A
 * single label keeps its dragging as an offset attribute of its own. A group keeps a list of edits
 * found by anchor, while callers pick its labels by a marker that counts the anchors from 1. The
 * last functions keep the display filter and the label classes of applications in global state.
 */
#include "platform/labels/label.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/reset.h"
#include "platform/entities/land_entity.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/labels/label_layout.h"
#include "platform/labels/label_place.h"
#include "platform/labels/text_note.h"
#include "platform/settings/name_templates.h"
#include "platform/styles/style_audit.h"

#include <algorithm>
#include <list>
#include <map>

namespace {

struct LabelTypes {
    // The transparent comparison lets labelTypesOf look up a string_view without building a string
    // first. The classes of an application stay in the order of registration.
    std::map<std::string, std::vector<const CxRxClass*>, std::less<>> byApplication;
};

/// What a style asks about the label of an object: its place is the label's own matter, the rest that of the object.
class LabelAnswers : public IRvcAttributeBin {
public:
    // Only the placement is copied. Label, object, anchor and settings are held by reference, so
    // they must outlive this object and stay where they are until the style has drawn.
    const RvcDbLabeling& label;
    const IRvcAttributeBin& feature;
    const RvcFeatureAnchorDefinition& anchor;
    const RvcAttributeBucket& settings;
    AnchorPlacement placement;
    CxGeVector3d fromAnchor = {}; // to where the label of a group stands

    LabelAnswers(const RvcDbLabeling& label, const IRvcAttributeBin& feature, const RvcFeatureAnchorDefinition& anchor,
                 const RvcAttributeBucket& settings, const AnchorPlacement& placement)
        : label(label),
          feature(feature),
          anchor(anchor),
          settings(settings),
          placement(placement) {}

    // The order decides who answers: first the direction and the group points known here, then
    // LabelPlace with the settings of this label, and last the labelled object. A question reaches
    // the object only when the label has no answer of its own.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const override {
        switch (attribute.id()) {
        case attr::labelDirection: return attribute.set(placement.direction) == Crvx::eOk;
        case attr::groupAnchor: return answerDraggedPlace(placement.point, attribute);
        case attr::groupPlace: return answerDraggedPlace(placement.point + fromAnchor, attribute);
        }
        if (LabelPlace::at(placement.point).getAttribute(attribute, settings)) return true;
        // The context is copied because the caller's is const. The anchor goes along as the one
        // asking, so the object can tell which of its places is meant.
        RvcAttributeContext question = context;
        question.marker.reset(); // that of the label means nothing to its object
        question.asking = &anchor;
        return feature.getAttribute(attribute, question);
    }
    CxDbDatabase* attributeDatabase() const override { return label.database(); }

private:
    /// Answers the place of what belongs to a point, after users have dragged it.
    bool answerDraggedPlace(const CxGePoint3d& point, RvcAttribute& attribute) const {
        RvcAttribute place(attr::labelAnchor);
        // The result is not needed: if no place is set, the attribute stays empty and the point
        // itself becomes the answer.
        LabelPlace::at(point).getAttribute(place, settings);
        return attribute.set(place.get<CxGePoint3d>().value_or(point)) == Crvx::eOk;
    }
};

} // namespace

void RvcImpLabeling::collectReferences(ReferenceCollector& references) const {
    RvcImpEnt::collectReferences(references);
    references.add(labelStyle);
}

void RvcImpLabeling::fields(FieldList& file) {
    RvcImpEnt::fields(file);
    file.hardPointer(labelStyle);
    file.value(labelKind);
}

Crvx::ErrorStatus RvcImpLabeling::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcImpEnt::audit(info));
    // A null style is passed over, so a label without a style is not reported here. The kind of
    // the label decides which kind of style is accepted.
    if (entity() && !labelStyle.isNull()) checkStyle(audit, *entity(), labelStyle, styles::label(labelKind));
    return audit.result();
}

CxDbObjectId RvcDbLabeling::labelStyle() const {
    assertReadEnabled();
    return imp().labelStyle;
}

void RvcDbLabeling::setLabelStyle(CxDbObjectId style) { storeField(*this, imp().labelStyle, style, Change::settings); }

uint32_t RvcDbLabeling::labelKind() const {
    assertReadEnabled();
    return imp().labelKind;
}

void RvcDbLabeling::setLabelKind(uint32_t kind) { storeField(*this, imp().labelKind, kind, Change::settings); }

void RvcDbLabeling::onRelated(const RelatedChange& change) {
    RvcDbBridgeImpl::onRelated(change);
    // Nothing is computed here. The label stores no copy of what the other object says, so drawing
    // it anew is enough to pick up the change.
    updateLabel();
}

Crvx::ErrorStatus RvcDbLabeling::subGetGeomExtents(CxDbExtents& extents) const {
    // The label is drawn into a recording by the same drawLabels that shows it, so the box cannot
    // differ from a second calculation kept elsewhere. A class that draws nothing gives
    // eNoExtents.
    Recording recording;
    const DrawContext out(recording);
    TesStreamCxGi stream(&out);
    drawLabels(stream);
    extents.addExt(extentsOf(recording.picture));
    return recording.picture.empty() ? Crvx::eNoExtents : Crvx::eOk;
}

std::optional<CxGePoint3d> RvcDbLabel::draggedPlace() const {
    const auto place = placement();
    if (!place) return {};
    return place->point + valueOf(*this, attr::dragOffset, CxGeVector3d());
}

void RvcDbLabel::drag(const CxGeVector3d& offset) {
    RvcAttribute dragged(attr::dragOffset); // without a value the label is where it belongs
    // The new offset is joined to the one already stored. If the total is zero, the attribute is
    // stored without a value, and draggedPlace then falls back to the zero vector.
    if (const auto all = draggedFurther(valueOf(*this, attr::dragOffset, CxGeVector3d()), offset); !all.isZero())
        dragged.set(all);
    imp().setAttributeValue(std::move(dragged));
    updateLabel();
}

Crvx::ErrorStatus RvcDbLabel::subGetGripPoints(const GripRequest&, std::vector<Grip>& grips) const {
    const auto place = draggedPlace();
    if (!place) return Crvx::eInvalidInput;
    grips.push_back({*place, {}});
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbLabel::subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) {
    if (!grips.empty() && !offset.isZero()) drag(offset);
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbLabel::subTransformBy(const CxGeMatrix3d& transform) {
    // Only the place is transformed, and the difference is kept as dragging; the text itself is
    // not turned. With a quarter turn about the origin, a label at (3,0,0) goes to (0,3,0) and is
    // dragged by (-3,3,0). A label without a place is left as it is.
    if (const auto place = draggedPlace()) drag(transform * *place - *place);
    return Crvx::eOk;
}

void RvcImpFeatureLabel::collectReferences(ReferenceCollector& references) const {
    RvcImpLabel::collectReferences(references);
    references.add(feature);
}

void RvcImpFeatureLabel::fields(FieldList& file) {
    RvcImpLabel::fields(file);
    file.softPointer(feature);
    file.value(anchor);
}

CxDbObjectId RvcDbFeatureLabel::featureId() const {
    assertReadEnabled();
    return imp().feature;
}

void RvcDbFeatureLabel::setFeatureId(CxDbObjectId feature) {
    storeField(*this, imp().feature, feature, Change::settings);
}

void RvcDbFeatureLabel::setAnchor(RvcFeatureAnchorDefinition anchor) {
    storeField(*this, imp().anchor, std::move(anchor), Change::settings);
    updateLabel();
}

std::optional<AnchorPlacement> RvcDbFeatureLabel::placement() const {
    const auto feature = open<RvcDbEntity>(featureId(), Access::read);
    // An object that cannot be opened gives no placement, and the label is then neither drawn nor
    // given a grip.
    return feature ? feature->getAnchorPlacement(imp().anchor) : std::nullopt;
}

void RvcDbFeatureLabel::drawLabels(TesStreamCxGi& out) const {
    const auto feature = open<RvcDbEntity>(featureId(), Access::read);
    const auto style = open<RvcDbLabelStyle>(labelStyle(), Access::read);
    const auto place = placement();
    // The object and the style stay open in these locals until the style has drawn, as the answers
    // refer to the object.
    if (!feature || !style || !place) return;
    const LabelAnswers answers(*this, *feature, imp().anchor, imp().attributes(), *place);
    style->draw(out, answers, drawingScale(out), 0);
}

Crvx::ErrorStatus RvcDbFeatureLabel::subTransformBy(const CxGeMatrix3d& transform) {
    // The place comes from the object, which has been moved already. If both move by 10, dragging
    // the label as well would put it 20 away from where it was.
    return movesAlong() ? Crvx::eOk : RvcDbBridgeImpl::subTransformBy(transform);
}

bool RvcDbFeatureLabel::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    switch (attribute.id()) {
    case attr::featureLabelStyle: return attribute.set(labelStyle()) == Crvx::eOk;
    case attr::labelledName: return attribute.set(nameOf(featureId())) == Crvx::eOk;
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

bool RvcDbFeatureLabel::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    if (attribute.id() != attr::featureLabelStyle) return RvcDbBridgeImpl::setAttribute(attribute, context);
    const CxDbObjectId style = attribute.get<CxDbObjectId>().value_or(CxDbObjectId());
    // Whether the id is alive is asked first, before its class. A style that fails either test is
    // refused, and the label keeps the one it has.
    if (!style.isAlive() || !style.runtimeClass()->derivesFrom(desc<RvcDbLabelStyle>())) return false;
    setLabelStyle(style);
    return true;
}

bool RvcDbFeatureLabel::getFeatureName(std::string& name) const {
    name = nameOf(featureId());
    return !name.empty();
}

void RvcImpNoteLabel::fields(FieldList& file) {
    RvcImpLabel::fields(file);
    file.value(text);
    file.value(position);
}

void RvcDbNoteLabel::setNote(std::string text, const CxGePoint3d& position) {
    storeField(*this, imp().text, std::move(text));
    storeField(*this, imp().position, position);
    updateLabel();
}

std::optional<AnchorPlacement> RvcDbNoteLabel::placement() const {
    assertReadEnabled();
    return AnchorPlacement{imp().position};
}

void RvcDbNoteLabel::drawLabels(TesStreamCxGi& out) const {
    // The place is used without a check because placement of this class always gives one. A
    // derived class whose placement can be empty must draw for itself.
    if (valueOf(*this, attr::labelVisible, true)) TesTextItem{imp().text, *draggedPlace()}.draw(out);
}

void RvcImpSectionLabeling::collectReferences(ReferenceCollector& references) const {
    RvcImpLabeling::collectReferences(references);
    references.add(section);
    references.add(view);
    for (const Edited& label : edited)
        references.add(label.style);
}

double RvcImpSectionLabeling::distanceAbove(const RvcLabel& settings) const {
    const RvcAttribute *mode = settings.find(attr::placeMode), *distance = settings.find(attr::placeDistance);
    // A label without a mode of its own follows the group: if that stands above at distance 4, the
    // result is 4, and in any other mode 0. A label that is itself set to above uses only its own
    // distance, so 6 gives 6 and a missing one gives 0, not that of the group.
    const int32_t own = mode ? mode->get<int32_t>().value_or(asGroup) : asGroup;
    if (own == asGroup) return placeMode == above ? placeDistance : 0;
    return own == above && distance ? distance->get<double>().value_or(0) : 0;
}

void RvcImpSectionLabeling::Edited::fields(FieldList& file) {
    file.value(anchor);
    file.hardPointer(style);
    file.value(settings);
}

void RvcImpSectionLabeling::fields(FieldList& file) {
    RvcImpLabeling::fields(file);
    file.value(section);
    file.value(view);
    file.optional(lowOffset);
    file.optional(highOffset);
    file.value(spacing);
    file.value(placeDistance);
    file.value(placeMode);
    file.list(edited);
}

void RvcDbSectionLabeling::setSection(const TesObjectReference& section, const TesObjectReference& view) {
    storeField(*this, imp().section, section, Change::settings);
    storeField(*this, imp().view, view, Change::settings);
    updateLabel();
}

std::vector<RvcFeatureAnchorDefinition> RvcDbSectionLabeling::anchors() const {
    assertReadEnabled();
    std::vector<RvcFeatureAnchorDefinition> all;
    imp().anchors(all);
    return all;
}

const RvcImpSectionLabeling::Edited* RvcDbSectionLabeling::editedAt(const RvcFeatureAnchorDefinition& anchor) const {
    assertReadEnabled();
    // The pointer returned leads into the vector of edits, so it holds only until an edit is added
    // or erased.
    const auto found = std::ranges::find(imp().edited, anchor, &RvcImpSectionLabeling::Edited::anchor);
    return found == imp().edited.end() ? nullptr : &*found;
}

RvcImpSectionLabeling::Edited& RvcDbSectionLabeling::editAt(const RvcFeatureAnchorDefinition& anchor) {
    assertWriteEnabled();
    // The label is marked for drawing here, so that callers can write to the entry without doing
    // so themselves. An anchor without an entry gets an empty one, which means that merely asking
    // for it counts as an override.
    updateLabel();
    if (const auto* edited = editedAt(anchor)) return const_cast<RvcImpSectionLabeling::Edited&>(*edited);
    return imp().edited.emplace_back(RvcImpSectionLabeling::Edited{anchor});
}

CxDbObjectId RvcDbSectionLabeling::labelStyleOf(const RvcFeatureAnchorDefinition& anchor) const {
    const auto* edited = editedAt(anchor);
    return edited && !edited->style.isNull() ? edited->style : labelStyle();
}

void RvcDbSectionLabeling::setLabelStyleOf(const RvcFeatureAnchorDefinition& anchor, CxDbObjectId style) {
    editAt(anchor).style = style;
}

// ---- Picked labels of a group

RvcLabel unchangedLabel(uint32_t labelKind) {
    // These values are both the start for getLabelData and the measure by which setLabelData
    // decides that an edit can go. A null style stands for that of the group.
    RvcLabel label(labelKind);
    label.set({attr::labelStyle, CxDbObjectId()});
    label.set({attr::labelPinned, false});
    label.set({attr::labelFlipped, false});
    label.set({attr::labelVisible, true});
    label.set({attr::dragOffset, CxGeVector3d()});
    return label;
}

std::optional<RvcFeatureAnchorDefinition> RvcDbSectionLabeling::anchorAt(int64_t marker) const {
    const auto all = anchors();
    // With three anchors, marker 1 gives all[0] and marker 3 gives all[2], while 0 and 4 give
    // none. The anchors are asked for anew each time, so a marker may come to mean another label
    // when they change; an edit stays with its anchor.
    return marker >= 1 && marker <= std::ssize(all) ? std::optional(all[marker - 1]) : std::nullopt;
}

bool RvcDbSectionLabeling::hasLabelOverride(int64_t marker) const {
    const auto anchor = anchorAt(marker);
    return anchor && editedAt(*anchor);
}

Crvx::ErrorStatus RvcDbSectionLabeling::getLabelData(int64_t marker, RvcLabel& label) const {
    const auto anchor = anchorAt(marker);
    if (!anchor) return Crvx::eNotFound;
    label = unchangedLabel(labelKind());
    if (const auto* edited = editedAt(*anchor)) {
        for (const RvcAttribute& setting : edited->settings.values())
            label.set(setting);
        // The style comes last because it is kept apart from the settings, which setLabelData has
        // stripped of it.
        label.set({attr::labelStyle, edited->style});
    }
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSectionLabeling::setLabelData(int64_t marker, const RvcLabel& label) {
    const auto anchor = anchorAt(marker);
    if (!anchor) return Crvx::eNotFound;
    auto& edited = editAt(*anchor);
    edited.settings = label;
    // The style moves to a field of its own, where collectReferences and the hard pointer in
    // fields can find it.
    edited.settings.remove(attr::labelStyle);
    const RvcAttribute* style = label.find(attr::labelStyle);
    edited.style = style ? style->get<CxDbObjectId>().value_or(CxDbObjectId()) : CxDbObjectId();
    // An edit that says nothing new is dropped, so hasLabelOverride turns false again; resetLabel
    // relies on this. The reference to the entry must not be used after the erasure.
    if (label == unchangedLabel(labelKind()))
        std::erase_if(imp().edited, [&](const auto& each) { return each.anchor == *anchor; });
    return Crvx::eOk;
}

bool RvcDbSectionLabeling::resetLabel(int64_t marker) {
    return setLabelData(marker, unchangedLabel(labelKind())) == Crvx::eOk;
}

std::optional<CxGePoint3d> RvcDbSectionLabeling::labelPlaceAt(int64_t marker) const {
    const auto anchor = anchorAt(marker);
    const auto section = open<RvcDbEntity>(imp().section.id(), Access::read);
    const auto place = anchor && section ? section->getAnchorPlacement(*anchor) : std::nullopt;
    if (!place) return {};
    RvcAttribute dragged(attr::dragOffset);
    getLabelAttribute(marker, dragged);
    return place->point + dragged.get<CxGeVector3d>().value_or(CxGeVector3d());
}

Crvx::ErrorStatus RvcDbSectionLabeling::subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const {
    return appendLabelGrips(grips) ? Crvx::eOk : RvcDbBridgeImpl::subGetGripPoints(request, grips);
}

Crvx::ErrorStatus RvcDbSectionLabeling::subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) {
    if (!offset.isZero()) dragLabels(grips, offset);
    return Crvx::eOk;
}

void RvcDbSectionLabeling::drawLabels(TesStreamCxGi& out) const {
    const auto section = open<RvcDbEntity>(imp().section.id(), Access::read);
    if (!section) return;
    const double scale = drawingScale(out);
    const RvcLabel unchanged;
    const std::vector<RvcFeatureAnchorDefinition> all = anchors();
    // A list, since the waiting labels keep pointers to these answers: a growing vector would move
    // its elements and leave the pointers dangling.
    std::list<LabelAnswers> answers;
    std::vector<WaitingLabel> labels;
    for (int64_t marker = 0; const RvcFeatureAnchorDefinition& anchor : all) {
        // Counted before anything is skipped, so that a label that cannot be drawn still uses up
        // its number and the markers agree with anchorAt.
        ++marker;
        const auto place = section->getAnchorPlacement(anchor);
        auto style = open<RvcDbLabelStyle>(labelStyleOf(anchor), Access::read);
        if (!place || !style) continue;
        const auto* edited = editedAt(anchor);
        const RvcLabel& settings = edited ? edited->settings : unchanged;
        LabelAnswers& label = answers.emplace_back(*this, *section, anchor, settings, *place);
        // The distance is measured on paper and the scale turns it into drawing units: 4 at a
        // scale of 50 puts the label 200 above its point.
        label.fromAnchor = {0, imp().distanceAbove(settings) * scale, 0};
        labels.push_back({std::move(style), &label, marker});
    }
    // Placing waits until all labels are collected, because they can give way to one another only
    // when the whole group is known.
    for (const PlacedLabel& each : placeLabels(out, std::move(labels), scale, GiveWay::sideways, nullptr))
        each.draw(out, scale);
}

int RvcDbViewLabeling::prepare(TesDispRepTData&, RvcDbLabeling& label) { return isVisible(label) ? ready : notShown; }

void RvcDbViewLabeling::drawPrepared(TesDispRepTData& data, RvcDbLabeling& label) { label.drawLabels(*data.stream); }

CxDbObjectIdArray labelsOf(CxDbObjectId labelled, const CxRxClass* labels) {
    return dependentsOf(labelled, labels ? labels : desc<RvcDbLabeling>());
}

std::function<std::optional<DisplayFilter>(CxDbDatabase&)>& displayFilter() {
    // A type of its own gives the function its own entry in the global state. The reference
    // returned is what a user interface assigns to.
    struct Filter {
        std::function<std::optional<DisplayFilter>(CxDbDatabase&)> ask;
    };
    return globalState<Filter>().ask;
}

void registerLabelType(std::string_view application, const CxRxClass* labels) {
    // The first class of an application creates its list. Duplicates are not looked for, so a
    // class registered twice is listed twice.
    globalState<LabelTypes>().byApplication[std::string(application)].push_back(labels);
}

void withdrawLabelTypes(std::string_view application) {
    globalState<LabelTypes>().byApplication.erase(std::string(application));
}

std::vector<const CxRxClass*> labelTypesOf(std::string_view application) {
    const auto& all = globalState<LabelTypes>().byApplication;
    const auto found = all.find(application);
    // The list is returned as a copy, so it remains usable after withdrawLabelTypes. An unknown
    // application gives an empty one.
    return found == all.end() ? std::vector<const CxRxClass*>() : found->second;
}
