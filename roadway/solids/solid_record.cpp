#include "roadway/solids/solid_record.h"

#include "platform/host/db/database.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>

RegionPlaces regionPlaces(const RvcDbCorridor& corridor) {
    RegionPlaces places;
    const BaselineList& baselines = corridor.imp().baselines;
    for (uint32_t i = 0; i < baselines.size(); ++i)
        for (uint32_t region = 0; region < baselines[i].regions.size(); ++region)
            places.emplace(baselines[i].regions[region].stations.guid, std::pair(i, region));
    return places;
}

void SolidLook::fields(FieldList& file) {
    file.softPointer(layerId);
    file.value(colour);
    file.value(isSolid);
}

double RvcCorridorSolidRecord::sharedWith(const RvcCorridorSolidRecord& now) const {
    const PieceReach& reachNow = *now.making.reach;
    const bool isInRegion = regionGuid == now.regionGuid;
    const bool isThere =
        making.reach ? making.rank == now.making.rank : isInRegion && occurrenceIndex == now.occurrenceIndex;
    if (!isThere) return 0;
    const PieceReach before = making.reach.value_or(reachNow);
    const double shared = PieceReach{before.span, before.isWhole && isInRegion}.sharedWith(reachNow);
    const auto source = [](const RvcCorridorSolidRecord& record) {
        return std::tie(record.codes, record.isLink, record.baselineGuid, record.onMainBaseline, record.keyObjectId,
                        record.keyGuid, record.assemblyId, record.subassemblyId);
    };
    return shared > 0 && source(*this) == source(now) ? shared : 0;
}

std::optional<SolidLook> RvcCorridorSolidRecord::look() const {
    const auto entity = open<CxDbEntity>(solidId, Access::read, {.acceptErased = true});
    if (!entity) return {};
    return SolidLook{entity->layerId(), entity->color(), entity->isA() == desc<CxDb3dSolid>()};
}

void RvcCorridorSolidRecord::takeOverLook(const RvcCorridorSolidRecord& other) const {
    const auto now = other.look();
    const auto entity = open<CxDbEntity>(solidId, Access::write);
    if (!now || !entity) return;
    if (!other.givenLook || now->layerId != other.givenLook->layerId) entity->setLayer(now->layerId);
    if (!other.givenLook || now->colour != other.givenLook->colour) entity->setColor(now->colour);
}

void RvcCorridorSolidRecord::leaveEntity() {
    lookAway = look();
    solidId = {};
}

void RvcCorridorSolidRecord::restoreEntity(CxDbDatabase& drawing) {
    if (!lookAway) return;
    std::unique_ptr<CxDbEntity> entity;
    if (lookAway->isSolid)
        entity = std::make_unique<CxDb3dSolid>();
    else
        entity = std::make_unique<CxDbBody>();
    entity->setDatabaseDefaults(&drawing);
    entity->setLayer(lookAway->layerId);
    entity->setColor(lookAway->colour);
    lookAway.reset();
    const auto added = drawing.add(std::move(entity));
    if (!added) return;
    solidId = added->objectId();
    added->eraseWithSource(true);
}

bool RvcCorridorSolidRecord::isRemoved() const {
    const auto solid = open<CxDbObject>(solidId, Access::read, {.acceptErased = true});
    return !solid || solid->wasErasedAlone();
}

void RvcCorridorSolidRecord::resolveGuids(const RvcDbCorridor& corridor) {
    if (!baselineGuid.isNull() && !regionGuid.isNull()) return;
    const auto baseline = corridor.getBaselineGuid(baselineIndex);
    const auto region = corridor.getRegionGuid(baselineIndex, regionIndex);
    baselineGuid = baseline && region ? *baseline : Guid();
    regionGuid = baseline && region ? *region : Guid();
}

void RvcCorridorSolidRecord::resolveIndices(const RegionPlaces& places) {
    if (const auto place = places.find(regionGuid); place != places.end())
        std::tie(baselineIndex, regionIndex) = place->second;
}

void RvcCorridorSolidRecord::fields(FieldList& file) {
    file.value(codes);
    file.value(baselineIndex);
    file.value(regionIndex);
    file.value(occurrenceIndex);
    file.value(isLink);
    file.value(onMainBaseline);
    file.softPointer(keyObjectId);
    file.value(keyGuid);
    file.softPointer(assemblyId);
    file.softPointer(subassemblyId);
    file.softPointer(solidId);
    file.valueSince(1219, baselineGuid, Guid());
    file.valueSince(1219, regionGuid, Guid());
    if (file.version() >= 1220) {
        file.optional(givenLook);
        file.optional(lookAway);
        if (file.kind() != FilerKind::undo || solidId.isNull()) file.value(making);
    }
    if (file.kind() == FilerKind::file) return;
    file.softPointer(corridorId);
    file.value(isAddition);
}

void RvcCorridorSolidRecord::Making::fields(FieldList& file) {
    file.optional(reach);
    file.value(rank);
}

bool areUnwanted(std::span<const RvcCorridorSolidRecord> solids) {
    const auto isErased = [](const RvcCorridorSolidRecord& record) {
        return static_cast<bool>(open<CxDbObject>(record.solidId, Access::read, {.acceptErased = true}));
    };
    return std::ranges::all_of(solids, &RvcCorridorSolidRecord::isRemoved) && std::ranges::any_of(solids, isErased);
}
