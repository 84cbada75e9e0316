#include "platform/entities/land_entity.h"

#include "platform/framework/relations.h"
#include "platform/styles/style_audit.h"

void RvcImpLandEntity::collectReferences(ReferenceCollector& references) const {
    RvcImpEnt::collectReferences(references);
    references.add(style);
    references.add(site);
}

void RvcImpLandEntity::fields(FieldList& file) {
    RvcImpEnt::fields(file);
    file.hardPointer(style);
    file.softPointer(site);
}

CxDbObjectId LandEntity::styleId() const {
    assertReadEnabled();
    return imp().style;
}

Crvx::ErrorStatus LandEntity::setStyleId(CxDbObjectId style) { return storeStyle(*this, imp().style, style); }

CxDbObjectId LandEntity::containerId() const {
    assertReadEnabled();
    return imp().site;
}

void LandEntity::setContainerId(CxDbObjectId site) { storeField(*this, imp().site, site, Change::settings); }

void LandEntity::setDatabaseDefaults(CxDbDatabase* drawing) {
    RvcDbBridgeImpl::setDatabaseDefaults(drawing);
    if (styleId().isNull() && styleClass())
        setStyleId(defaultStyle(*styleClass(), drawing ? drawing : database(), true));
}

void LandEntity::editGeometry() {
    assertWriteEnabled();
    changed(Change::geometry);
}

Crvx::ErrorStatus LandEntity::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcDbBridgeImpl::audit(info));
    if (styleClass()) checkStyle(audit, *this, imp().style, *styleClass());
    return audit.result();
}
