#include "platform/host/gi/picture.h"

#include "platform/common/reset.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/gi/draw_context.h"
#include "platform/host/rx/events.h"

#include <unordered_map>

CxDbExtents extentsOf(const Picture& picture) {
    CxDbExtents box;
    for (const Primitive& drawn : picture)
        for (const CxGePoint3d& point : drawn.points)
            box.addPoint(point);
    return box;
}

Picture drawDrawing(CxDbDatabase& database, const View& view) {
    CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.viewDropped(database, view.key); });

    std::unordered_map<CxDbObjectId, bool> shown;
    const auto isShown = [&shown](CxDbObjectId layer) {
        const auto [entry, isNew] = shown.try_emplace(layer, true);
        if (isNew) entry->second = isLayerShown(layer);
        return entry->second;
    };

    Recording recording{view};
    DrawContext context(recording);
    const auto space = open<CxDbBlockTableRecord>(database.currentSpace(), Access::read);
    const CxDbObjectIdArray entities = space ? space->drawOrder() : CxDbObjectIdArray();
    for (const CxDbObjectId id : entities) {
        const auto entity = open<CxDbEntity>(id, Access::read);
        if (!entity) continue;
        if (isShown(entity->layerId())) context.draw(*entity);
        entity->recordGraphicsModified(false);
    }
    std::erase_if(recording.picture, [&](const Primitive& piece) { return !isShown(piece.traits.layer); });
    const std::vector<CxGiDrawable*> transient = transientDrawables(); // drawing may change the list
    for (CxGiDrawable* drawable : transient)
        context.draw(*drawable);
    return std::move(recording.picture);
}

Picture drawOne(CxGiDrawable& drawable, const View& view) {
    Recording recording{view};
    DrawContext(recording).draw(drawable);
    return std::move(recording.picture);
}

CxGeCircArc3d arcOf(const Primitive& arc) {
    const CxGePoint3d &centre = arc.points[0], &start = arc.points[1], &between = arc.points[2], &end = arc.points[3];
    const double radius = centre.distanceTo(start);
    CxGeCircArc3d result = CxGeCircArc3d::circle(centre, radius, (start - centre).cross(between - centre));
    result.reference = (start - centre).normalized(0);
    if (start == end) return result;
    if (const auto open = CxGeCircArc3d::through(start, between, end)) result = *open;
    return result;
}

bool isLayerShown(CxDbObjectId layer) {
    const auto record = open<LayerRecord>(layer, Access::read);
    return !record || (!record->off && !record->frozen);
}

void cxdbQueueForRegen(const CxDbObjectIdArray& entities) {
    for (const CxDbObjectId id : entities)
        if (const auto entity = open<CxDbEntity>(id, Access::read)) entity->recordGraphicsModified();
}

std::vector<CxGiDrawable*>& transientDrawables() {
    struct Transient {
        std::vector<CxGiDrawable*> drawables;
    };
    return globalState<Transient>().drawables;
}
