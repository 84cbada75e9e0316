#include "roadway/corridor/model/corridor.h"

#include "platform/base/services.h"
#include "roadway/corridor/model/baseline.h"

#include <utility>

using Imp = RvcImpCorridor;

namespace {

/// Asks a record that may be missing.
template <class Maybe, class Question> auto of(const Maybe& record, Question question) {
    using Answer = std::remove_cvref_t<decltype(question(*record))>;
    return record ? std::optional<Answer>(question(*record)) : std::nullopt;
}

} // namespace

Crvx::ErrorStatus RvcDbCorridor::recordChange(ChangeCode, const ChangeKeys&) {
    assertWriteEnabled();
    return Crvx::eOk;
}

// ---- The corridor

bool RvcDbCorridor::isOutOfDate() const { return imp().state != BuildState::upToDate; }
bool RvcDbCorridor::isAutoRebuildEnabled() const { return imp().rebuildAutomatic; }

void RvcDbCorridor::setRebuildAutomatic(bool automatic) {
    if (imp().rebuildAutomatic == automatic) return;
    recordChange(ChangeCode::rebuildAutomatic);
    imp().rebuildAutomatic = automatic;
}

CxDbObjectId RvcDbCorridor::styleId() const {
    assertReadEnabled();
    return imp().styleId;
}

CxDbObjectId RvcDbCorridor::codeSetStyleId() const {
    assertReadEnabled();
    return imp().codeSetStyleId;
}

bool RvcDbCorridor::isCodeOn(ElementKind kind, std::string_view code) const {
    assertReadEnabled();
    return imp().codeSwitches.isOn(kind, code);
}

Crvx::ErrorStatus RvcDbCorridor::subGetGeomExtents(CxDbExtents& extents) const {
    assertReadEnabled();
    extents = {imp().extentsMin, imp().extentsMax};
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbCorridor::subTransformBy(const CxGeMatrix3d& transform) {
    if (!DrawingOperation::isTransform(RvcBaseServices::operation(database())) || transform.isEqualTo({}))
        return Crvx::eOk;
    assertWriteEnabled();
    for (Imp::BASELINE& baseline : imp().baselines)
        for (Imp::BASELINE_FEATURE_LINES& lines : baseline.featureLines)
            lines.transformBy(transform);
    return Crvx::eOk;
}

// ---- Baselines

uint32_t RvcDbCorridor::baselineCount() const {
    assertReadEnabled();
    return imp().baselineCount();
}

std::optional<Guid> RvcDbCorridor::getBaselineGuid(uint32_t baseline) const {
    assertReadEnabled();
    return of(imp().baselineAt(baseline), [](auto& record) { return record.guid; });
}

std::optional<uint32_t> RvcDbCorridor::baselineIndexFromGuid(const Guid& guid) const {
    assertReadEnabled();
    return imp().baselineIndexFromGuid(guid);
}

std::optional<CxDbObjectId> RvcDbCorridor::baselineAlignmentId(uint32_t baseline) const {
    assertReadEnabled();
    return of(imp().baselineAt(baseline), [](auto& record) { return record.alignmentId; });
}

std::optional<CxDbObjectId> RvcDbCorridor::baselineProfileId(uint32_t baseline) const {
    assertReadEnabled();
    return of(imp().baselineAt(baseline), [](auto& record) { return record.profileId; });
}

std::optional<std::set<double>> RvcDbCorridor::baselineStations(uint32_t baseline) const {
    assertReadEnabled();
    return of(imp().baselineAt(baseline), [](auto& record) { return record.stations(); });
}

std::optional<std::vector<AddedStation>> RvcDbCorridor::getBaselineAdditionalStations(uint32_t baseline) const {
    assertReadEnabled();
    return of(imp().baselineAt(baseline), [](auto& record) { return record.addedStations.getStations(); });
}

uint32_t RvcDbCorridor::shownRegionCount(uint32_t baseline) const {
    assertReadEnabled();
    return imp().shownRegionCount(baseline);
}

uint32_t RvcDbCorridor::totalShownRegionCount() const {
    assertReadEnabled();
    return imp().totalShownRegionCount();
}

std::map<int, std::vector<uint32_t>> RvcDbCorridor::getBaselineDependencyLevels() const {
    assertReadEnabled();
    return imp().getBaselineDependencyLevels();
}

uint32_t RvcDbCorridor::addBaseline(CxDbObjectId source, bool isFeatureLine) {
    const Guid guid = Guid::create();
    recordChange(ChangeCode::baselineAdded, {.guids = {&guid, 1}});
    return imp().addBaseline(source, {}, guid, isFeatureLine);
}

bool RvcDbCorridor::deleteBaseline(uint32_t baseline) {
    assertReadEnabled();
    if (!imp().baselineAt(baseline)) return false;
    recordChange(ChangeCode::baselineDeleted, {.baseline = baseline});
    return imp().deleteBaseline(baseline);
}

bool RvcDbCorridor::deleteBaselines(const std::vector<Guid>& guids) {
    recordChange(ChangeCode::baselinesDeleted, {.guids = guids});
    return imp().deleteBaselines(guids);
}

bool RvcDbCorridor::setBaselineSource(uint32_t baseline, CxDbObjectId source, bool isFeatureLine) {
    assertReadEnabled();
    const Imp::BASELINE* record = imp().baselineAt(baseline);
    if (!record) return false;
    if (source == (record->sourceId.isNull() ? record->alignmentId : record->sourceId)) return true;
    recordChange(ChangeCode::baselineSource, {.baseline = baseline});
    return imp().setBaselineSource(baseline, source, isFeatureLine);
}

bool RvcDbCorridor::setBaselineGuid(uint32_t baseline, const Guid& guid) {
    const auto old = getBaselineGuid(baseline);
    if (!old || *old == guid) return old.has_value();
    recordChange(ChangeCode::baselineGuid, {.baseline = baseline});
    return imp().setBaselineGuid(baseline, guid);
}

// ---- Regions

std::optional<uint32_t> RvcDbCorridor::regionCount(uint32_t baseline) const {
    assertReadEnabled();
    return of(imp().baselineAt(baseline), [](auto& record) { return static_cast<uint32_t>(record.regions.size()); });
}

std::optional<Guid> RvcDbCorridor::getRegionGuid(uint32_t baseline, uint32_t region) const {
    assertReadEnabled();
    return of(imp().regionAt(baseline, region), [](auto& record) { return record.stations.guid; });
}

std::optional<BuildState> RvcDbCorridor::regionState(uint32_t baseline, uint32_t region) const {
    assertReadEnabled();
    return of(imp().regionAt(baseline, region), [](auto& record) { return record.stations.regionState; });
}

bool RvcDbCorridor::regionHasResults(uint32_t baseline, uint32_t region) const {
    assertReadEnabled();
    const Imp::ASSEMBLY_INFO* record = imp().regionAt(baseline, region);
    return record && !record->stationData().empty();
}

std::optional<uint32_t> RvcDbCorridor::regionIndexAtStation(uint32_t baseline, double station) const {
    assertReadEnabled();
    return imp().regionIndexAtStation(baseline, station);
}

std::optional<RvcVantrelRoadwayParams> RvcDbCorridor::getRegionSubassemblyParams(uint32_t baseline, uint32_t region,
                                                                                 CxDbObjectId subassembly) const {
    assertReadEnabled();
    const Imp::ASSEMBLY_INFO* record = imp().regionAt(baseline, region);
    if (!record) return {};
    const auto found = record->subassemblyParams.find(subassembly);
    return found == record->subassemblyParams.end() ? std::nullopt : std::optional(found->second);
}

bool RvcDbCorridor::hasUncodedElements(ElementKind kind) const {
    assertReadEnabled();
    return !imp().collectUncoded(kind).empty();
}

bool RvcDbCorridor::deleteRegion(uint32_t baseline, uint32_t region) {
    assertReadEnabled();
    if (!imp().regionAt(baseline, region)) return false;
    recordChange(ChangeCode::regionDeleted, {.baseline = baseline, .region = region});
    return imp().deleteRegion(baseline, region);
}

bool RvcDbCorridor::setRegionStartStation(uint32_t baseline, uint32_t region, double station, bool follow) {
    assertReadEnabled();
    const Imp::ASSEMBLY_INFO* record = imp().regionAt(baseline, region);
    if (!record) return false;
    const StationRange& range = record->stations.range;
    if (range.start() == station && range.followsStart == follow) return true;
    recordChange(ChangeCode::regionStart, {.baseline = baseline, .region = region});
    return imp().setRegionStartStation(baseline, region, station, follow);
}

bool RvcDbCorridor::setRegionEndStation(uint32_t baseline, uint32_t region, double station, bool follow) {
    assertReadEnabled();
    const Imp::ASSEMBLY_INFO* record = imp().regionAt(baseline, region);
    if (!record) return false;
    const StationRange& range = record->stations.range;
    if (range.end() == station && range.followsEnd == follow) return true;
    recordChange(ChangeCode::regionEnd, {.baseline = baseline, .region = region});
    return imp().setRegionEndStation(baseline, region, station, follow);
}

bool RvcDbCorridor::setRegionFrequency(ChangeCode code, double Imp::ASSEMBLY_STATIONS::*distance, uint32_t baseline,
                                       uint32_t region, double value) {
    assertReadEnabled();
    const Imp::ASSEMBLY_INFO* record = imp().regionAt(baseline, region);
    if (!record || record->stations.*distance == value) return record;
    recordChange(code, {.baseline = baseline, .region = region});
    return imp().setRegionFrequency(baseline, region, distance, value);
}

bool RvcDbCorridor::setRegionCurveMidOrdinate(uint32_t baseline, uint32_t region, double value) {
    return setRegionFrequency(ChangeCode::regionCurveMidOrdinate, &Imp::ASSEMBLY_STATIONS::curveMidOrdinate, baseline,
                              region, value);
}

bool RvcDbCorridor::setRegionTargetCurveMidOrdinate(uint32_t baseline, uint32_t region, double value) {
    return setRegionFrequency(ChangeCode::regionTargetCurveMidOrdinate, &Imp::ASSEMBLY_STATIONS::targetCurveMidOrdinate,
                              baseline, region, value);
}

bool RvcDbCorridor::setRegionTargetCurveFrequency(uint32_t baseline, uint32_t region, double value) {
    return setRegionFrequency(ChangeCode::regionTargetCurveFrequency, &Imp::ASSEMBLY_STATIONS::targetCurveFrequency,
                              baseline, region, value);
}

// ---- Offset baselines

std::optional<std::vector<std::string>> RvcDbCorridor::getRegionOffsetBaselineNames(uint32_t baseline,
                                                                                    uint32_t region) const {
    assertReadEnabled();
    return of(imp().regionAt(baseline, region), [](auto& record) { return record.offsetBaselineNames(); });
}

std::optional<CxDbObjectId> RvcDbCorridor::getOffsetBaselineAlignmentId(uint32_t baseline, uint32_t region,
                                                                        std::string_view name) const {
    assertReadEnabled();
    return of(imp().findOffsetBaselineInfo(baseline, region, name),
              [](auto& record) { return record.offsetAlignmentId; });
}

std::optional<CxDbObjectId> RvcDbCorridor::getOffsetBaselineProfileId(uint32_t baseline, uint32_t region,
                                                                      std::string_view name) const {
    assertReadEnabled();
    return of(imp().findOffsetBaselineInfo(baseline, region, name),
              [](auto& record) { return record.offsetProfileId; });
}

std::optional<bool> RvcDbCorridor::getOffsetBaselineStartFollows(uint32_t baseline, uint32_t region,
                                                                 std::string_view name) const {
    assertReadEnabled();
    return of(imp().findOffsetBaselineInfo(baseline, region, name),
              [](auto& record) { return record.range.followsStart; });
}

std::optional<double> RvcDbCorridor::getOffsetBaselineStartStation(uint32_t baseline, uint32_t region,
                                                                   std::string_view name) const {
    assertReadEnabled();
    return of(imp().offsetBaselineSpan(baseline, region, name), [](auto& span) { return span.start; });
}

std::optional<double> RvcDbCorridor::getOffsetBaselineEndStation(uint32_t baseline, uint32_t region,
                                                                 std::string_view name) const {
    assertReadEnabled();
    return of(imp().offsetBaselineSpan(baseline, region, name), [](auto& span) { return span.end; });
}

void RvcDbCorridor::setOffsetBaselineStationMap(uint32_t baseline, uint32_t region, std::string_view name,
                                                const std::set<std::pair<double, double>>& stations) {
    recordChange(ChangeCode::offsetStationMap, {.baseline = baseline, .region = region, .name = name});
    if (auto* record = imp().findOffsetBaselineInfo(baseline, region, name)) record->stationValues = stations;
}

void RvcDbCorridor::addAlignmentStationRecord(Imp::POINT_RECORD record) {
    assertWriteEnabled();
    imp().addAlignmentStationRecord(std::move(record));
}

bool RvcDbCorridor::drawCorridorOutlines() const {
    assertReadEnabled();
    return imp().drawCorridorOutlines();
}

std::set<CxDbObjectId> collectCorridorAlignmentIds(const RvcDbCorridor& corridor) {
    corridor.assertReadEnabled();
    std::set<CxDbObjectId> ids;
    for (const Imp::BASELINE& baseline : corridor.imp().baselines) {
        ids.insert(baseline.alignmentId);
        for (const Imp::ASSEMBLY_INFO& region : baseline.regions)
            for (const Imp::OFFSET_BASELINE_INFO& offset : region.offsetBaselines)
                if (region.assemblyData.getOffsetBaselineByGuid(offset.key)) ids.insert(offset.offsetAlignmentId);
    }
    ids.erase(CxDbObjectId());
    return ids;
}
