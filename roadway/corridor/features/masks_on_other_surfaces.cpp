#include "roadway/corridor/features/masks_on_other_surfaces.h"

#include "platform/geometry/polygon.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/tables.h"
#include "platform/surfaces/region_reactor.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/surface_definitions.h"

namespace {

CxDbObjectId drawPolygon(CxDbDatabase& drawing, const CxGePoint3dArray& polygon) {
    auto line = std::make_unique<CxDbPolyline>();
    for (const CxGePoint3d& point : polygon)
        line->vertices.push_back({point.inPlan()});
    const auto drawn = drawing.add(std::move(line));
    return drawn ? drawn->objectId() : CxDbObjectId();
}

/// Opens the dictionary in which the drawing keeps all reactors, by their GUIDs; made when it is missing.
Opened<ObjectDictionary> provideReactors(CxDbDatabase& drawing) {
    constexpr std::string_view name = "RvcDbRegionPersistentReactorDict";
    const auto objects = open<ObjectDictionary>(drawing.namedObjects(), Access::write);
    if (!objects) return objects.status();
    const CxDbObjectId known = objects->find(name);
    if (!known.isNull()) return open<ObjectDictionary>(known, Access::write);
    return objects->set(name, std::make_unique<ObjectDictionary>());
}

std::unique_ptr<RvcDbRegionPersistentReactor> makeReactor(const SurfaceMask& mask, CxDbObjectId line,
                                                          CxDbObjectId target) {
    auto reactor = std::make_unique<RvcDbRegionPersistentReactor>();
    reactor->name = mask.name;
    reactor->description = mask.description;
    reactor->surface = target;
    reactor->boundaries = {line};
    reactor->number = RvcSurface::show;
    // What other modules find in those that are made from masks
    reactor->distance = 10;
    reactor->source = mask.renderMaterialId;
    reactor->flag = true;
    return reactor;
}

} // namespace

Crvx::ErrorStatus addSurfaceRegionBoundaries(const RvcDbCorridor& corridor, uint32_t surface, CxDbObjectId targetId) {
    const auto target = open<RvcDbSurface>(targetId, Access::write);
    if (!target) return target.status();
    const RvcImpCorridor& model = readable(corridor);
    if (surface >= model.surfaceDefinitions.size()) return Crvx::eInvalidInput;
    const auto masks = model.surfaceMasks.find(model.surfaceDefinitions[surface].name);
    if (masks == model.surfaceMasks.end()) return Crvx::eOk;
    CxDbDatabase& drawing = *target->database();
    for (const SurfaceMask& mask : masks->second) {
        const CxGePoint3dArray polygon =
            mask.flags & SurfaceMask::notApplied ? model.maskPolygon(mask) : CxGePoint3dArray();
        const auto reactors = polygon.empty() ? Opened<ObjectDictionary>() : provideReactors(drawing);
        if (!reactors) continue;
        const CxDbObjectId line = drawPolygon(drawing, polygon);
        if (line.isNull() || !RvcGeUtils::isSimplePolygon(RvcGeUtils::inPlan(polygon))) continue;
        auto reactor = makeReactor(mask, line, targetId);
        const std::string key = reactor->guid().text();
        if (const auto added = reactors->set(key, std::move(reactor))) target->addRegionReactor(added->objectId());
    }
    return Crvx::eOk;
}
