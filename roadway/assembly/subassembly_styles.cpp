// How a subassembly looks: its styles, which codes are shown, and whose changes it follows.
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/land_entity.h"
#include "platform/framework/reference_audit.h"
#include "platform/framework/relations.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/database.h"
#include "platform/styles/style.h"
#include "roadway/assembly/assembly.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/subassembly.h"

CxDbObjectId RvcDbSubassembly::styleId() const {
    assertReadEnabled();
    return imp().styleId;
}

Crvx::ErrorStatus RvcDbSubassembly::setStyleId(CxDbObjectId style) { return storeStyle(*this, imp().styleId, style); }

CxDbObjectId RvcDbSubassembly::codeSetStyleId() const {
    assertReadEnabled();
    return imp().codeSetStyleId;
}

Crvx::ErrorStatus RvcDbSubassembly::setCodeSetStyleId(CxDbObjectId style) {
    return storeStyle(*this, imp().codeSetStyleId, style);
}

bool RvcDbSubassembly::isCodeSwitchOn(ElementKind kind, std::string_view code) const {
    if (const auto assembly = open<RvcDbAssembly>(assemblyId(), Access::read))
        return assembly->isCodeVisible(kind, code);
    return imp().codeSwitches.isOn(kind, code);
}

void RvcDbSubassembly::setCodeSwitch(ElementKind kind, std::string_view code, bool on) {
    if (on == isCodeSwitchOn(kind, code)) return;
    assertWriteEnabled();
    imp().codeSwitches.set(kind, code, on);
}

bool RvcDbSubassembly::isDrawable() const {
    assertReadEnabled();
    return imp().drawable;
}

void RvcDbSubassembly::setDrawable(bool drawable) { storeField(*this, imp().drawable, drawable); }

bool RvcDbSubassembly::isRotatedForDisplay() const {
    assertReadEnabled();
    return imp().rotatedForDisplay;
}

void RvcDbSubassembly::setRotatedForDisplay(bool rotated) {
    assertWriteEnabled(false);
    imp().rotatedForDisplay = rotated;
}

// ---- Defaults and audit

void RvcImpSubassembly::setDatabaseDefaults() {
    if (entity()) layoutData.setSubassemblyId(entity()->objectId());
    if (!styleId.isNull() && !codeSetStyleId.isNull()) return;
    if (entity()) entity()->assertWriteEnabled();
    CxDbDatabase* drawing = database();
    if (styleId.isNull()) styleId = defaultStyle(styles::subassembly, drawing, true);
    if (codeSetStyleId.isNull()) codeSetStyleId = defaultStyle(styles::codeSet, drawing, true);
}

Crvx::ErrorStatus RvcImpSubassembly::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcImpGeo::audit(info));
    if (!entity()) return audit.result();
    const CxRxClass* codeSet = descriptorNamed(styles::codeSet.className);
    audit.check(codeSetStyleId, codeSet, [&] {
        entity()->assertWriteEnabled();
        const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
        codeSetStyleId = assembly ? assembly->getCodeSetStyleId() : CxDbObjectId();
        if (checkReference(codeSetStyleId, codeSet)) codeSetStyleId = defaultStyle(styles::codeSet, database(), true);
        return !codeSetStyleId.isNull();
    });
    return audit.result();
}

// ---- Changes of others

void RvcImpSubassembly::collectReferences(ReferenceCollector& references) const {
    RvcImpGeo::collectReferences(references);
    references.add(assemblyId);
    references.add(styleId);
    collectStyle(codeSetStyleId, references);
    for (const OwnLabelSettings& all : elementLabelSettings)
        collectLabelStyles(all, references);
}

void RvcDbSubassembly::onRelated(const RelatedChange& change) {
    RvcDbBridgeImpl::onRelated(change);
    if (change.source.isA()->derivesFrom(desc<RvcDbStyle>())) recordGraphicsModified();
    if (change.source.objectId() != imp().assemblyId) return;
    // Undo takes back what followed from a change too.
    if (change.source.isUndoing() || change.source.isCxDbObjectIdsInFlux()) return;

    if (change.kind == RelatedChange::Kind::erased) {
        if (const WriteAccess writing(*this); writing) erase();
    } else if (const auto* assembly = dynamic_cast<RvcDbAssembly*>(&change.source)) {
        const CxDbObjectId style = assembly->getCodeSetStyleId();
        if (style == imp().codeSetStyleId) return;
        if (const WriteAccess writing(*this); writing) setCodeSetStyleId(style);
    }
}
