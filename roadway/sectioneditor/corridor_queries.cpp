/*
 * Reads from a corridor what the section editor shows, and brings a state of the editor up to date
 * with it. followCorridor passes one state through its helpers, which change it in place: first
 * the baseline and its alignment, then the regions and stations along it, then the offset
 * alignment and last the choices of baselines. The order matters, because each step reads what the
 * ones before it have set, and some compare it with what the state held on arrival. The corridor
 * itself is only read. The other queries stand alone and return fresh lists.
 */
#include "roadway/sectioneditor/corridor_queries.h"

#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/station_map.h"
#include "roadway/corridor/model/station_ranges.h"
#include "roadway/rehab/recognition.h"
#include "roadway/sectioncorridor/section_ranges.h"

#include <algorithm>
#include <ranges>

using State = RvcCSVEditorState;
using Stations = std::vector<double>;

// Adds to the choice the offset baselines of one region. A name is left out when its alignment is
// no longer alive or when it has no sections, since there would be nothing to show for it.
static void addOffsetBaselines(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                               RvcCSVBaselineChoice& choice) {
    const auto names = corridor.getRegionOffsetBaselineNames(baseline, region);
    for (const std::string& name : names.value_or(std::vector<std::string>())) {
        const CxDbObjectId id = corridor.getOffsetBaselineAlignmentId(baseline, region, name).value_or(CxDbObjectId());
        if (!id.isAlive() || corridor.getBaselineSectionStations(baseline, name).empty()) continue;
        choice.ids.push_back(id);
        choice.names.push_back(name);
    }
}

std::vector<RvcCSVBaselineChoice> getBaselineChoices(const RvcDbCorridor& corridor, uint32_t baseline, double station) {
    std::vector<RvcCSVBaselineChoice> choices;
    for (uint32_t b = 0; b < corridor.baselineCount(); ++b) {
        const CxDbObjectId alignment = corridor.baselineAlignmentId(b).value_or(CxDbObjectId());
        const std::string name = corridor.baselineName(b).value_or("");
        if (alignment.isNull() || name.empty()) continue;
        // The baseline itself is the first entry of both lists. Offset baselines follow in pairs,
        // so that an index into the names also finds the id.
        RvcCSVBaselineChoice& choice = choices.emplace_back(RvcCSVBaselineChoice{{alignment}, {name}});
        // The station is measured along the given baseline and means nothing on the others. Where
        // no region lies at the station, the first region stands in.
        const uint32_t region = b == baseline ? corridor.regionIndexAtStation(b, station).value_or(0) : 0;
        addOffsetBaselines(corridor, b, region, choice);
    }
    return choices;
}

Stations getFlaggedStations(const RvcDbCorridor& corridor, uint32_t baseline) {
    Stations flagged = corridor.getMarkedStations(baseline);
    for (const auto& [station, counts] : corridor.getOverriddenStations(baseline))
        flagged.push_back(station);
    // unique removes only equal neighbours, so the list has to be sorted first: marked {10, 30}
    // and overridden {10, 20} become {10, 10, 20, 30} and then {10, 20, 30}. Equality is exact
    // here, without a tolerance.
    std::ranges::sort(flagged);
    flagged.erase(std::ranges::unique(flagged).begin(), flagged.end());
    return flagged;
}

std::optional<double> regionRangeStart(const RvcDbCorridor& corridor, const RvcStationRangeRecord& region) {
    const auto start = corridor.regionStartStation(region.baselineIndex, region.index);
    // At a shared boundary the corridor says which of the two regions owns the station, and that
    // decides below whether the first section counts as this region's own.
    const auto owner = start ? corridor.regionIndexAtStation(region.baselineIndex, start->station) : std::nullopt;
    if (!owner) return {};
    const Stations sections = corridor.getRegionStations(region.baselineIndex, region.index);
    // For a region with index 2 and sections at 100, 110 and 120, the result is 100 if the
    // corridor finds region 2 at its start station, and 110 if it finds region 1 there. With fewer
    // than two sections there is no second one to take, so the start station itself is returned.
    return sections.size() > 1 ? sections[*owner == region.index ? 0 : 1] : start->station;
}

std::vector<StationSpan> collectRehabRegionRanges(const RvcDbCorridor& corridor, uint32_t baseline) {
    std::vector<StationSpan> spans;
    const auto renewing = rehabBaselineNamesByRegion(corridor.objectId(), baseline);
    if (renewing.empty()) return spans;
    for (const auto& region : collectBaselineRegionStationRanges(corridor.objectId(), baseline, false))
        if (renewing.contains(region.index))
            spans.push_back({regionRangeStart(corridor, region).value_or(region.span.start), region.span.end});
    return spans;
}

// Runs along the left points in the direction of the boundary, back along the right ones, and ends
// at the first point again. Stations 0 and 10 give left 0, left 10, right 10, right 0, left 0.
CxGePoint3dArray regionOutlinePolygon(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                      std::string_view offsetName) {
    const auto boundary = corridor.regionBoundaryPoints(baseline, region, offsetName, false);
    if (!boundary) return {};
    // The stations are dereferenced without a test of their own, so the boundary must have been
    // found first: it stands for the region and the offset baseline being there.
    const StationSpan span = offsetName.empty()
                                 ? StationSpan{corridor.regionStartStation(baseline, region)->station,
                                               corridor.regionEndStation(baseline, region)->station}
                                 : StationSpan{*corridor.getOffsetBaselineStartStation(baseline, region, offsetName),
                                               *corridor.getOffsetBaselineEndStation(baseline, region, offsetName)};
    CxGePoint3dArray left, right;
    for (const auto& [station, points] : *boundary)
        if (span.covers(station, CxGeContext::gTol.equalPoint)) {
            left.push_back({points.left.x, points.left.y, station});
            right.push_back({points.right.x, points.right.y, station});
        }
    // Left and right points are added in pairs, so counting one side is enough. A single section
    // encloses no ground.
    if (left.size() < 2) return {};
    left.insert(left.end(), right.rbegin(), right.rend());
    left.push_back(left.front());
    return left;
}

// ---- Keeping the editor in step

namespace {

// Keeps the order of the stations, and takes a station only once even if two spans that touch both
// cover it.
Stations stationsWithin(const Stations& stations, const std::vector<StationSpan>& spans) {
    Stations within;
    std::ranges::copy_if(stations, std::back_inserter(within), [&](double station) {
        return std::ranges::any_of(
            spans, [&](const StationSpan& span) { return span.covers(station, CxGeContext::gTol.equalPoint); });
    });
    return within;
}

/// Finds the place that the baseline has since others went from before it; else stays at the place.
void followBaseline(const RvcDbCorridor& corridor, State& state) {
    const auto isShown = [&](uint32_t baseline) {
        return corridor.baselineAlignmentId(baseline) == state.baselineAlignmentId;
    };
    // A null alignment means that the index alone says which baseline is wanted.
    // RvcCSVEditorData::setBaseline clears the id for this reason; otherwise the search below
    // would lead back to the former baseline.
    if (state.baselineAlignmentId.isNull() || isShown(state.baselineIndex)) return;
    const auto all = std::views::iota(0u, corridor.baselineCount());
    // If baseline 0 of three is deleted while 2 is shown, the alignment is found again at 1. If it
    // is found nowhere, the index stays, and followAlignment accepts whatever stands there now.
    if (const auto moved = std::ranges::find_if(all, isShown); moved != all.end()) state.baselineIndex = *moved;
}

/// Turns to the alignment of the baseline: what was chosen along another one says nothing about it.
void followAlignment(const RvcDbCorridor& corridor, State& state) {
    followBaseline(corridor, state);
    if (state.baselineIndex >= corridor.baselineCount()) state.baselineIndex = 0;
    // Read before the early return below, because a baseline can get another profile while its
    // alignment stays the same.
    state.baselineProfileId = corridor.baselineProfileId(state.baselineIndex).value_or(CxDbObjectId());
    const CxDbObjectId alignment = corridor.baselineAlignmentId(state.baselineIndex).value_or(CxDbObjectId());
    if (alignment == state.baselineAlignmentId) return;
    state.baselineAlignmentId = alignment;
    state.offsetBaselineName.clear();
    state.visitedStations.clear();
}

void readRegions(const RvcDbCorridor& corridor, State& state) {
    // Holds the full ranges for now; narrowToOffsetBaseline may drop or shorten them later.
    state.regionRanges.clear();
    for (const auto& region : collectBaselineRegionStationRanges(corridor.objectId(), state.baselineIndex, false))
        state.regionRanges.push_back(region.span);
}

/// Gives an offset baseline that was renamed its new name, and none to one that is gone.
void followOffsetBaselineName(const RvcDbCorridor& corridor, State& state) {
    const auto hasSections = [&](const std::string& name) {
        return !corridor.getBaselineSectionStations(state.baselineIndex, name).empty();
    };
    if (state.offsetBaselineName.empty() || hasSections(state.offsetBaselineName)) return;
    // The state still has the offset alignment from the last time, as findOffsetAlignment runs
    // only after the stations are read. That alignment is what identifies a baseline whose name
    // has changed.
    const std::string present =
        corridor.offsetNameAtStationForAlignment(state.baselineIndex, state.currentStation, state.offsetAlignmentId)
            .value_or("");
    state.offsetBaselineName = hasSections(present) ? present : "";
}

/// Keeps for an offset baseline only its own sections, and of the regions what it covers.
void narrowToOffsetBaseline(const RvcDbCorridor& corridor, State& state) {
    followOffsetBaselineName(corridor, state);
    if (state.offsetBaselineName.empty()) return;
    const std::set<double> own = corridor.getBaselineSectionStations(state.baselineIndex, state.offsetBaselineName);
    state.sectionStations.assign(own.begin(), own.end());
    // The set cannot be empty here, since a name without sections has just been cleared. It is
    // ascending, so its ends are the first and the last section.
    const StationSpan covered{*own.begin(), *own.rbegin()};
    // With sections from 50 to 120, the regions 0 to 40, 40 to 100 and 100 to 200 become 50 to 100
    // and 100 to 120.
    std::erase_if(state.regionRanges,
                  [&](const StationSpan& region) { return region.end < covered.start || region.start > covered.end; });
    for (StationSpan& region : state.regionRanges)
        region = {std::max(region.start, covered.start), std::min(region.end, covered.end)};
}

void goToFirstUnlessIn(const Stations& stations, State& state) {
    if (!stations.empty() && !holdsStation(stations, state.currentStation)) state.currentStation = stations.front();
}

void readStations(const RvcDbCorridor& corridor, State& state) {
    // The lists as they were, to tell below whether the user has to be moved.
    const State before = state;
    readRegions(corridor, state);
    state.sectionStations = getSectionStations(corridor, state.baselineIndex, true);
    state.flaggedStations = getFlaggedStations(corridor, state.baselineIndex);
    state.rehabStations =
        stationsWithin(state.sectionStations, collectRehabRegionRanges(corridor, state.baselineIndex));
    // Comes after the renewed stations are picked, which therefore come from the section list
    // before it is replaced by that of an offset baseline.
    narrowToOffsetBaseline(corridor, state);

    // A visited place that has become a section would otherwise be offered twice when the user
    // steps through the stations.
    std::erase_if(state.visitedStations, [&](double visited) { return holdsStation(state.sectionStations, visited); });
    if (state.flaggedStations.empty()) state.useFlaggedStations = false;
    // Whoever begins to renew a pavement sees where that is
    if (state.rehabStations != before.rehabStations) goToFirstUnlessIn(state.rehabStations, state);
    // The user is moved only if a list has changed, so a place between sections survives an update
    // that leaves the lists alone. After a change even a visited place is given up for the first
    // station, unless the list holds it.
    if (state.sectionStations != before.sectionStations || state.flaggedStations != before.flaggedStations)
        goToFirstUnlessIn(state.useFlaggedStations ? state.flaggedStations : state.sectionStations, state);
}

void findOffsetAlignment(const RvcDbCorridor& corridor, State& state) {
    // Cleared first, so that it stays null on the main baseline and where no region lies at the
    // station.
    state.offsetAlignmentId = {};
    const auto region = corridor.regionIndexAtStation(state.baselineIndex, state.currentStation);
    if (region && !state.offsetBaselineName.empty())
        state.offsetAlignmentId =
            corridor.getOffsetBaselineAlignmentId(state.baselineIndex, *region, state.offsetBaselineName)
                .value_or(CxDbObjectId());
}

} // namespace

State followCorridor(const RvcDbCorridor& corridor, State state) {
    state.corridorName = corridor.name();
    followAlignment(corridor, state);
    readStations(corridor, state);
    findOffsetAlignment(corridor, state);
    if (!state.offsetAlignmentId.isNull()) state.watchedObjectId = {}; // it is shown on the main baseline only
    // Comes last because reading the stations may have moved the current one, and the choices
    // depend on the region there.
    state.baselineChoices = getBaselineChoices(corridor, state.baselineIndex, state.currentStation);
    return state;
}
