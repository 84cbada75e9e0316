// Settings of the regions of a corridor, with undo.

#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/accessors.h"

namespace {

/// Stores a setting of where the region lies and how densely it has sections.
template <class Member, class V>
bool storeInStations(RvcDbCorridor& corridor, ChangeCode code, uint32_t baseline, uint32_t region, Member member,
                     const V& value, Effect effect = Effect::outdatesRegion) {
    const auto field = [member](CorridorRegion& record) -> V& { return record.stations.*member; };
    return store(corridor, code, {baseline, region}, corridor.imp().editRegion(baseline, region), field, value, effect);
}

} // namespace

bool RvcDbCorridor::deleteRegion(uint32_t baseline, uint32_t region) {
    assertReadEnabled();
    if (!imp().regionAt(baseline, region)) return false;
    recordChange(ChangeCode::regionDeleted, {baseline, region});
    return imp().deleteRegion(baseline, region);
}

bool RvcDbCorridor::setRegionAssembly(uint32_t baseline, uint32_t index, CxDbObjectId assembly) {
    assertReadEnabled();
    CorridorRegion* region = imp().editRegion(baseline, index);
    if (!region || region->assemblyId == assembly) return region;
    if (!canReferTo(*this, assembly) || !open<RvcDbAssembly>(assembly, Access::read)) return false;
    imp().recordSettings(ChangeCode::regionAssembly, {baseline, index});
    region->assemblyId = assembly;
    imp().takeOverAssembly(baseline, index);
    imp().regionChanged(baseline, index);
    return true;
}

bool RvcDbCorridor::setRegionName(uint32_t baseline, uint32_t region, const std::string& name) {
    return store(*this, ChangeCode::regionName, {baseline, region}, imp().editRegion(baseline, region),
                 &CorridorRegion::name, name, Effect::none);
}

bool RvcDbCorridor::setRegionVisible(uint32_t baseline, uint32_t region, bool visible) {
    const auto old = regionVisible(baseline, region);
    if (!old || *old == visible) return old.has_value();
    store(*this, ChangeCode::regionShown, {baseline, region}, imp().editRegion(baseline, region),
          &CorridorRegion::shown, visible, Effect::outdatesRegion);
    imp().regionEndsChanged(baseline);
    return true;
}

bool RvcDbCorridor::setRegionGuid(uint32_t baseline, uint32_t region, const Guid& guid) {
    const auto old = getRegionGuid(baseline, region);
    if (!old) return false;
    storeInStations(*this, ChangeCode::regionGuid, baseline, region, &RegionStations::guid, guid, Effect::none);
    imp().renamePlace(*old, guid);
    return true;
}

bool RvcDbCorridor::setRegionState(uint32_t baseline, uint32_t region, BuildState state) {
    assertReadEnabled();
    CorridorRegion* record = imp().editRegion(baseline, region);
    if (!record || record->build.state() == state) return record;
    recordChange(ChangeCode::regionState, {baseline, region});
    record->build.setState(state);
    return true;
}

bool RvcDbCorridor::setRegionAddedStations(uint32_t baseline, uint32_t region, const AddedStations& stations) {
    const auto old = regionAddedStations(baseline, region);
    if (!old || *old == stations) return old.has_value();
    imp().recordSettings(ChangeCode::addedStations, {baseline});
    return imp().setRegionAddedStations(baseline, region, stations);
}

// ---- Ends

static bool setRegionEnd(RvcDbCorridor& corridor, ChangeCode code, uint32_t baseline, uint32_t region, RangeEnd which,
                         double station, bool follow) {
    const auto old = which == RangeEnd::start ? corridor.regionStartStation(baseline, region)
                                              : corridor.regionEndStation(baseline, region);
    if (!old || (old->station == station && old->follows == follow)) return old.has_value();
    corridor.imp().recordSettings(code, {baseline, region});
    return corridor.imp().setRegionEnd(baseline, region, which, station, follow);
}

bool RvcDbCorridor::setRegionStartStation(uint32_t baseline, uint32_t region, double station, bool follow) {
    return setRegionEnd(*this, ChangeCode::regionStart, baseline, region, RangeEnd::start, station, follow);
}

bool RvcDbCorridor::setRegionEndStation(uint32_t baseline, uint32_t region, double station, bool follow) {
    return setRegionEnd(*this, ChangeCode::regionEnd, baseline, region, RangeEnd::end, station, follow);
}

// ---- Frequencies

bool RvcDbCorridor::setRegionTangentFrequency(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionTangentFrequency, baseline, region,
                           &RegionStations::tangentFrequency, distance);
}

bool RvcDbCorridor::setRegionCurveFrequency(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionCurveFrequency, baseline, region, &RegionStations::curveFrequency,
                           distance);
}

bool RvcDbCorridor::setRegionSpiralFrequency(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionSpiralFrequency, baseline, region, &RegionStations::spiralFrequency,
                           distance);
}

bool RvcDbCorridor::setRegionProfileCurveFrequency(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionProfileCurveFrequency, baseline, region,
                           &RegionStations::profileCurveFrequency, distance);
}

bool RvcDbCorridor::setRegionTargetCurveFrequency(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionTargetCurveFrequency, baseline, region,
                           &RegionStations::targetCurveFrequency, distance);
}

bool RvcDbCorridor::setRegionCurveMidOrdinate(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionCurveMidOrdinate, baseline, region,
                           &RegionStations::curveMidOrdinate, distance);
}

bool RvcDbCorridor::setRegionTargetCurveMidOrdinate(uint32_t baseline, uint32_t region, double distance) {
    return storeInStations(*this, ChangeCode::regionTargetCurveMidOrdinate, baseline, region,
                           &RegionStations::targetCurveMidOrdinate, distance);
}

bool RvcDbCorridor::setRegionFrequencyOptionA(uint32_t baseline, uint32_t region, uint32_t options) {
    return storeInStations(*this, ChangeCode::regionFrequencyOptionA, baseline, region,
                           &RegionStations::frequencyOptions, RegionStations::completeOptions(options));
}

bool RvcDbCorridor::setRegionFrequencyOptionB(uint32_t baseline, uint32_t region, uint32_t options) {
    return storeInStations(*this, ChangeCode::regionFrequencyOptionB, baseline, region, &RegionStations::optionB,
                           options);
}
