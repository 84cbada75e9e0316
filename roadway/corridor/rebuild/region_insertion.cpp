// Making the regions of a corridor.

#include "platform/alignments/alignment.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/accessors.h"

#include <algorithm>

namespace {

/// The gap between a region and its neighbour, or the end of the alignment. None: there is no such region.
std::optional<StationSpan> gapBeside(const CorridorBaseline& baseline, uint32_t region, RangeEnd end) {
    const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
    StationSpan gap;
    if (alignment) gap = {alignment->startStation(), alignment->endStation()};
    const std::vector<RegionRange> regions = baseline.regionRanges();
    if (regions.empty()) return gap;
    if (region >= regions.size()) return {};
    const auto neighbour = baseline.regionBeside(region, end);
    if (end == RangeEnd::start) {
        if (neighbour) gap.start = regions[*neighbour].end;
        gap.end = regions[region].start;
    } else {
        gap.start = regions[region].end;
        if (neighbour) gap.end = regions[*neighbour].start;
    }
    return gap;
}

/// Whether a region can have the assembly. It may have none; another object in its place would count as its input.
bool canApply(const RvcDbCorridor& corridor, CxDbObjectId id) {
    return id.isNull() || (canReferTo(corridor, id) && open<RvcDbAssembly>(id, Access::read));
}

} // namespace

uint32_t RvcImpCorridor::insertRegion(uint32_t index, CorridorRegion region, uint32_t position) {
    CorridorBaseline& baseline = baselines[index];
    position = std::min(position, static_cast<uint32_t>(baseline.regions.size()));
    region.matchOffsetBaselines(stationReferenceKind, baseline.alignmentId);
    region.build.inputChanged();
    baseline.regions.insert(baseline.regions.begin() + position, std::move(region));
    setBaselineStateWithUndo(index, BuildState::partly, {position});
    regionEndsChanged(index);
    structureChanged();
    return position;
}

uint32_t RvcDbCorridor::insert(uint32_t baseline, CorridorRegion region, const RvcRegionFrequency& frequency,
                               uint32_t position) {
    region.stations.setFrequency(frequency);
    position = std::min(position, static_cast<uint32_t>(imp().baselines[baseline].regions.size()));
    recordChange(ChangeCode::regionAdded, {.baseline = baseline, .region = position});
    return imp().insertRegion(baseline, std::move(region), position);
}

uint32_t RvcDbCorridor::insertRegion(uint32_t index, CxDbObjectId assembly, const RvcRegionFrequency& frequency,
                                     uint32_t position) {
    assertReadEnabled();
    const auto* baseline = imp().baselineAt(index);
    if (!baseline || !canApply(*this, assembly)) return noIndex;
    return insert(index, CorridorRegion(imp().stationReferenceKind, assembly, baseline->alignmentId), frequency,
                  position);
}

uint32_t RvcDbCorridor::insertRegionWithRange(uint32_t index, CxDbObjectId assembly,
                                              const RvcRegionFrequency& frequency, const StationSpan& span,
                                              uint32_t position) {
    assertReadEnabled();
    const auto* baseline = imp().baselineAt(index);
    if (!baseline || !canApply(*this, assembly)) return noIndex;
    return insert(index, CorridorRegion(imp().stationReferenceKind, assembly, baseline->alignmentId, span), frequency,
                  position);
}

uint32_t RvcDbCorridor::insertRegionAfter(uint32_t index, CxDbObjectId assembly, const RvcRegionFrequency& frequency,
                                          uint32_t region) {
    assertReadEnabled();
    const auto* baseline = imp().baselineAt(index);
    const auto gap = baseline ? gapBeside(*baseline, region, RangeEnd::end) : std::nullopt;
    return gap ? insertRegionWithRange(index, assembly, frequency, *gap, region + 1) : noIndex;
}

uint32_t RvcDbCorridor::insertRegionBefore(uint32_t index, CxDbObjectId assembly, const RvcRegionFrequency& frequency,
                                           uint32_t region) {
    assertReadEnabled();
    const auto* baseline = imp().baselineAt(index);
    const auto gap = baseline ? gapBeside(*baseline, region, RangeEnd::start) : std::nullopt;
    return gap ? insertRegionWithRange(index, assembly, frequency, *gap, region) : noIndex;
}

uint32_t RvcDbCorridor::insertRegionFromAssemblyData(uint32_t index, const RvcRegionFrequency& frequency,
                                                     const RvcAssemblyData& assembly, uint32_t position) {
    assertReadEnabled();
    const auto* baseline = imp().baselineAt(index);
    if (!baseline || (!objectId().isNull() && !imp().isAttributeOptionSet())) return noIndex;
    CorridorRegion region(imp().stationReferenceKind, {}, baseline->alignmentId);
    region.assemblyData = assembly;
    return insert(index, std::move(region), frequency, position);
}
