#include "roadway/corridor/model/offset_baseline.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/baseline.h"

namespace {

void filePairs(FieldList& file, StationPairs& stations) {
    file.map(stations, [&](double& station, double& beside) {
        file.value(station);
        file.valueSince(214, beside, station);
    });
}

} // namespace

std::vector<double> OffsetBaseline::stations() const {
    std::vector<double> stations;
    for (const auto& [station, there] : stationValues)
        if (stations.empty() || station > stations.back()) stations.push_back(station);
    return stations;
}

OffsetBaseline OffsetBaseline::copy(StationReferenceKind kind, CxDbObjectId baselineAlignment) const {
    OffsetBaseline copy(kind, baselineAlignment, range.span());
    copy.range.followsStart = range.followsStart;
    copy.range.followsEnd = range.followsEnd;
    copy.key = key;
    copy.offsetAlignmentId = offsetAlignmentId;
    copy.offsetProfileId = offsetProfileId;
    copy.creationAlignmentId = creationAlignmentId;
    copy.secondProfileId = secondProfileId;
    copy.lostAlignmentId = lostAlignmentId;
    copy.lostSourceId = lostSourceId;
    return copy;
}

RvcRoadwayStateData besideMainLine(RvcRoadwayStateData result, const RvcAssemblyBaseline& offset, double station) {
    for (const CxDbObjectId id : offset.getSubassemblyIds())
        result.setSubassemblyAlong(id, station);
    return result;
}

void markFollowingAlignment(CxDbObjectId id, bool follows) {
    const auto alignment = open<RvcDbAlignment>(id, Access::write);
    if (!alignment) return;
    alignment->setAttribute({attr::belongsToOther, follows});
    alignment->setAttribute({attr::followsSource, follows});
}

void OffsetBaseline::fields(FieldList& file, StationReferenceKind kind, bool partial) {
    if (!partial) file.value(key);
    if (file.version() >= 1101) {
        file.hardPointer(creationAlignmentId);
        file.hardPointer(secondProfileId);
    }
    file.hardPointer(offsetAlignmentId);
    file.hardPointer(offsetProfileId);
    if (file.reading() && file.kind() == FilerKind::file) {
        if (!creationAlignmentId.isNull()) markFollowingAlignment(offsetAlignmentId);
        if (!secondProfileId.isNull())
            if (const auto profile = open<RvcDbVAlignment>(offsetProfileId, Access::read))
                markFollowingAlignment(profile->alignmentId());
    }
    if (file.kind() == FilerKind::undo)
        for (CxDbObjectId* id : {&lostAlignmentId, &lostSourceId})
            file.softPointer(*id);
    if (partial) return;
    range.fields(file, kind);
    if (file.version() >= 210) filePairs(file, stationValues);
}

const OffsetBaseline* RvcImpCorridor::findOffsetBaselineInfo(uint32_t baseline, uint32_t index,
                                                             std::string_view name) const {
    const CorridorRegion* region = regionAt(baseline, index);
    return region ? region->findOffsetBaseline(name) : nullptr;
}

OffsetBaseline* RvcImpCorridor::findOffsetBaselineInfo(uint32_t baseline, uint32_t index, std::string_view name) {
    CorridorRegion* region = editRegion(baseline, index);
    return region ? region->findOffsetBaseline(name) : nullptr;
}

std::optional<StationSpan> RvcImpCorridor::offsetBaselineSpan(uint32_t baseline, uint32_t index,
                                                              std::string_view name) const {
    const OffsetBaseline* offset = findOffsetBaselineInfo(baseline, index, name);
    if (!offset) return {};
    const auto alignment = open<RvcDbAlignment>(baselines[baseline].alignmentId, Access::read);
    return offset->range.in(baselines[baseline].regions[index].stations.range.on(alignment.get()));
}
