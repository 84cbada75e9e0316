#include "roadway/solids/solid_manager.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/solid_properties.h"

#include <algorithm>

CxDbObjectId RvcDbCorridorSolidMgr::getManagerId(CxDbDatabase& drawing, bool create) {
    constexpr std::string_view name = "RvcDbCorridorSolidMgr";
    const CxDbObjectId known = open<ObjectDictionary>(drawing.namedObjects(), Access::read)->find(name);
    if (!known.isNull() || !create) return known;
    const auto objects = open<ObjectDictionary>(drawing.namedObjects(), Access::write);
    const auto made = objects->set(name, std::make_unique<RvcDbCorridorSolidMgr>());
    return made ? made->objectId() : CxDbObjectId();
}

void RvcDbCorridorSolidMgr::removeManager(CxDbDatabase& drawing) {
    if (const auto manager = open<RvcDbCorridorSolidMgr>(getManagerId(drawing, false), Access::write)) manager->erase();
}

void RvcDbCorridorSolidMgr::keep(CxDbObjectId corridor, const RvcCorridorSolidSettings& settings,
                                 std::vector<RvcCorridorSolidRecord> solids) {
    assertWriteEnabled();
    const auto [kept, isNew] = settingsByCorridor_.try_emplace(corridor, settings);
    if (!isNew) {
        kept->second.shapesAsSolids = settings.shapesAsSolids;
        kept->second.plainLoft = settings.plainLoft;
        RvcCorridorSolidSelection& selection = kept->second.selection;
        selection.refreshFlag = settings.selection.refreshFlag;
        SolidBaselines added = settings.selection.baselines;
        if (selection.takesShapes != settings.selection.takesShapes ||
            selection.takesLinks != settings.selection.takesLinks)
            for (RvcCorridorSolidBaselineEntry& baseline : added) // these stay as they are
                for (RvcCorridorSolidRegionGroup& group : baseline.groups)
                    for (RvcCorridorSolidRegionEntry& region : group.regions)
                        region.state = group.state = SolidChoice::part;
        std::ranges::move(added, std::back_inserter(selection.baselines));
    }
    auto& records = solidsByCorridor_[corridor];
    std::ranges::move(solids, std::back_inserter(records));
}

const std::vector<RvcCorridorSolidRecord>& RvcDbCorridorSolidMgr::solidsOf(CxDbObjectId corridor) const {
    static const std::vector<RvcCorridorSolidRecord> none;
    assertReadEnabled();
    const auto kept = solidsByCorridor_.find(corridor);
    return kept == solidsByCorridor_.end() ? none : kept->second;
}

/// Selects also what was split off from selected regions: no road was added there.
static void followSplits(RvcCorridorSolidBaselineEntry& entry, const CorridorBaseline& baseline,
                         const std::vector<RegionRange>& ranges) {
    std::set<uint32_t> known;
    for (const RvcCorridorSolidRegionGroup& group : entry.groups)
        for (const RvcCorridorSolidRegionEntry& region : group.regions)
            known.insert(region.regionIndex);
    for (const RvcCorridorSolidRegionGroup& group : std::vector(entry.groups))
        for (const RvcCorridorSolidRegionEntry& region : group.regions)
            for (uint32_t i = 0; i < ranges.size(); ++i) {
                const bool wasPart = group.span.covers(ranges[i]);
                if (!wasPart || known.contains(i) || !intersectRanges(ranges[i], region.span)) continue;
                RvcCorridorSolidRegionGroup& added = entry.groups.emplace_back(group);
                added.name = baseline.regions[i].name;
                added.regions = {region};
                added.regions[0].regionIndex = i;
                added.regions[0].regionGuid = baseline.regions[i].stations.guid;
            }
}

void RvcDbCorridorSolidMgr::refreshSelection(const RvcDbCorridor& corridor, RvcCorridorSolidSettings& settings) const {
    RvcCorridorSolidSelection& selection = settings.selection;
    selection.defaultStyle.layerNameTemplate = solidLayerTemplate(corridor);
    resolveEntryIndices(selection.baselines, corridor);
    dropStaleEntries(selection.baselines, corridor);
    if (selection.refreshFlag == 0 && allEntriesFullySelected(selection.baselines)) {
        const SolidBaselines old = std::exchange(selection.baselines, {});
        for (uint32_t i = 0; i < corridor.baselineCount(); ++i)
            selection.baselines.push_back(buildBaselineEntry(corridor, i, selection.defaultStyle, old));
        selection.dropOtherKinds();
        resolveEntryGuids(selection.baselines, corridor);
        return;
    }
    for (RvcCorridorSolidBaselineEntry& baseline : selection.baselines) {
        const CorridorBaseline& source = corridor.imp().baselines[baseline.baselineIndex];
        const std::vector<RegionRange> ranges = source.regionRanges();
        followSplits(baseline, source, ranges);
        for (RvcCorridorSolidRegionGroup& group : baseline.groups)
            for (RvcCorridorSolidRegionEntry& region : group.regions) {
                group.span = ranges[region.regionIndex];
                if (!region.followsRegion()) continue;
                region.span = group.span;
                if (region.state != SolidChoice::full) continue;
                region.subassemblies = buildSubassemblyEntries(corridor, baseline.baselineIndex, region.regionIndex,
                                                               selection.defaultStyle, region.subassemblies);
                selection.dropOtherKinds(region.subassemblies);
            }
    }
}

namespace {

/// Gives an entity that is there another shape. False: it cannot be changed.
bool reshape(CxDbObjectId entity, const Kgm::Body& body) {
    const auto opened = open<BodyEntity>(entity, Access::write);
    return opened && opened->setBody(body) == Crvx::eOk;
}

bool isMadeNoMore(const RvcCorridorSolidRecord& record, const GeneratedSolids& generated,
                  const RvcDbCorridor& corridor) {
    const auto index = corridor.baselineIndexFromGuid(record.baselineGuid);
    const auto region = index ? corridor.regionIndexFromGuid(*index, record.regionGuid) : std::nullopt;
    if (!region) return true;
    const CorridorBaseline& baseline = corridor.imp().baselines[*index];
    if (!baseline.enabled || !baseline.regions[*region].shown) return true;
    return generated.regions.contains(record.regionGuid) &&
           std::ranges::none_of(generated.failed,
                                [&](const RvcCorridorSolidRecord& failed) { return failed.sameSolid(record); });
}

} // namespace

bool RvcDbCorridorSolidMgr::hasToFollow(const RvcDbCorridor& corridor) const {
    if (!corridor.isOutOfDate()) return true;
    return corridor.isUndoing() && !isRestored_ &&
           std::ranges::all_of(corridor.imp().baselines, &CorridorBaseline::canPlaceResults);
}

void RvcDbCorridorSolidMgr::corridorChanged(CxDbObjectId id) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto settings = settingsByCorridor_.find(id);
    if (!corridor || settings == settingsByCorridor_.end()) return;
    assertWriteEnabled();
    refreshSelection(*corridor, settings->second);
    const bool isRebuiltLater = corridor->isOutOfDate(); // which tells what there is no more, and what is new

    GeneratedSolids generated = generateSolids(*corridor, settings->second);
    std::vector<RvcCorridorSolidRecord> old = std::move(solidsByCorridor_[id]), kept;
    for (GeneratedSolid& solid : generated.solids) {
        const auto known = std::ranges::find_if(
            old, [&](const RvcCorridorSolidRecord& record) { return record.sameSolid(solid.record); });
        if (known == old.end()) {
            if (isRebuiltLater || !solid.addTo(*database())) continue;
        } else {
            solid.record.solidId = known->solidId;
            if (!reshape(known->solidId, solid.body)) solid.record.span = known->span;
            old.erase(known); // each belongs to one new solid
        }
        kept.push_back(std::move(solid.record));
    }
    CxDbObjectIdArray superfluous;
    for (RvcCorridorSolidRecord& record : old) {
        if (!isRebuiltLater && isMadeNoMore(record, generated, *corridor)) {
            superfluous.push_back(record.solidId);
            continue;
        }
        record.resolveIndices(*corridor);
        kept.push_back(std::move(record));
    }
    applyCorridorSolidProperties(*corridor, kept, *database());
    solidsByCorridor_[id] = std::move(kept);
    for (const CxDbObjectId solid : superfluous)
        if (const auto entity = open<CxDbEntity>(solid, Access::write)) entity->erase();
}

void RvcDbCorridorSolidMgr::solidErased(CxDbObjectId solid) {
    for (auto& [corridor, solids] : solidsByCorridor_) {
        const auto record = std::ranges::find(solids, solid, &RvcCorridorSolidRecord::solidId);
        if (record == solids.end()) continue;
        assertWriteEnabled();
        solids.erase(record);
        if (solids.empty()) {
            settingsByCorridor_.erase(corridor);
            solidsByCorridor_.erase(corridor);
        }
        return;
    }
}

void RvcDbCorridorSolidMgr::moveStations(CxDbObjectId corridor, const Guid& baseline, const StationMove& move) {
    const auto settings = settingsByCorridor_.find(corridor);
    if (settings == settingsByCorridor_.end()) return;
    assertWriteEnabled();
    for (RvcCorridorSolidBaselineEntry& entry : settings->second.selection.baselines)
        if (entry.baselineGuid == baseline)
            for (RvcCorridorSolidRegionGroup& group : entry.groups) {
                move(group.span.start, group.span.end);
                for (RvcCorridorSolidRegionEntry& region : group.regions)
                    move(region.span.start, region.span.end);
            }
}

void RvcDbCorridorSolidMgr::renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) {
    const auto rename = [&](Guid& guid) {
        if (guid == old) guid = now;
    };
    assertWriteEnabled();
    if (const auto settings = settingsByCorridor_.find(corridor); settings != settingsByCorridor_.end())
        for (RvcCorridorSolidBaselineEntry& entry : settings->second.selection.baselines) {
            rename(entry.baselineGuid);
            for (RvcCorridorSolidRegionGroup& group : entry.groups)
                for (RvcCorridorSolidRegionEntry& region : group.regions)
                    rename(region.regionGuid);
        }
    if (const auto solids = solidsByCorridor_.find(corridor); solids != solidsByCorridor_.end())
        for (RvcCorridorSolidRecord& record : solids->second) {
            rename(record.baselineGuid);
            rename(record.regionGuid);
        }
}

void RvcDbCorridorSolidMgr::resolveGuids() {
    for (auto& [id, settings] : settingsByCorridor_)
        if (const auto corridor = open<RvcDbCorridor>(id.id(), Access::read))
            resolveEntryGuids(settings.selection.baselines, *corridor);
    for (auto& [id, solids] : solidsByCorridor_)
        if (const auto corridor = open<RvcDbCorridor>(id.id(), Access::read))
            for (RvcCorridorSolidRecord& record : solids) {
                record.corridorId = id.id();
                record.resolveGuids(*corridor);
            }
}

void RvcDbCorridorSolidMgr::collectReferences(ReferenceCollector& references) const {
    for (const auto& [corridor, solids] : solidsByCorridor_) {
        references.add(corridor);
        for (const RvcCorridorSolidRecord& record : solids)
            references.add(record.solidId);
    }
}

void RvcDbCorridorSolidMgr::fields(FieldList& file) {
    CxDbObject::fields(file);
    for (int copy = 0; copy < 2; ++copy) { // drawings hold all of it twice
        file.map(settingsByCorridor_);
        file.map(solidsByCorridor_);
    }
    isRestored_ = file.reading() && file.kind() == FilerKind::undo;
}

void TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr::notify(CxDbObject* target, const RelatedChange& change) {
    // Undo brings solids back by itself. But a corridor that is rebuilt after it may come out otherwise than it was
    // when they were made.
    if (change.source.isUndoing() && !hasChange(change.what, Change::geometry)) return;
    if (target->isCxDbObjectIdsInFlux() || change.source.isCxDbObjectIdsInFlux()) return;
    auto& manager = static_cast<RvcDbCorridorSolidMgr&>(*target);
    const CxRxClass* type = change.source.isA();
    if (type == desc<RvcDbCorridor>()) {
        const auto& corridor = static_cast<const RvcDbCorridor&>(change.source);
        if (change.kind != RelatedChange::Kind::modified || !manager.hasToFollow(corridor)) return;
        if (const WriteAccess access(manager); access) manager.corridorChanged(corridor.objectId());
    } else if (change.kind == RelatedChange::Kind::erased &&
               (type == desc<CxDb3dSolid>() || type == desc<CxDbBody>())) {
        if (const WriteAccess access(manager); access) manager.solidErased(change.source.objectId());
    }
}

void TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr::collectDependencies(const CxDbObject* target,
                                                                                  ReferenceCollector& references) {
    static_cast<const RvcDbCorridorSolidMgr*>(target)->collectReferences(references);
}
