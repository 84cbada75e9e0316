#include "platform/views/graph_view.h"

#include "platform/framework/relations.h"
#include "platform/host/gi/picture.h"

CxGePoint2d GraphView::place() const {
    assertReadEnabled();
    return place_;
}

CxDbObjectId GraphView::subject() const {
    assertReadEnabled();
    return subject_;
}

std::optional<ViewPoint> GraphView::toDrawing(double along, double elevation) const {
    const auto shown = frame();
    return shown ? std::optional(shown->toDrawing(along, elevation)) : std::nullopt;
}

std::optional<CxGePoint2d> GraphView::fromDrawing(const CxGePoint2d& point) const {
    const auto shown = frame();
    return shown ? std::optional(shown->fromDrawing(point)) : std::nullopt;
}

Crvx::ErrorStatus GraphView::subGetGeomExtents(CxDbExtents& extents) const {
    const auto shown = frame();
    if (!shown) return Crvx::eNoExtents;
    for (const CxGePoint2d& corner : shown->corners())
        extents.addPoint({corner.x, corner.y, 0});
    return Crvx::eOk;
}

Crvx::ErrorStatus GraphView::subTransformBy(const CxGeMatrix3d& transform) {
    setPlace((transform * CxGePoint3d{place_.x, place_.y, 0}).inPlan());
    return Crvx::eOk;
}

void GraphView::recordGraphicsModified(bool modified) {
    LandEntity::recordGraphicsModified(modified);
    if (!modified) return;
    cxdbQueueForRegen(content());
    cxdbQueueForRegen(dependentsOf(objectId()));
}

Crvx::ErrorStatus GraphView::subClose() {
    if (isModified()) recordGraphicsModified();
    return LandEntity::subClose();
}

Crvx::ErrorStatus GraphView::subErase(bool erasing) {
    const auto status = LandEntity::subErase(erasing);
    if (status == Crvx::eOk) recordGraphicsModified();
    return status;
}

void GraphView::collectReferences(ReferenceCollector& references) const {
    LandEntity::collectReferences(references);
    references.add(subject_);
}

void GraphView::fields(FieldList& file) {
    LandEntity::fields(file);
    file.hardPointer(subject_);
    file.value(place_.x);
    file.value(place_.y);
}
