/*
 * Keeps surfaces as drawing objects whose operations name what they are made from and whose region
 * reactors give them boundaries along curves. Apart from filing, the triangles change through
 * editSurface(), which needs write access and hands out a new revision. followSources() compares
 * made_, the corridor revision on record, with the present one and calls rebuild(), which fetches
 * the corridor's triangles and then lays the region boundaries on them again. onRelated() renews a
 * single boundary when its reactor changes.
 */
#include "platform/surfaces/surface_entity.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"
#include "platform/hooks/land_hooks.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/styles/style.h"
#include "platform/surfaces/region_reactor.h"

#include <algorithm>
#include <atomic>

static void fields(FieldList& file, RvcSurfaceOpPaste& paste) { file.softPointer(paste.pastedSurface); }

static void fields(FieldList& file, RvcSurfaceOpCreatedFromCorridor& source) {
    file.softPointer(source.corridor);
    file.value(source.surfaceKey);
}

/// Files an operation: its type, then its content.
static void fields(FieldList& file, SurfaceOperation& operation) {
    // While writing this is the number of the alternative held; while reading, the filed number
    // replaces it and the operation is switched to match. A filed 41 makes it a corridor source
    // before its content is read. A filed 99 fits neither alternative, so the file fails before
    // any content is taken.
    int32_t type = std::visit([](const auto& each) { return each.type; }, operation);
    file.value(type);
    if (file.reading() && type == RvcSurfaceOpPaste::type) operation = RvcSurfaceOpPaste();
    if (file.reading() && type == RvcSurfaceOpCreatedFromCorridor::type) operation = RvcSurfaceOpCreatedFromCorridor();
    if (std::visit([&](const auto& each) { return each.type != type; }, operation)) return file.fail(Crvx::eDamaged);
    std::visit([&](auto& each) { file.value(each); }, operation);
}

std::span<const SurfaceOperation> RvcDbSurface::operations() const {
    assertReadEnabled();
    return operations_;
}

void RvcDbSurface::setOperations(std::vector<SurfaceOperation> operations) {
    storeField(*this, operations_, std::move(operations), Change::settings);
}

bool RvcDbSurface::autoRebuild() const {
    assertReadEnabled();
    return autoRebuild_;
}

void RvcDbSurface::setAutoRebuild(bool rebuilds) { storeField(*this, autoRebuild_, rebuilds, Change::settings); }

void RvcDbSurface::addRegionReactor(CxDbObjectId reactor) {
    assertWriteEnabled();
    regionReactors_.push_back(reactor);
    takeRegion(reactor);
}

void RvcDbSurface::collectReferences(ReferenceCollector& references) const {
    LandEntity::collectReferences(references);
    for (const CxDbObjectId reactor : regionReactors_)
        references.add(reactor);
    for (const SurfaceOperation& operation : operations_) {
        if (const auto* paste = std::get_if<RvcSurfaceOpPaste>(&operation)) references.add(paste->pastedSurface);
        if (const auto* source = std::get_if<RvcSurfaceOpCreatedFromCorridor>(&operation))
            references.add(source->corridor);
    }
}

Opened<CxDbObject> RvcDbSurface::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    // Reactors enter the id map before the base class clones, so that it already knows them by
    // then. With one of three curves not covered a reactor stays out; one without curves passes,
    // as all_of is true for an empty list.
    for (const CxDbObjectId id : regionReactors_) {
        const auto reactor = open<RvcDbRegionPersistentReactor>(id, Access::read);
        if (reactor && std::ranges::all_of(reactor->boundaries, [&](CxDbObjectId curve) { return ids.covers(curve); }))
            ids.include(id);
    }
    Opened<CxDbObject> made = LandEntity::subDeepClone(owner, ids, primary);
    // The copy's own id is excepted, or the name it brought along would count as taken by itself.
    if (auto* copy = dynamic_cast<RvcDbSurface*>(made.get()); copy && !copy->name().empty())
        copy->setName(TakenNames(desc<RvcDbSurface>(), copy->database(), copy->objectId()).freeName(copy->name()));
    return made;
}

void RvcDbSurface::fields(FieldList& file) {
    LandEntity::fields(file);
    file.list(operations_);
    file.value(autoRebuild_);
    file.softPointers(regionReactors_);
}

const StyleClass* RvcDbSurface::styleClass() const { return &styles::surface; }

CxDbObjectId RvcDbSurfaceTin::create(CxDbDatabase& drawing, std::string_view name, CxDbObjectId style,
                                     CxDbObjectId material) {
    if (isNameTaken(drawing, name)) return {};
    const auto surface = drawing.add(std::make_unique<RvcDbSurfaceTin>());
    surface->setLayer(provideObjectLayer(&drawing, desc<RvcDbSurfaceTin>(), name));
    surface->setName(name);
    surface->setStyleId(style);
    if (!material.isNull()) setValue(*surface, attr::material, material);
    surface->setAutoRebuild(setting(&drawing, "", attr::rebuildsItself, true));
    surface->setDatabaseDefaults(&drawing);
    return surface->objectId();
}

bool RvcDbSurfaceTin::isNameTaken(const CxDbDatabase& drawing, std::string_view name, CxDbObjectId except) {
    return TakenNames(desc<RvcDbSurface>(), &const_cast<CxDbDatabase&>(drawing), except)(name);
}

// One counter serves all surfaces and gives 1 first, so 0 is left to a surface neither edited nor
// read yet.
static uint64_t nextRevision() {
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

// Stamps the revision and reports the change before the caller makes it. Ask again for each
// change: one made later through a kept reference would go under the old revision.
RvcSurfaceTin& RvcDbSurfaceTin::editSurface() {
    assertWriteEnabled();
    revision_ = nextRevision();
    changed(Change::geometry);
    return surface_;
}

// A corridor operation counts only when it stands alone; with a paste beside it the answer is
// null. The pointer leads into the operation list, so it must not be used after setOperations().
const RvcSurfaceOpCreatedFromCorridor* RvcDbSurfaceTin::corridorSource() const {
    const auto all = operations();
    return all.size() == 1 ? std::get_if<RvcSurfaceOpCreatedFromCorridor>(&all.front()) : nullptr;
}

void RvcDbSurfaceTin::setCorridorSource(CxDbObjectId corridor, const Guid& surface) {
    setOperations({RvcSurfaceOpCreatedFromCorridor{corridor, surface}});
    made_ = {};
    updateRevision(made_);
}

bool RvcDbSurfaceTin::updateRevision(CorridorSurfaceRevision& made) const {
    const auto* source = corridorSource();
    return source && landHooks().updateCorridorSurfaceRevision(source->corridor, source->surfaceKey, made);
}

bool RvcDbSurfaceTin::isOutOfDate() const {
    assertReadEnabled();
    // A corridor that gives no revision makes this false, so followSources() then leaves the
    // triangles alone.
    CorridorSurfaceRevision now = made_;
    return updateRevision(now) && now != made_;
}

void RvcDbSurfaceTin::forgetSourceRevision() {
    assertWriteEnabled(false);
    made_ = {};
}

bool RvcDbSurfaceTin::rebuild() {
    const auto* source = corridorSource();
    // The revision is fetched before the triangles but recorded only after they have been copied,
    // so a failed attempt leaves made_ as it was.
    CorridorSurfaceRevision now;
    if (!updateRevision(now) || !landHooks().copyCorridorSurface(*this, source->corridor, source->surfaceKey))
        return false;
    takeRegions();
    assertWriteEnabled();
    changed(Change::geometry);
    made_ = now;
    return true;
}

void RvcDbSurfaceTin::takeRegions() {
    std::ranges::for_each(regionReactors(), [this](CxDbObjectId reactor) { takeRegion(reactor); });
}

void RvcDbSurfaceTin::takeRegion(CxDbObjectId id) {
    // An erased reactor is opened too. Its guid is the key of the boundary: taking it twice
    // replaces the boundary instead of adding one, and a polygon that setBoundary() refuses
    // removes it.
    const auto reactor = open<RvcDbRegionPersistentReactor>(id, Access::read, {.acceptErased = true});
    if (!reactor) return;
    editSurface().setBoundary(reactor->guid(), reactor->boundaryPolygon(),
                              static_cast<RvcSurface::RvcSurfaceBoundaryType>(reactor->number));
}

CxDbObjectIdArray RvcDbSurfaceTin::placedBy() const {
    const auto* source = corridorSource();
    return source ? CxDbObjectIdArray{source->corridor} : CxDbObjectIdArray();
}

Crvx::ErrorStatus RvcDbSurfaceTin::transformGeometry(const CxGeMatrix3d& transform) {
    if (!transform.uprightScale()) return Crvx::eNotUniform;
    editSurface().transformBy(transform);
    // The transform has moved the boundaries along curves as well; this lays them back on the
    // curves.
    takeRegions();
    return Crvx::eOk;
}

void RvcDbSurfaceTin::followSources() {
    if (!autoRebuild() || !isOutOfDate()) return;
    // Without write access made_ stays old, so a later call can still find the surface out of
    // date.
    if (const WriteAccess write(*this); write) rebuild();
}

void RvcDbSurfaceTin::onRelated(const RelatedChange& change) {
    RvcDbSurface::onRelated(change);
    const CxDbObjectId id = change.source.objectId();
    if (!std::ranges::count(regionReactors(), id)) return;
    if (change.source.isCxDbObjectIdsInFlux()) return; // the curves of a copy may still be missing
    if (const WriteAccess write(*this); write) takeRegion(id);
}

Crvx::ErrorStatus RvcDbSurfaceTin::subGetGeomExtents(CxDbExtents& extents) const {
    for (uint32_t triangle = 0; triangle < surface().triangleCount(); ++triangle)
        if (!surface().getDeletedFlag(triangle))
            for (const uint32_t point : surface().getPoints(triangle))
                extents.addPoint(surface().getPoint3d(point));
    return extents.isEmpty() ? Crvx::eNoExtents : Crvx::eOk;
}

void RvcDbSurfaceTin::fields(FieldList& file) {
    RvcDbSurface::fields(file);
    file.value(made_.results);
    file.value(made_.definition);
    // The value is filed in every case, false where it does not apply, because reading expects it
    // at this place; what is read is dropped.
    bool wasOutOfDate = file.kind() == FilerKind::file && !file.reading() && isOutOfDate(); // for others
    file.value(wasOutOfDate);
    file.value(surface_);
    if (file.reading()) revision_ = nextRevision();
}
