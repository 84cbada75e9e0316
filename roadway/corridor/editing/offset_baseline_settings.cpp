// Settings of the offset baselines of a corridor, with undo.

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/made_from.h"

namespace {

// Frame for edits that affect a region: find, record, edit, report. The record is made before the
// callback runs, while the old values are still in place, and regionChanged follows once the new
// ones are. If the offset baseline is not found, none of the three happens and the result is
// false.
template <class Change>
bool change(RvcDbCorridor& corridor, ChangeCode code, uint32_t baseline, uint32_t region, std::string_view name,
            Change change) {
    OffsetBaseline* offset = corridor.imp().findOffsetBaselineInfo(baseline, region, name);
    if (!offset) return false;
    corridor.imp().recordSettings(code, {baseline, region});
    change(*offset);
    corridor.imp().regionChanged(baseline, region);
    return true;
}

bool setEnd(RvcDbCorridor& corridor, ChangeCode code, uint32_t baseline, uint32_t region, std::string_view name,
            RangeEnd which, double station) {
    const RvcImpCorridor& model = corridor.imp();
    const auto old = model.offsetBaselineSpan(baseline, region, name);
    // An end that is already at the station needs no record and leaves the region as it is. The
    // result is then true; it is false only if there is no such offset baseline.
    if (!old || old->at(which) == station) return old.has_value();
    return change(corridor, code, baseline, region, name, [&](OffsetBaseline& offset) {
        const auto alignment = open<RvcDbAlignment>(model.baselines[baseline].alignmentId, Access::read);
        // The region is known to exist here, because an offset baseline was found in it, so the
        // result of regionAt is used unchecked. The alignment is opened to express the region's
        // own end as a station.
        const double limit = model.regionAt(baseline, region)->stations.range.on(alignment.get()).at(which);
        const double tolerance = CxGeContext::gTol.equalPoint;
        // An end at or outside that of the region follows the region from then on. For a region
        // from 100 to 200, a start of 95 is stored as 100 and follows, a start of 120 stays 120
        // and does not, and an end of 205 becomes 200 and follows. The tolerance keeps rounding
        // differences from breaking the link.
        const bool follows = which == RangeEnd::start ? RvcGeUtils::fuzzyLessThanEq(station, limit, tolerance)
                                                      : RvcGeUtils::fuzzyGreaterThanEq(station, limit, tolerance);
        offset.range.set(which, follows ? limit : station, follows);
    });
}

/// Changes along what an offset baseline runs. Lines that were made for it stay.
template <class Change>
bool changeLine(RvcDbCorridor& corridor, ChangeCode code, uint32_t baseline, uint32_t region, std::string_view name,
                Change changeIt) {
    // This has to come before the callback, which overwrites the ids in the region's record. A
    // missing region is passed over here, since change() then reports it with false.
    if (const CorridorRegion* record = corridor.imp().regionAt(baseline, region)) keepLines(madeLinesOf(*record));
    return change(corridor, code, baseline, region, name, changeIt);
}

/// Whether an offset baseline can run along a line, or along one that is made for it from its source.
bool canRunAlong(const RvcDbCorridor& corridor, const RvcDbCorridor::OffsetLine& line) {
    // If there is a source, the source must pass the test for running along it, and the line made
    // from it need only be one that the corridor can refer to. The inner calls pass an id and so
    // pick another overload, not this function again.
    return line.source.isNull() ? canRunAlong(corridor, line.id)
                                : canReferTo(corridor, line.id) && canRunAlong(corridor, line.source);
}

} // namespace

bool RvcDbCorridor::setOffsetBaselineAlignment(uint32_t baseline, uint32_t region, std::string_view name,
                                               const OffsetLine& line) {
    // A line that is already in use is accepted before any check, and nothing is recorded.
    if (getOffsetBaselineAlignmentId(baseline, region, name) == line.id) return true;
    if (!canRunAlong(*this, line)) return false;
    return changeLine(*this, ChangeCode::offsetAlignment, baseline, region, name, [&](OffsetBaseline& offset) {
        // The old line loses its mark while offsetAlignmentId still names it; after the
        // assignments below it could not be reached. Only a line with a source is marked, matching
        // the test of creationAlignmentId that removes the mark next time.
        if (!offset.creationAlignmentId.isNull()) markFollowingAlignment(offset.offsetAlignmentId, false);
        if (!line.source.isNull()) markFollowingAlignment(line.id);
        offset.offsetAlignmentId = line.id;
        offset.creationAlignmentId = line.source;
        offset.lostAlignmentId = offset.lostSourceId = {};
    });
}

bool RvcDbCorridor::setOffsetBaselineProfile(uint32_t baseline, uint32_t region, std::string_view name,
                                             const OffsetLine& line) {
    if (getOffsetBaselineProfileId(baseline, region, name) == line.id) return true;
    if (!canRunAlong(*this, line)) return false;
    return changeLine(*this, ChangeCode::offsetProfile, baseline, region, name, [&](OffsetBaseline& offset) {
        offset.offsetProfileId = line.id;
        // Null for a line without a source, so a source left from the previous profile does not
        // linger.
        offset.secondProfileId = line.source;
    });
}

bool RvcDbCorridor::setOffsetBaselineStartStation(uint32_t baseline, uint32_t region, std::string_view name,
                                                  double station) {
    return setEnd(*this, ChangeCode::offsetStart, baseline, region, name, RangeEnd::start, station);
}

bool RvcDbCorridor::setOffsetBaselineEndStation(uint32_t baseline, uint32_t region, std::string_view name,
                                                double station) {
    return setEnd(*this, ChangeCode::offsetEnd, baseline, region, name, RangeEnd::end, station);
}

bool RvcDbCorridor::setOffsetBaselineStartFollows(uint32_t baseline, uint32_t region, std::string_view name,
                                                  bool follows) {
    return store(
        *this, ChangeCode::offsetFollowsStart, {baseline, region}, imp().findOffsetBaselineInfo(baseline, region, name),
        [](OffsetBaseline& offset) -> bool& { return offset.range.followsStart; }, follows, Effect::outdatesRegion);
}

bool RvcDbCorridor::setOffsetBaselineEndFollows(uint32_t baseline, uint32_t region, std::string_view name,
                                                bool follows) {
    return store(
        *this, ChangeCode::offsetFollowsEnd, {baseline, region}, imp().findOffsetBaselineInfo(baseline, region, name),
        [](OffsetBaseline& offset) -> bool& { return offset.range.followsEnd; }, follows, Effect::outdatesRegion);
}

bool RvcDbCorridor::setOffsetBaselineStationMap(uint32_t baseline, uint32_t region, std::string_view name,
                                                const StationPairs& stations) {
    // Unlike the two setters above, this passes Effect::none, so a new map does not ask for the
    // region to be outdated.
    return store(*this, ChangeCode::offsetStationMap, {baseline, region},
                 imp().findOffsetBaselineInfo(baseline, region, name), &OffsetBaseline::stationValues, stations,
                 Effect::none);
}

std::optional<std::string> RvcDbCorridor::findAssemblyOffsetNameByGuid(const Guid& guid) const {
    // The name comes from the assembly data of a region, not from its list of offset baselines.
    for (const auto& baseline : readable(*this).baselines)
        for (const auto& region : baseline.regions)
            if (const auto* offset = region.assemblyData.getOffsetBaselineByGuid(guid)) return offset->name;
    return {};
}

bool RvcImpCorridor::addOffsetBaselineInfo(uint32_t baseline, uint32_t index, const Guid& assemblyBaseline,
                                           CxDbObjectId alignment, CxDbObjectId profile) {
    CorridorRegion* region = editRegion(baseline, index);
    if (!region) return false;
    const StationSpan span = region->stations.range.span();
    // The new entry begins with the full span of its region, for example 100 to 200. Indexing
    // `baselines` is within range, because editRegion has just found a region in that baseline.
    auto& added = region->offsetBaselines.emplace_back(stationReferenceKind, baselines[baseline].alignmentId, span);
    added.key = assemblyBaseline;
    added.offsetAlignmentId = alignment;
    added.offsetProfileId = profile;
    return true;
}
