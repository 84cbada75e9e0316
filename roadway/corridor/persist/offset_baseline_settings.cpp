// Settings of the offset baselines of a corridor, with undo.

#include "platform/land/alignment.h"
#include "platform/math/fuzzy.h"
#include "roadway/corridor/model/accessors.h"

using Offset = RvcImpCorridor::OFFSET_BASELINE_INFO;

namespace {

template <class Change>
bool change(RvcDbCorridor& corridor, ChangeCode code, uint32_t baseline, uint32_t region, std::string_view name,
            Change change) {
    Offset* offset = corridor.imp().findOffsetBaselineInfo(baseline, region, name);
    if (!offset) return false;
    corridor.recordChange(code, {baseline, region});
    change(*offset);
    corridor.imp().structureChanged(baseline);
    return true;
}

StationSpan spanOfRegion(const RvcImpCorridor& model, uint32_t baseline, uint32_t region) {
    const auto alignment = open<RvcDbAlignment>(model.baselines[baseline].alignmentId, Access::read);
    return model.regionAt(baseline, region)->stations.range.on(alignment.get());
}

} // namespace

bool RvcDbCorridor::setOffsetBaselineAlignment(uint32_t baseline, uint32_t region, std::string_view name,
                                               const OffsetLine& line) {
    if (getOffsetBaselineAlignmentId(baseline, region, name) == line.id) return true;
    return change(*this, ChangeCode::offsetAlignment, baseline, region, name, [&](Offset& offset) {
        offset.offsetAlignmentId = line.id;
        offset.creationAlignmentId = line.source;
    });
}

bool RvcDbCorridor::setOffsetBaselineProfile(uint32_t baseline, uint32_t region, std::string_view name,
                                             const OffsetLine& line) {
    if (getOffsetBaselineProfileId(baseline, region, name) == line.id) return true;
    return change(*this, ChangeCode::offsetProfile, baseline, region, name, [&](Offset& offset) {
        offset.offsetProfileId = line.id;
        offset.secondProfileId = line.source;
    });
}

bool RvcDbCorridor::setOffsetBaselineStartStation(uint32_t baseline, uint32_t region, std::string_view name,
                                                  double station) {
    if (getOffsetBaselineStartStation(baseline, region, name) == station) return true;
    return change(*this, ChangeCode::offsetStart, baseline, region, name, [&](Offset& offset) {
        const double start = spanOfRegion(imp(), baseline, region).start;
        offset.range.followsStart = RvcGeUtils::fuzzyLessThanEq(station, start, CxGeContext::gTol.equalPoint);
        offset.range.setStart(offset.range.followsStart ? start : station);
    });
}

bool RvcDbCorridor::setOffsetBaselineEndStation(uint32_t baseline, uint32_t region, std::string_view name,
                                                double station) {
    if (getOffsetBaselineEndStation(baseline, region, name) == station) return true;
    return change(*this, ChangeCode::offsetEnd, baseline, region, name, [&](Offset& offset) {
        const double end = spanOfRegion(imp(), baseline, region).end;
        offset.range.followsEnd = RvcGeUtils::fuzzyGreaterThanEq(station, end, CxGeContext::gTol.equalPoint);
        offset.range.setEnd(offset.range.followsEnd ? end : station);
    });
}

bool RvcDbCorridor::setOffsetBaselineStartFollows(uint32_t baseline, uint32_t region, std::string_view name,
                                                  bool follows) {
    if (getOffsetBaselineStartFollows(baseline, region, name) == follows) return true;
    return change(*this, ChangeCode::offsetFollowsStart, baseline, region, name,
                  [&](Offset& offset) { offset.range.followsStart = follows; });
}

bool RvcDbCorridor::setOffsetBaselineEndFollows(uint32_t baseline, uint32_t region, std::string_view name,
                                                bool follows) {
    if (getOffsetBaselineEndFollows(baseline, region, name) == follows) return true;
    return change(*this, ChangeCode::offsetFollowsEnd, baseline, region, name,
                  [&](Offset& offset) { offset.range.followsEnd = follows; });
}

bool RvcDbCorridor::setOffsetBaselineStationMap(uint32_t baseline, uint32_t region, std::string_view name,
                                                const std::map<double, double>& stations) {
    return store(*this, ChangeCode::offsetStationMap, {baseline, region},
                 imp().findOffsetBaselineInfo(baseline, region, name), &Offset::stationValues, stations, Effect::none);
}
