// One result of a corridor with its places in the drawing.
#include "roadway/roadwaystate/state_data_reader.h"

#include "platform/alignments/alignment.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/offset_baseline.h"

// Gives nothing if the region does not exist or has no result at the station.
std::optional<RvcRoadwayStateDataReader>
RvcDbCorridor::makeStateDataReader(uint32_t baseline, uint32_t region, double station, bool tiltUprightLinks) const {
    const CorridorRegion* record = readable(*this).regionAt(baseline, region);
    if (!record) return {};
    const auto found = findStation(record->stationData(), station);
    if (found == record->stationData().end()) return {};
    // Passes on the stored station, not the one asked for, so that the result is placed where it
    // was computed even if the two differ slightly.
    return makeStateDataReader(baseline, {region, found->second, found->first}, tiltUprightLinks);
}

// Works on a copy of the result, as lines without an alignment change it. The main baseline comes
// first in the list, without a name.
std::optional<RvcRoadwayStateDataReader>
RvcDbCorridor::makeStateDataReader(uint32_t baseline, const RvcImpCorridor::AppliedAssembly& applied,
                                   bool tiltUprightLinks) const {
    if (!imp().regionAt(baseline, applied.region)) return {};
    const CorridorBaseline& main = imp().baselines[baseline];
    RvcRoadwayStateData result = applied.result;
    std::vector<RvcRoadwayStateDataReader::Baseline> lines{{"", main.alignmentId, main.profileId}};
    for (const OffsetBaseline& offset : main.regions[applied.region].offsetBaselines) {
        // The region may list offset baselines that this structure does not have; they get no
        // line.
        const RvcAssemblyBaseline* built = applied.result.getAssemblyData().getOffsetBaselineByGuid(offset.key);
        if (!built) continue;
        if (open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read)) {
            lines.push_back({built->name, offset.offsetAlignmentId, offset.offsetProfileId});
        } else {
            // If the own alignment cannot be opened, the line falls back on the main alignment and
            // profile, and its part of the result is shifted to lie beside them. Each such line
            // builds on the result of the one before. The pointer built leads into applied, so
            // moving result does not touch it.
            lines.push_back({built->name, main.alignmentId, main.profileId, true});
            result = besideMainLine(std::move(result), *built, applied.station);
        }
    }
    RvcRoadwayStateDataReader reader(std::move(result));
    reader.place(lines, tiltUprightLinks);
    return reader;
}

// Changes nothing and returns false if the alignment cannot be opened or does not reach the
// station. One frame serves all results.
bool RvcDbCorridor::placeAssemblyPointsAtStation(CxDbObjectId id, double station,
                                                 std::span<RvcRoadwayStateData> results) {
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    const auto frame = alignment ? alignment->frameAt(station) : std::nullopt;
    if (!frame) return false;
    for (RvcRoadwayStateData& result : results)
        for (const CxDbObjectId subassembly : result.getSubassemblyIds())
            if (RvcSubassemblyData* section = result.getSubassemblyData(subassembly))
                for (uint32_t i = 0; i < section->pointCount(); ++i) {
                    RvcSubassemblyPointData& point = *section->point(i);
                    // Only the offset y decides the place in plan. The elevation stays as it is,
                    // without a profile added: a point at y 3.5 and z 0.2 keeps 0.2.
                    const CxGePoint3d place = frame->pointAt(point.y);
                    point.setLocation({place.x, place.y, point.z});
                }
    return true;
}
