#include "roadway/corridor/editing/region_split.h"

#include "platform/framework/resource_texts.h"
#include "roadway/corridor/editing/region_insertion.h"
#include "roadway/corridor/editing/region_parts.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/intersection_hooks.h"

/// Hands a new region all that users have set in another one.
static void handSettings(RvcDbCorridor& corridor, uint32_t b, uint32_t from, uint32_t to) {
    applyRegionSettings(corridor, b, to, *readRegionSettings(corridor, b, from));
    const CorridorRegion& first = *std::as_const(corridor).imp().regionAt(b, from);
    CorridorRegion& second = *corridor.imp().editRegion(b, to);
    second.subassemblyParams = first.subassemblyParams;
    second.editFlags = first.editFlags;
    second.lostTargets = first.lostTargets;
    second.assemblyData = first.assemblyData; // until the next rebuild, what was entered at stations is for this one
    for (const auto offsets : {&CorridorRegion::offsetBaselines, &CorridorRegion::offsetsAway}) {
        (second.*offsets).clear();
        for (const OffsetBaseline& each : first.*offsets)
            (second.*offsets)
                .push_back(each.copy(corridor.imp().stationReferenceKind, *corridor.baselineAlignmentId(b)));
    }
    corridor.updateTransitionGroups(b, from, to);
}

std::optional<uint32_t> insertRegionLike(RvcDbCorridor& corridor, uint32_t b, uint32_t region,
                                         const StationSpan& span) {
    const Guid guid = *corridor.getRegionGuid(b, region);
    const auto made =
        insertRegion(corridor, b, *readRegionSettings(corridor, b, region), *corridor.regionName(b, region), span);
    if (!made) return {};
    const uint32_t from = *corridor.regionIndexFromGuid(b, guid);
    handSettings(corridor, b, from, *made);
    corridor.setRegionVisible(b, *made, *corridor.regionVisible(b, from));
    return made;
}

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

    const RvcDbCorridor::RegionEnd end = *corridor->regionEndStation(b, old);
    becomeWhole(*corridor, b, old);
    constexpr ResourceText copy{1508};
    const std::string name = *corridor->regionName(b, old) + " " + resourceText(copy);
    const auto made = insertRegion(*corridor, b, *settings, name, {station, range.span.end});
    if (*made <= old) ++old;
    corridor->setRegionEndStation(b, *made, end.station, end.follows);
    handOver(*corridor, b, old, *made);
    corridor->setRegionEndStation(b, old, station, false);
    handSettings(*corridor, b, old, *made);
    CorridorRegion& first = *corridor->imp().editRegion(b, old);
    CorridorRegion& second = *corridor->imp().editRegion(b, *made);
    for (const double each : first.StationMap::stations())
        corridor->moveStateDataToRegion(b, old, *made, each);
    if (const RvcRoadwayStateData* atBorder = first.dataAtStation(station)) // it belongs to both
        second.putStationData(station, *atBorder);
    corridor->setRegionVisible(b, *made, first.shown); // not before: a hidden one leaves its border to the next
    corridor->recordChange(ChangeCode::baselineBuildState, {.baseline = b, .regions = {old}});
    StationMap::StationData& away = first.entriesAway;
    second.entriesAway = {away.lower_bound(station - corridorTolerance), away.end()};
    away.erase(away.upper_bound(station + corridorTolerance), away.end());
    intersectionHooks().noteSplit(id, *corridor->getBaselineGuid(b), *corridor->getRegionGuid(b, old),
                                  *corridor->getRegionGuid(b, *made));
    return made;
}
