// One result of a corridor with its places in the drawing.
#include "roadway/roadwaystate/state_data_reader.h"

#include "roadway/corridor/model/accessors.h"

std::optional<RvcRoadwayStateDataReader>
RvcDbCorridor::makeStateDataReader(uint32_t baseline, uint32_t region, double station, bool tiltUprightLinks) const {
    const RvcImpCorridor::ASSEMBLY_INFO* record = readable(*this).regionAt(baseline, region);
    const RvcRoadwayStateData* result = record ? record->dataAtStation(station) : nullptr;
    if (!result) return {};
    const RvcImpCorridor::BASELINE& main = imp().baselines[baseline];
    std::vector<RvcRoadwayStateDataReader::Baseline> lines{{"", main.alignmentId, main.profileId}};
    for (const RvcImpCorridor::OFFSET_BASELINE_INFO& offset : record->offsetBaselines) {
        const RvcAssemblyBaseline* built = result->getAssemblyData().getOffsetBaselineByGuid(offset.key);
        if (!built) continue;
        if (offset.offsetAlignmentId.isNull())
            lines.push_back({built->name, main.alignmentId, main.profileId, true});
        else
            lines.push_back({built->name, offset.offsetAlignmentId, offset.offsetProfileId});
    }
    RvcRoadwayStateDataReader reader(*result);
    reader.place(lines, tiltUprightLinks);
    return reader;
}
