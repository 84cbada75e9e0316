#include "platform/host/db/block_reference.h"

#include "platform/host/db/tables.h"
#include "platform/host/gi/draw_context.h"
#include "platform/host/scope.h"

template <class Work> void BlockReference::forEachEntity(Work work) const {
    const auto shown = open<CxDbBlockTableRecord>(block, Access::read);
    if (!shown || isShowing_) return;
    const ValueScope showing(isShowing_, true);
    for (const CxDbObjectId id : shown->drawOrder())
        if (const auto entity = open<CxDbEntity>(id, Access::read)) work(*entity);
}

bool BlockReference::subWorldDraw(CxGiWorldDraw& out) {
    const TransformScope placed(out, placement);
    forEachEntity([&](CxDbEntity& entity) { out.draw(entity); });
    return true;
}

Crvx::ErrorStatus BlockReference::subGetGeomExtents(CxDbExtents& extents) const {
    forEachEntity([&](const CxDbEntity& entity) {
        if (const auto own = entity.getGeomExtents()) extents.addExt(own->transformed(placement));
    });
    return extents.isEmpty() ? Crvx::eNoExtents : Crvx::eOk;
}

Crvx::ErrorStatus BlockReference::subTransformBy(const CxGeMatrix3d& transform) {
    assertWriteEnabled();
    placement = transform * placement;
    return Crvx::eOk;
}

void BlockReference::fields(FieldList& file) {
    CxDbEntity::fields(file);
    file.hardPointer(block);
    file.value(placement);
}
