// Adding, removing and changing the baselines of a corridor.

#include "platform/profiles/profile.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/made_from.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

uint32_t RvcImpCorridor::baselineCount() const { return static_cast<uint32_t>(baselines.size()); }

const CorridorBaseline* RvcImpCorridor::baselineAt(uint32_t index) const {
    return index < baselines.size() ? &baselines[index] : nullptr;
}

CorridorBaseline* RvcImpCorridor::editBaseline(uint32_t index) {
    return index < baselines.size() ? &baselines[index] : nullptr;
}

// Places shift when a baseline is deleted but guids do not, so callers that keep a guid look the
// place up anew. An unknown guid gives no value rather than a place past the end.
std::optional<uint32_t> RvcImpCorridor::baselineIndexFromGuid(const Guid& guid) const {
    const auto found = std::ranges::find(baselines, guid, &CorridorBaseline::guid);
    if (found == baselines.end()) return {};
    return static_cast<uint32_t>(found - baselines.begin());
}

uint32_t RvcImpCorridor::shownRegionCount(uint32_t index) const {
    const CorridorBaseline* baseline = baselineAt(index);
    // A disabled baseline counts as having no shown regions, whatever its regions say themselves,
    // and so does an index out of range.
    if (!baseline || !baseline->enabled) return 0;
    return static_cast<uint32_t>(std::ranges::count(baseline->regions, true, &CorridorRegion::shown));
}

uint32_t RvcImpCorridor::totalShownRegionCount() const {
    uint32_t total = 0;
    for (uint32_t i = 0; i < baselines.size(); ++i)
        total += shownRegionCount(i);
    return total;
}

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
    // Copied, because the erase below destroys the record that `baseline` points to, while the
    // line addresses still need its guid afterwards.
    const Guid guid = baseline->guid;
    // Collected while the baseline still exists. The lines themselves can only go at the end, once
    // the corridor no longer has the baseline.
    const MadeLines made = madeLinesOf(*baseline);
    baselines.erase(baselines.begin() + index);
    // Later baselines have moved down by now: after deleting 1 of 0 to 3, the former 2 is 1 and
    // the former 3 is 2. Addresses that hold a place have to follow.
    editLineAddresses([&](FeatureLineAddress& line) { line.baselineRemoved(index, guid); });
    structureChanged();
    eraseLinesLetGo(made, *this);
    return true;
}

bool RvcImpCorridor::setBaselineSource(uint32_t index, CxDbObjectId source, bool isFeatureLine) {
    CorridorBaseline* baseline = editBaseline(index);
    if (!baseline) return false;
    // A feature line becomes the source and leaves the alignment as it is. An alignment clears the
    // source, and is set only when it differs from the present one.
    baseline->sourceId = isFeatureLine ? source : CxDbObjectId();
    if (!isFeatureLine && source != baseline->alignmentId) baseline->setAlignment(source, stationReferenceKind);
    structureChanged(index);
    return true;
}

bool RvcImpCorridor::setBaselineAdditionalStations(uint32_t index, const AddedStations& stations) {
    CorridorBaseline* baseline = editBaseline(index);
    if (!baseline) return false;
    baseline->addedStations.setStations(stations);
    structureChanged(index);
    return true;
}

void RvcImpCorridor::setStationReferenceKind(StationReferenceKind kind) {
    // The references are already of this kind, so there is nothing to convert. Otherwise the
    // member changes first, and baselines added later are constructed with the new kind.
    if (kind == stationReferenceKind) return;
    stationReferenceKind = kind;
    for (CorridorBaseline& baseline : baselines)
        baseline.convertStationReferences(kind);
}

CxDbObjectId CorridorBaseline::madeProfileId() const {
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read, {.acceptErased = true});
    // Gives the profile only if the baseline has a source and the profile belongs to its present
    // alignment; otherwise a null id. An erased profile still counts.
    return !sourceId.isNull() && profile && profile->alignmentId() == alignmentId ? profileId : CxDbObjectId();
}
