#include "roadway/solids/solid_manager.h"

#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/settings/settings.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"

#include <algorithm>
#include <unordered_map>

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

/// Whether an export has taken all of a baseline, with what comes new.
static bool takesNewRegions(const RvcCorridorSolidBaselineEntry& entry) {
    return entry.options.takesNewRegions && allEntriesFullySelected({&entry, 1});
}

/// Adds what an export takes of a baseline. Two that take all of it, with what comes new, are one from then on: solids
/// that both have made do not stay twice.
static void addEntry(SolidBaselines& entries, RvcCorridorSolidBaselineEntry added) {
    const auto isSame = [&](const RvcCorridorSolidBaselineEntry& entry) {
        return entry.baselineGuid == added.baselineGuid && takesNewRegions(entry);
    };
    const auto known = takesNewRegions(added) ? std::ranges::find_if(entries, isSame) : entries.end();
    if (known == entries.end()) {
        entries.push_back(std::move(added));
        return;
    }
    const SolidExportOptions before = known->options, now = added.options;
    const bool coversOld = now.takesShapes >= before.takesShapes && now.takesLinks >= before.takesLinks;
    if (coversOld) *known = std::move(added); // else what it does not take would lose its look
    known->options = now;
    known->options.takesShapes |= before.takesShapes;
    known->options.takesLinks |= before.takesLinks;
}

void RvcDbCorridorSolidMgr::keep(CxDbObjectId corridor, const RvcCorridorSolidSettings& settings,
                                 std::vector<RvcCorridorSolidRecord> solids) {
    assertWriteEnabled();
    auto& records = solidsByCorridor_[corridor];
    if (areUnwanted(records)) settingsByCorridor_.erase(corridor);
    RvcCorridorSolidSettings added = settings;
    added.noteOptions();
    const auto [kept, isNew] = settingsByCorridor_.try_emplace(corridor, added);
    if (isNew)
        records.clear(); // of an export that was undone, or is not wanted any more
    else
        for (RvcCorridorSolidBaselineEntry& baseline : added.selection.baselines)
            addEntry(kept->second.selection.baselines, std::move(baseline));
    std::ranges::move(solids, std::back_inserter(records));
    madeFrom_.erase(corridor);
}

std::vector<RvcCorridorSolidRecord> RvcDbCorridorSolidMgr::solidsOf(CxDbObjectId corridor) const {
    assertReadEnabled();
    const auto kept = solidsByCorridor_.find(corridor);
    Solids solids = kept == solidsByCorridor_.end() ? Solids() : kept->second;
    std::erase_if(solids, [](const RvcCorridorSolidRecord& record) { return !record.solidId.isAlive(); });
    return solids;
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
            for (uint32_t i = 0; i < ranges.size() && region.regionIndex < ranges.size(); ++i) {
                const auto old = intersectRanges(group.span, ranges[i]); // the end may have moved too
                const bool wasPart = old && old->end - old->start > (ranges[i].end - ranges[i].start) / 2;
                if (!wasPart || known.contains(i) || !intersectRanges(ranges[i], region.span)) continue;
                RvcCorridorSolidRegionGroup& added = entry.groups.emplace_back(group);
                added.name = baseline.regions[i].name;
                added.regions = {region};
                added.regions[0].regionIndex = i;
                added.regions[0].regionGuid = baseline.regions[i].stations.guid;
            }
}

/// Selects also the baselines that have come new to a corridor, like the last one of which all was taken.
static void selectNewBaselines(SolidBaselines& entries, const RvcDbCorridor& corridor) {
    const auto last = std::ranges::find_if(entries.rbegin(), entries.rend(), takesNewRegions);
    if (last == entries.rend()) return;
    const SolidExportOptions options = last->options;
    for (uint32_t i = 0; i < corridor.baselineCount(); ++i) {
        if (std::ranges::count(entries, i, &RvcCorridorSolidBaselineEntry::baselineIndex)) continue;
        RvcCorridorSolidBaselineEntry& added = entries.emplace_back();
        added.baselineIndex = i;
        added.options = options;
    }
}

void RvcDbCorridorSolidMgr::refreshSelection(const RvcDbCorridor& corridor, RvcCorridorSolidSettings& settings,
                                             const std::set<Guid>& asBefore) const {
    RvcCorridorSolidSelection& selection = settings.selection;
    selection.defaultStyle.layerNameTemplate = solidLayerTemplate(corridor);
    resolveEntryIndices(selection.baselines, corridor); // undo may bring back what is gone now
    selectNewBaselines(selection.baselines, corridor);
    for (RvcCorridorSolidBaselineEntry& baseline : selection.baselines) {
        if (baseline.baselineIndex >= corridor.baselineCount()) continue;
        if (takesNewRegions(baseline)) {
            baseline = buildBaselineEntry(corridor, baseline.baselineIndex, selection.defaultStyle, std::move(baseline),
                                          asBefore);
            continue;
        }
        const CorridorBaseline& source = corridor.imp().baselines[baseline.baselineIndex];
        const std::vector<RegionRange> ranges = source.regionRanges();
        followSplits(baseline, source, ranges);
        for (RvcCorridorSolidRegionGroup& group : baseline.groups)
            for (RvcCorridorSolidRegionEntry& region : group.regions) {
                if (region.regionIndex >= ranges.size()) continue;
                group.span = ranges[region.regionIndex];
                if (!region.followsRegion()) continue;
                region.span = group.span;
                if (region.state != SolidChoice::full || asBefore.contains(region.regionGuid)) continue;
                region.subassemblies = buildSubassemblyEntries(corridor, baseline.baselineIndex, region.regionIndex,
                                                               selection.defaultStyle, region.subassemblies);
            }
        baseline.dropOtherKinds();
    }
    resolveEntryGuids(selection.baselines, corridor);
}

void RvcDbCorridorSolidMgr::solidErased(CxDbObjectId solid) {
    erasedNow_.insert(solid);
    if (!CommandScope::defer(objectId())) commandEnded({});
}

bool RvcDbCorridorSolidMgr::commandEnded(std::string_view) {
    const auto isErasedNow = [erased = std::exchange(erasedNow_, {})](const RvcCorridorSolidRecord& record) {
        return erased.contains(record.solidId);
    };
    const auto isAlive = [](const RvcCorridorSolidRecord& record) { return record.solidId.isAlive(); };
    for (const auto& [corridor, solids] : solidsByCorridor_) {
        if (std::ranges::any_of(solids, isAlive) || std::ranges::none_of(solids, isErasedNow)) continue;
        for (const RvcCorridorSolidRecord& record : solids) {
            if (!record.isAway()) continue;
            const auto solid = open<CxDbObject>(record.solidId, Access::write, {.acceptErased = true});
            if (!solid) continue;
            solid->eraseWithSource(false);
            solid->erase(); // now it stays away too
        }
    }
    return true;
}

void RvcDbCorridorSolidMgr::followBaselines(const RvcDbCorridor& corridor) {
    if (const auto solids = solidsByCorridor_.find(corridor.objectId()); solids != solidsByCorridor_.end())
        for (uint32_t i = 0; i < corridor.baselineCount(); ++i) {
            const Guid baseline = *corridor.getBaselineGuid(i);
            solidsAlong_[baseline].follow(corridor, i, [&](const StationMove& move) {
                for (RvcCorridorSolidRecord& record : solids->second)
                    if (record.baselineGuid == baseline && record.making.reach)
                        move(record.making.reach->span.start, record.making.reach->span.end);
            });
        }
    const auto settings = settingsByCorridor_.find(corridor.objectId());
    if (settings == settingsByCorridor_.end()) return;
    for (RvcCorridorSolidBaselineEntry& entry : settings->second.selection.baselines) {
        const auto baseline = corridor.baselineIndexFromGuid(entry.baselineGuid);
        if (!baseline) continue;
        entry.along.follow(corridor, *baseline, [&](const StationMove& move) {
            assertWriteEnabled();
            for (RvcCorridorSolidRegionGroup& group : entry.groups) {
                move(group.span.start, group.span.end);
                for (RvcCorridorSolidRegionEntry& region : group.regions)
                    move(region.span.start, region.span.end);
            }
        });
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
        if (const auto corridor = open<RvcDbCorridor>(id.id(), Access::read)) {
            resolveEntryGuids(settings.selection.baselines, *corridor);
            followBaselines(*corridor);
        }
    for (auto& [id, solids] : solidsByCorridor_)
        if (const auto corridor = open<RvcDbCorridor>(id.id(), Access::read))
            for (RvcCorridorSolidRecord& record : solids) {
                record.corridorId = id.id();
                record.resolveGuids(*corridor);
            }
}

void RvcDbCorridorSolidMgr::takeOverClones(const IdMap& ids) {
    const auto theirs = open<RvcDbCorridorSolidMgr>(getManagerId(*ids.from, false), Access::read);
    if (!theirs) return;
    const auto isCloned = [&](const RvcCorridorSolidRecord& record) { return !ids.find(record.solidId).isNull(); };
    std::map<RvcObjectReference, Solids> solids;
    for (const auto& [corridor, ofCorridor] : theirs->solidsByCorridor_) {
        if (ids.find(corridor.id()).isNull() || areUnwanted(ofCorridor)) continue;
        Solids there = ofCorridor;
        if (!std::ranges::all_of(there, &RvcCorridorSolidRecord::isAway) && std::ranges::none_of(there, isCloned))
            continue; // the corridor is copied alone
        for (RvcCorridorSolidRecord& record : there)
            if (record.isAway())
                record.leaveEntity();
            else if (!isCloned(record))
                record.solidId = {}; // the copy does without it
        solids.emplace(corridor, std::move(there));
    }
    if (solids.empty()) return;
    auto settings = theirs->settingsByCorridor_;
    std::erase_if(settings, [&](const auto& entry) { return !solids.contains(entry.first); });
    const FieldList::Visitor translate = [&](CxDbObjectId& id, bool) { id = ids.translated(id); };
    FieldList translated(translate);
    translated.map(settings);
    translated.map(solids);
    const auto ours = open<RvcDbCorridorSolidMgr>(getManagerId(*ids.to, true), Access::write);
    if (!ours) return;
    ours->assertWriteEnabled();
    ours->settingsByCorridor_.merge(settings); // those of a manager that was copied as a whole are there
    ours->solidsByCorridor_.merge(solids);
}

/// The manager names all whose names stand in the texts of solids too, and the settings by which these are written.
void RvcDbCorridorSolidMgr::collectReferences(ReferenceCollector& references) const {
    for (const std::string_view path : {exportToSolids, std::string_view()})
        references.add(commandSettings(database(), path, false));
    for (const auto& [id, solids] : solidsByCorridor_) {
        references.add(id);
        for (const RvcCorridorSolidRecord& record : solids)
            for (const CxDbObjectId named : {record.solidId, record.assemblyId, record.subassemblyId})
                references.add(named);
        const auto corridor = open<RvcDbCorridor>(id.id(), Access::read);
        if (!corridor) continue;
        references.add(corridor->codeSetStyleId());
        for (const CorridorBaseline& baseline : corridor->imp().baselines)
            for (const CxDbObjectId named : {baseline.alignmentId, baseline.profileId})
                references.add(named);
    }
}

namespace {

/// Brings up to date what a file or a copy is to hold: it may name regions by their places. Old versions know no solids
/// that are away.
template <class Settings, class Solids> void prepareForFile(Settings& settings, Solids& solids, bool holdsAway) {
    std::erase_if(settings, [&](const auto& entry) {
        const auto ofCorridor = solids.find(entry.first);
        return ofCorridor != solids.end() && areUnwanted(ofCorridor->second);
    });
    std::erase_if(solids, [](const auto& entry) { return areUnwanted(entry.second); });
    for (auto& [id, ofCorridor] : settings)
        if (const auto corridor = open<RvcDbCorridor>(id.id(), Access::read)) {
            resolveEntryIndices(ofCorridor.selection.baselines, *corridor);
            dropStaleEntries(ofCorridor.selection.baselines, *corridor);
        }
    for (auto& [id, ofCorridor] : solids) {
        const auto corridor = open<RvcDbCorridor>(id.id(), Access::read);
        const RegionPlaces places = corridor ? regionPlaces(*corridor) : RegionPlaces();
        std::erase_if(ofCorridor, [&](const RvcCorridorSolidRecord& record) {
            return record.isAway() && !(holdsAway && places.contains(record.regionGuid));
        });
        for (RvcCorridorSolidRecord& record : ofCorridor) {
            if (record.isAway()) record.leaveEntity();
            record.resolveIndices(places);
        }
    }
}

/// Leaves solids as they are made now. What undo brings back is which there are, but for those that a rebuild has
/// added.
void keepMade(const std::vector<RvcCorridorSolidRecord>& now, std::vector<RvcCorridorSolidRecord>& undone) {
    std::unordered_map<CxDbObjectId, RvcCorridorSolidRecord::Making*> known;
    std::erase_if(undone, [](const auto& record) { return record.isAddition && record.solidId.isNull(); });
    for (RvcCorridorSolidRecord& record : undone)
        if (!record.solidId.isNull()) known.emplace(record.solidId, &record.making);
    std::vector<RvcCorridorSolidRecord> added;
    for (const RvcCorridorSolidRecord& record : now)
        if (const auto found = known.find(record.solidId); found != known.end())
            *found->second = record.making;
        else if (record.isAddition)
            added.push_back(record);
    std::ranges::move(added, std::back_inserter(undone));
}

} // namespace

void RvcDbCorridorSolidMgr::fields(FieldList& file) {
    CxDbObject::fields(file);
    const bool isInFile = file.kind() == FilerKind::file;
    auto settings = settingsByCorridor_;
    auto solids = solidsByCorridor_;
    if (file.kind() != FilerKind::undo && file.writing()) prepareForFile(settings, solids, file.version() >= 1220);
    for (int copy = 0; copy < (isInFile ? 2 : 1); ++copy) { // drawings hold all of it twice
        file.map(settings);
        file.map(solids);
    }
    if (file.writing()) return;
    if (file.kind() == FilerKind::undo)
        for (const auto& [corridor, now] : solidsByCorridor_)
            keepMade(now, solids[corridor]);
    settingsByCorridor_ = std::move(settings);
    solidsByCorridor_ = std::move(solids);
    madeFrom_.clear();
}

void TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr::notify(CxDbObject* target, const RelatedChange& change) {
    const bool isSolid = dynamic_cast<const BodyEntity*>(&change.source) && change.source.wasErasedAlone();
    if (isSolid) static_cast<RvcDbCorridorSolidMgr*>(target)->solidErased(change.source.objectId());
}

void TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr::collectDependencies(const CxDbObject* target,
                                                                                  ReferenceCollector& references) {
    static_cast<const RvcDbCorridorSolidMgr*>(target)->collectReferences(references);
}
