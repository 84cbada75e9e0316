// Applying the offset baselines of an assembly, each along its own alignment.
#include "roadway/corridor/rebuild/offset_run.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/roadwaystate/roadway_state.h"

namespace {

struct Place {
    CxDbObjectId alignmentId, profileId;
    double station;
    bool isOnOwnAlignment;
};

bool reaches(const StationRange& range, double station) {
    return (range.followsStart || station >= range.start() - corridorTolerance) &&
           (range.followsEnd || station <= range.end() + corridorTolerance);
}

/// Where the offset is applied. None: it does not reach there, or its alignment does not run beside the station.
std::optional<Place> placeOf(const OffsetBaseline& offset, const CorridorBaseline& baseline, double station) {
    if (!reaches(offset.range, station)) return {};
    const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
    const auto beside = own ? baseline.lineBeside(*own) : nullptr;
    if (!beside) return Place{baseline.alignmentId, baseline.profileId, station, false};
    const std::optional<double> there = beside->at(station);
    if (!there) return {};
    return Place{offset.offsetAlignmentId, offset.offsetProfileId, *there, true};
}

} // namespace

Crvx::ErrorStatus openOffsetProfiles(const CorridorRegion& region, const RvcAssemblyData& assembly) {
    for (const OffsetBaseline& offset : region.offsetBaselines) {
        if (offset.offsetProfileId.isNull() || !assembly.getOffsetBaselineByGuid(offset.key)) continue;
        if (!open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read)) continue; // it lies beside the main one
        if (const auto profile = open<RvcDbVAlignment>(offset.offsetProfileId, Access::read); !profile)
            return profile.status();
    }
    return Crvx::eOk;
}

std::optional<double> offsetStationBeside(const OffsetBaseline& offset, const CorridorBaseline& baseline,
                                          double station) {
    const std::optional<Place> place = placeOf(offset, baseline, station);
    return place ? std::optional(place->station) : std::nullopt;
}

std::optional<double> applyOffsetAtStation(const OffsetBaseline& offset, const CorridorBaseline& baseline,
                                           const RvcDbAssembly& assembly, const ApplyRequest& request,
                                           RvcSubassemblyRunStatus& status) {
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(assembly.database());
    if (!state) return {};
    // Stations that users have edited have a structure of their own.
    const RvcAssemblyBaseline* structure = state->imp().data.getAssemblyData().getOffsetBaselineByGuid(offset.key);
    const std::optional<Place> place = structure ? placeOf(offset, baseline, request.station) : std::nullopt;
    if (!place) return {};

    RvcCurrentRoadwayState& context = state->imp().context;
    context.alignmentId = place->alignmentId;
    context.isOnOffsetBaseline = place->isOnOwnAlignment;
    context.profileId = place->profileId;
    if (place->isOnOwnAlignment) context.road = {};
    context.station = place->station;
    assembly.applyAtStation({.station = place->station,
                             .alignmentId = place->alignmentId,
                             .profileId = place->profileId,
                             .targets = request.targets,
                             .baselineName = structure->name,
                             .suppressAxisOfRotation = true},
                            status);
    return place->station;
}
