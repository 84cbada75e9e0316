/*
 * Moves settings between regions of a corridor, makes new regions, splits them, and drops flagged
 * points. The settings record is what travels: readRegionSettings copies it out of one region,
 * insertRegion takes assembly and frequency from it for a new one, and applyRegionSettings writes
 * all or one part of it into a region that exists. splitRegionAtStation chains these three and
 * then carries over by hand what the record does not hold. insertRegion, applyRegionSettings and
 * splitRegionAtStation open the corridor for write by its id; the others work on one that the
 * caller has open.
 */
#include "roadway/corridor/model/region_services.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/geometry/fuzzy.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/intersection_hooks.h"

using Settings = RvcRegionSettingsRecord;

namespace {

bool applyFrequencies(RvcDbCorridor& corridor, uint32_t b, uint32_t r, RvcRegionFrequency frequency) {
    // The options are completed before they go to store, so the region gets the completed form
    // even where the record held less.
    frequency.frequencyOptions = RegionStations::completeOptions(frequency.frequencyOptions);
    const auto stored = [](CorridorRegion& region) -> RvcRegionFrequency& { return region.stations; };
    return store(corridor, ChangeCode::regionFrequencyOptionA, {b, r}, corridor.imp().editRegion(b, r), stored,
                 frequency);
}

bool applyTargets(RvcDbCorridor& corridor, uint32_t b, uint32_t r, const Settings& settings) {
    // Targets are keyed by subassembly, so they mean something only in a region that applies the
    // same assembly.
    if (corridor.regionAssembly(b, r) != settings.assemblyId) return false;
    for (const auto& [subassembly, params] : settings.targets)
        for (const ParamKind kind : targetKinds)
            corridor.setRegionTargets({b, r, subassembly, kind}, params.map(kind));
    return store(corridor, ChangeCode::offsetTargets, {b, r}, corridor.imp().editRegion(b, r),
                 &CorridorRegion::targetLayers, settings.targetLayers);
}

/// Gives a new region its part of the offset baselines. One that does not reach into a region adds nothing there.
void copyOffsetBaselines(RvcDbCorridor& corridor, uint32_t b, uint32_t old, uint32_t made,
                         const std::vector<StationSpan>& spans) {
    // Names and spans are matched by position: spans[i] must be that of names[i], so the caller
    // has to collect the spans in this same order.
    const std::vector<std::string> names = *corridor.getRegionOffsetBaselineNames(b, old);
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string& name = names[i];
        corridor.setOffsetBaselineAlignment(b, made, name, *corridor.getOffsetBaselineAlignmentRef(b, old, name));
        corridor.setOffsetBaselineProfile(b, made, name, *corridor.getOffsetBaselineProfileRef(b, old, name));
        corridor.setOffsetBaselineStartStation(b, made, name, spans[i].start);
        corridor.setOffsetBaselineEndStation(b, made, name, spans[i].end);
        // The setters above do not take the two lost ids, so these go straight from entry to
        // entry. The entry of the new region is looked up only after the setters have been called
        // with its name.
        const OffsetBaseline& from = *corridor.imp().findOffsetBaselineInfo(b, old, name);
        OffsetBaseline& to = *corridor.imp().findOffsetBaselineInfo(b, made, name);
        to.lostAlignmentId = from.lostAlignmentId;
        to.lostSourceId = from.lostSourceId;
    }
}

} // namespace

std::optional<Settings> readRegionSettings(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t index) {
    corridor.assertReadEnabled();
    const auto* region = corridor.imp().regionAt(baseline, index);
    // The maps and lists are copied out of what the region shares, so the record stays as read
    // while the region changes later. The split relies on this.
    if (!region) return {};
    return Settings{region->stations, region->assemblyId, *region->subassemblyParams, *region->targetLayers};
}

std::string makeUniqueRegionName(const RvcDbCorridor& corridor, std::string_view baseName, uint32_t baseline,
                                 std::optional<uint32_t> ignored) {
    RvcAttributeContext context{.first = baseline};
    if (ignored) context.second = *ignored;
    const std::string plain = expandTemplate(baseName, corridor, context);
    std::string name = plain;
    // A name found at the ignored region itself counts as free: with 3 ignored, a hit at region 3
    // is no conflict, one at 4 is. With none ignored, every hit is.
    const auto isTaken = [&] {
        const auto found = corridor.findRegionByName(baseline, name);
        return found && found != ignored;
    };
    // Each try starts again from the plain name, so numbers do not pile up as in "A (1) (2)".
    while (isTaken())
        name = expandTemplate(plain + " (" + fieldText(attr::nextNumber) + ")", corridor, context);
    return name;
}

std::optional<uint32_t> insertRegion(CxDbObjectId id, uint32_t baseline, const Settings& settings,
                                     std::string_view name, const StationSpan& span) {
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    if (!corridor) return {};
    uint32_t position = 0;
    // The new region goes behind the last one that starts before it, which needs ranges in
    // ascending order. With starts at 0, 100 and 200, a start of 150 passes the first two and
    // gives position 2. A start that is equal within the tolerance stops the loop, so the new
    // region then goes in front.
    for (const RvcStationRangeRecord& range : collectBaselineRegionStationRanges(id, baseline, false)) {
        if (RvcGeUtils::fuzzyGreaterThanEq(range.span.start, span.start, CxGeContext::gTol.equalPoint)) break;
        position = range.index + 1;
    }
    const uint32_t region =
        corridor->insertRegionWithRange(baseline, settings.assemblyId, settings.frequency, span, position);
    if (region == RvcDbCorridor::noIndex) return {};
    // Named only now, when its index is known: the region is passed as the ignored one, so a name
    // it already bears does not count as taken.
    corridor->setRegionName(baseline, region, makeUniqueRegionName(*corridor, name, baseline, region));
    return region;
}

bool applyRegionSettings(CxDbObjectId id, uint32_t baseline, uint32_t region, const Settings& settings,
                         RegionSettings which) {
    using enum RegionSettings;
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    if (!corridor) return false;
    const auto concerns = [&](RegionSettings part) { return which == all || which == part; };
    bool isDone = false;
    // The assembly goes first, because applyTargets refuses a region whose assembly differs from
    // that of the record. For targets alone, the region must have that assembly already.
    if (concerns(assembly)) isDone = corridor->setRegionAssembly(baseline, region, settings.assemblyId);
    if (concerns(frequencies) && applyFrequencies(*corridor, baseline, region, settings.frequency)) isDone = true;
    if (concerns(targets) && applyTargets(*corridor, baseline, region, settings)) isDone = true;
    return isDone;
}

std::optional<uint32_t> splitRegionAtStation(const RvcStationRangeRecord& range, double station) {
    constexpr double shortest = 0.01;
    const CxDbObjectId id = range.corridorId;
    const uint32_t b = range.baselineIndex;
    uint32_t old = range.index;
    // Both parts must be longer than the shortest length. In a region from 100 to 200, a station
    // of 100.005 is refused and one of 100.02 accepted.
    if (range.kind != RvcStationRangeRecord::Kind::region || station <= range.span.start + shortest ||
        station >= range.span.end - shortest)
        return {};
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    const auto settings = corridor ? readRegionSettings(*corridor, b, old) : std::nullopt;
    if (!settings) return {};

    // Read before the region is cut, so these are the full spans of the offset baselines, not what
    // is left of them in the shortened part.
    std::vector<StationSpan> offsetSpans;
    for (const std::string& name : corridor->imp().regionAt(b, old)->offsetBaselineNames())
        offsetSpans.push_back(*corridor->imp().offsetBaselineSpan(b, old, name));
    // Marked and overridden stations meet in one set, so a station that is both is moved once.
    std::set<double> edited;
    for (const double each : corridor->getMarkedStations(b))
        edited.insert(each);
    for (const auto& [each, counts] : corridor->getOverriddenStations(b))
        edited.insert(each);

    // The old region gives up its end before the new one is inserted over the same stretch, so the
    // two ranges do not overlap.
    corridor->setRegionEndStation(b, old, station, false);
    // What users have split is their own.
    intersectionHooks().releaseRegion(id, *corridor->getBaselineGuid(b), *corridor->getRegionGuid(b, old));
    const std::string name = *corridor->regionName(b, old) + " " + roadwayText(1508);
    const auto made = insertRegion(id, b, *settings, name, {station, range.span.end});
    // A region inserted at or before the old one pushes it up by one. Everything below needs the
    // index as it is now.
    if (*made <= old) ++old;
    // The insertion took only assembly and frequency from the settings; this brings the targets
    // and the target layers.
    applyRegionSettings(id, b, *made, *settings);
    corridor->setRegionVisible(b, *made, *corridor->regionVisible(b, old));
    // Visibility, edit flags and lost targets are not in the settings record, so they are copied
    // one by one.
    corridor->imp().editRegion(b, *made)->editFlags = corridor->imp().regionAt(b, old)->editFlags;
    corridor->imp().editRegion(b, *made)->lostTargets = corridor->imp().regionAt(b, old)->lostTargets;
    for (const double each : edited)
        corridor->moveStateDataToRegion(b, old, *made, each);
    corridor->updateTransitionGroups(b, old, *made);
    copyOffsetBaselines(*corridor, b, old, *made, offsetSpans);
    return made;
}

void removeFlaggedRecords(RvcDbCorridor& corridor, std::span<const uint32_t> flags) {
    corridor.assertWriteEnabled();
    std::vector<GivenCorner>& records = corridor.imp().pointRecords;
    // Runs from the back, so that erasing does not shift a record still to be looked at: flags 1,
    // 0, 1 on A, B, C take C, then A, and leave B. Flags or records beyond the shorter list are
    // left alone, and with either empty nothing happens.
    for (size_t i = std::min(flags.size(), records.size()); i-- > 0;)
        if (flags[i] == 1) records.erase(records.begin() + static_cast<ptrdiff_t>(i));
}
