#include "roadway/corridor/rebuild/cross_section.h"

#include "platform/common/scope.h"
#include "roadway/corridor/rebuild/offset_run.h"
#include "roadway/corridor/rebuild/side_bends.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/subassembly/run/run_code.h"

#include <algorithm>

namespace {

/// Whether a user has changed a result, or the parameters that it was computed with.
bool isEdited(const RvcRoadwayStateData& result) {
    return result.isMarked() || (result.has(RvcRoadwayStateData::usesRunParams) && result.hasEnteredParameters());
}

/// Whether the region would come out now as it was built.
bool isAsBuilt(const RvcImpCorridor& corridor, const CorridorBaseline& baseline, const CorridorRegion& region) {
    if (corridor.isCorridorStatic()) return false;
    if (corridor.isBeingBuilt) return true;
    if (baseline.build.isOutOfDate() || region.build.isOutOfDate()) return false;
    const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
    return assembly && !assembly->isLayoutOutOfDate() && assembly->getAssemblyData() == region.assemblyData &&
           hasAllCode(*assembly) && std::ranges::none_of(region.assemblyData.getSubassemblyIds(), [](CxDbObjectId id) {
               const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
               return subassembly && hasOtherCode(*subassembly);
           });
}

std::optional<RvcRoadwayStateData> applyAssembly(const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                                                 const CorridorRegion& region, double station) {
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(corridor.database());
    if (!state) return {};
    const RunReports known(state->imp()); // they are not posted
    const ToleranceScope tolerance(rebuildTolerance);
    return prepareRoadwayStateForRun(corridor, baseline, region, station);
}

/// Gives the points the stations that they have along their lines.
void countAlongLines(RvcRoadwayStateData& result, const CorridorBaseline& baseline, const CorridorRegion& region,
                     double station) {
    const auto count = [&](const CxDbObjectIdArray& subassemblies, double along) {
        for (const CxDbObjectId id : subassemblies)
            result.setSubassemblyAlong(id, along);
    };
    count(result.getBaselineSubassemblyIds(""), station);
    for (const OffsetBaseline& offset : region.offsetBaselines)
        if (const auto* built = result.getAssemblyData().getOffsetBaselineByGuid(offset.key)) {
            const auto beside = offsetStationBeside(offset, ownLineOf(offset, baseline).get(), station);
            count(built->getSubassemblyIds(), beside.value_or(station));
        }
}

/// The results on both sides of a station. None: it does not lie between two.
std::optional<std::pair<StationMap::StationData::const_iterator, StationMap::StationData::const_iterator>>
resultsAround(const CorridorRegion& region, double station) {
    const auto& results = region.stationData();
    const auto behind = results.upper_bound(station);
    if (behind == results.begin() || behind == results.end()) return {};
    return std::pair(std::prev(behind), behind);
}

/// Whether code fails at a station though it has run in the results on both sides: something is missing that was there
/// when these were built. Where it has failed in one of them, too, the road was built without what it draws.
bool failsAnew(const RvcRoadwayStateData& section, const RvcRoadwayStateData& before,
               const RvcRoadwayStateData& behind) {
    const auto hasRun = [](const RvcSubassemblyData* record) { return record && !record->getRunStatus().lacksCode(); };
    return std::ranges::any_of(section.records(), [&](const auto& entry) {
        const auto& [subassembly, record] = entry;
        return !hasRun(&record) && hasRun(before.getSubassemblyData(subassembly.id())) &&
               hasRun(behind.getSubassemblyData(subassembly.id()));
    });
}

} // namespace

std::optional<CrossSection> crossSectionAt(const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                                           const CorridorRegion& region, double station) {
    if (const RvcRoadwayStateData* result = region.dataAtStation(station))
        return CrossSection{CrossSection::built, *result};
    const auto around = resultsAround(region, station);
    if (baseline.hasHidden(region) || (!around && !corridor.isBeingBuilt)) return {};
    const bool isBesideEdits = around && (isEdited(around->first->second) || isEdited(around->second->second));
    if (!isBesideEdits && isAsBuilt(corridor, baseline, region))
        if (auto result = applyAssembly(corridor, baseline, region, station);
            result && !(around && failsAnew(*result, around->first->second, around->second->second))) {
            if (around) bendBetween(*result, baseline, region, station, *around->first, *around->second);
            return CrossSection{CrossSection::computed, std::move(*result)};
        }
    auto between = sectionBetweenResults(baseline, region, station, LooseParts::shrink);
    return between ? std::optional(CrossSection{CrossSection::between, std::move(*between)}) : std::nullopt;
}

std::optional<RvcRoadwayStateData> sectionBetweenResults(const CorridorBaseline& baseline, const CorridorRegion& region,
                                                         double station, LooseParts loose) {
    const auto around = resultsAround(region, station);
    if (!around || !baseline.canPlaceResults()) return {};
    const auto& [before, behind] = *around;
    const double share = (station - before->first) / (behind->first - before->first);
    RvcRoadwayStateData section = betweenResults(before->second, behind->second, share, loose);
    countAlongLines(section, baseline, region, station);
    bendBetween(section, baseline, region, station, *before, *behind);
    return section;
}
