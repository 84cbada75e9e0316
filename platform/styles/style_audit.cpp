#include "platform/styles/style_audit.h"

void checkStyle(ReferenceAudit& audit, TesDbEntity& entity, CxDbObjectId& style, const StyleClass& ofClass) {
    audit.check(style, descriptorNamed(ofClass.className), [&] {
        entity.assertWriteEnabled();
        entity.recordGraphicsModified();
        style = defaultStyle(ofClass, entity.database(), true);
        return !style.isNull();
    });
}
