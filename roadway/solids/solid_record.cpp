#include "roadway/solids/solid_record.h"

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

bool RvcCorridorSolidRecord::sameSolid(const RvcCorridorSolidRecord& other) const {
    const auto identity = [](const RvcCorridorSolidRecord& record) {
        return std::tie(record.codes, record.isLink, record.baselineGuid, record.onMainBaseline, record.keyObjectId,
                        record.keyGuid, record.regionGuid, record.occurrenceIndex, record.assemblyId,
                        record.subassemblyId);
    };
    return identity(*this) == identity(other);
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
    file.valueSince(1215, baselineGuid, Guid());
    file.valueSince(1215, regionGuid, Guid());
    if (file.kind() == FilerKind::file) return;
    file.softPointer(corridorId);
    file.value(isAddition);
}

bool areUnwanted(std::span<const RvcCorridorSolidRecord> solids) {
    const auto isErased = [](const RvcCorridorSolidRecord& record) {
        return static_cast<bool>(open<CxDbObject>(record.solidId, Access::read, {.acceptErased = true}));
    };
    return std::ranges::all_of(solids, &RvcCorridorSolidRecord::isRemoved) && std::ranges::any_of(solids, isErased);
}
