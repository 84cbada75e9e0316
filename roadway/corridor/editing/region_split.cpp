#include "roadway/corridor/editing/region_split.h"

#include "platform/framework/resource_texts.h"
#include "roadway/corridor/editing/region_insertion.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/intersection_hooks.h"

namespace {

/// Gives a new region its part of the offset baselines. One that does not reach into a region adds nothing there.
void copyOffsetBaselines(RvcDbCorridor& corridor, uint32_t b, uint32_t old, uint32_t made,
                         const std::vector<StationSpan>& spans) {
    const std::vector<std::string> names = *corridor.getRegionOffsetBaselineNames(b, old);
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string& name = names[i];
        corridor.setOffsetBaselineAlignment(b, made, name, *corridor.getOffsetBaselineAlignmentRef(b, old, name));
        corridor.setOffsetBaselineProfile(b, made, name, *corridor.getOffsetBaselineProfileRef(b, old, name));
        corridor.setOffsetBaselineStartStation(b, made, name, spans[i].start);
        corridor.setOffsetBaselineEndStation(b, made, name, spans[i].end);
        const OffsetBaseline& from = *corridor.imp().findOffsetBaselineInfo(b, old, name);
        OffsetBaseline& to = *corridor.imp().findOffsetBaselineInfo(b, made, name);
        to.lostAlignmentId = from.lostAlignmentId;
        to.lostSourceId = from.lostSourceId;
    }
}

} // namespace

std::optional<uint32_t> splitRegionAtStation(const RvcStationRangeRecord& range, double station) {
    constexpr double shortest = 0.01;
    const CxDbObjectId id = range.corridorId;
    const uint32_t b = range.baselineIndex;
    uint32_t old = range.index;
    if (range.kind != RvcStationRangeRecord::Kind::region || station <= range.span.start + shortest ||
        station >= range.span.end - shortest)
        return {};
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    const auto settings = corridor ? readRegionSettings(*corridor, b, old) : std::nullopt;
    if (!settings) return {};

    std::vector<StationSpan> offsetSpans;
    for (const std::string& name : corridor->imp().regionAt(b, old)->offsetBaselineNames())
        offsetSpans.push_back(*corridor->imp().offsetBaselineSpan(b, old, name));
    std::set<double> edited;
    for (const double each : corridor->getMarkedStations(b))
        edited.insert(each);
    for (const auto& [each, counts] : corridor->getOverriddenStations(b))
        edited.insert(each);

    const RvcDbCorridor::RegionEnd end = *corridor->regionEndStation(b, old);
    const auto endAtJunction = corridor->imp().regionAt(b, old)->endsAtJunctions.back();
    corridor->setRegionEndStation(b, old, station, false);
    constexpr ResourceText copy{1508};
    const std::string name = *corridor->regionName(b, old) + " " + resourceText(copy);
    const auto made = insertRegion(id, b, *settings, name, {station, range.span.end});
    if (*made <= old) ++old;
    corridor->setRegionEndStation(b, *made, end.station, end.follows);
    applyRegionSettings(id, b, *made, *settings);
    const CorridorRegion& first = *corridor->imp().regionAt(b, old);
    CorridorRegion& second = *corridor->imp().editRegion(b, *made);
    second.editFlags = first.editFlags;
    second.endsAtJunctions.back() = endAtJunction;
    second.lostTargets = first.lostTargets;
    second.assemblyData = first.assemblyData; // until the next rebuild, what was entered at stations is for this one
    for (const double each : edited)
        corridor->moveStateDataToRegion(b, old, *made, each);
    corridor->setRegionVisible(b, *made, first.shown); // not before: a hidden one leaves its border to the next
    corridor->recordChange(ChangeCode::baselineBuildState, {.baseline = b, .regions = {old}});
    auto& away = corridor->imp().editRegion(b, old)->entriesAway;
    while (!away.empty() && away.rbegin()->first > station)
        second.entriesAway.insert(away.extract(std::prev(away.end())));
    corridor->updateTransitionGroups(b, old, *made);
    copyOffsetBaselines(*corridor, b, old, *made, offsetSpans);
    intersectionHooks().noteSplit(id, *corridor->getBaselineGuid(b), *corridor->getRegionGuid(b, old),
                                  *corridor->getRegionGuid(b, *made));
    return made;
}
