#include "platform/views/graph_view.h"

#include "platform/framework/relations.h"

#include <algorithm>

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

Crvx::ErrorStatus GraphView::transformGeometry(const CxGeMatrix3d& transform) {
    setPlace((transform * CxGePoint3d{place_.x, place_.y, 0}).inPlan());
    return Crvx::eOk;
}

CxDbObjectIdArray GraphView::drawnTogether() const {
    CxDbObjectIdArray all = content();
    std::ranges::copy(dependentsOf(objectId()), std::back_inserter(all));
    return all;
}

CxDbObjectIdArray GraphView::drawnIn(const CxDbObjectIdArray& views) {
    CxDbObjectIdArray all = views;
    for (const CxDbObjectId id : views)
        if (const auto view = open<RvcDbEntity>(id, Access::read))
            std::ranges::copy(view->drawnTogether(), std::back_inserter(all));
    return all;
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
