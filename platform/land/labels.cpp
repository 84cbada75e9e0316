#include "platform/land/labels.h"

#include "platform/base/name_templates.h"
#include "platform/framework/relations.h"
#include "platform/land/entity.h"

void RvcImpLabeling::collectReferences(ReferenceCollector& references) const {
    RvcImpEnt::collectReferences(references);
    references.add(labelStyle);
}

void RvcImpLabeling::fields(FieldList& file) {
    RvcImpEnt::fields(file);
    file.hardPointer(labelStyle);
    file.value(labelKind);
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
    updateLabel();
}

void RvcImpFeatureLabel::collectReferences(ReferenceCollector& references) const {
    RvcImpLabel::collectReferences(references);
    references.add(feature);
}

void RvcImpFeatureLabel::fields(FieldList& file) {
    RvcImpLabel::fields(file);
    file.softPointer(feature);
}

CxDbObjectId RvcDbFeatureLabel::featureId() const {
    assertReadEnabled();
    return imp().feature;
}

void RvcDbFeatureLabel::setFeatureId(CxDbObjectId feature) {
    storeField(*this, imp().feature, feature, Change::settings);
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

void RvcImpSectionLabeling::collectReferences(ReferenceCollector& references) const {
    RvcImpLabeling::collectReferences(references);
    references.add(section);
    references.add(view);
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
}

CxDbObjectIdArray labelsOf(CxDbObjectId labelled, const CxRxClass* labels) {
    return dependentsOf(labelled, labels ? labels : desc<RvcDbLabeling>());
}
