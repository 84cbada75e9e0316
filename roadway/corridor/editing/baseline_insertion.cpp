// Adding baselines to a corridor, and deleting them.

#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/made_from.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

uint32_t RvcImpCorridor::addBaseline(CxDbObjectId source, CxDbObjectId profile, const Guid& guid, bool isFeatureLine) {
    CorridorBaseline& baseline = baselines.emplace_back(stationReferenceKind, source, isFeatureLine);
    baseline.profileId = profile;
    baseline.guid = guid;
    structureChanged();
    return baselineCount() - 1;
}

bool RvcImpCorridor::deleteBaseline(uint32_t index) {
    const CorridorBaseline* baseline = baselineAt(index);
    if (!baseline) return false;
    const Guid guid = baseline->guid;
    const MadeLines made = madeLinesOf(*baseline);
    baselines.erase(baselines.begin() + index);
    editLineAddresses([&](FeatureLineAddress& line) { line.baselineRemoved(index, guid); });
    structureChanged();
    eraseLinesLetGo(made, *this);
    return true;
}

uint32_t RvcDbCorridor::addBaseline(CxDbObjectId source, bool isFeatureLine) {
    if (!canRunAlong(*this, source)) return noIndex;
    recordChange(ChangeCode::baselineAdded, {.baseline = baselineCount()});
    return imp().addBaseline(source, {}, Guid::create(), isFeatureLine);
}

bool RvcDbCorridor::deleteBaseline(uint32_t baseline) {
    assertReadEnabled();
    if (!imp().baselineAt(baseline)) return false;
    recordChange(ChangeCode::baselineDeleted, {.baseline = baseline});
    return imp().deleteBaseline(baseline);
}

bool RvcDbCorridor::deleteBaselines(const std::vector<Guid>& guids) {
    bool deleted = false;
    for (const Guid& guid : guids)
        if (const auto baseline = guid.isNull() ? std::nullopt : baselineIndexFromGuid(guid))
            deleted |= deleteBaseline(*baseline);
    return deleted;
}
