// How a subassembly looks: its styles, and which codes are shown.
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/land_entity.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/styles/style.h"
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

void RvcImpSubassembly::setDatabaseDefaults() {
    if (entity()) layoutData.setSubassemblyId(entity()->objectId());
    if (!styleId.isNull() && !codeSetStyleId.isNull()) return;
    if (entity()) entity()->assertWriteEnabled();
    CxDbDatabase* drawing = database();
    if (styleId.isNull()) styleId = defaultStyle(styles::subassembly, drawing, true);
    if (codeSetStyleId.isNull()) codeSetStyleId = defaultStyle(styles::codeSet, drawing, true);
}

void RvcImpSubassembly::collectReferences(ReferenceCollector& references) const {
    RvcImpGeo::collectReferences(references);
    references.add(assemblyId);
    references.add(styleId);
    references.add(codeSetStyleId);
    for (const OwnLabelSettings& all : elementLabelSettings)
        collectLabelStyles(all, references);
}
