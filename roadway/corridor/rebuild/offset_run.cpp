// Applying the offset baselines of an assembly, each along its own alignment.
#include "roadway/corridor/rebuild/offset_run.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/roadwaystate/roadway_state.h"

static bool reaches(const StationRange& range, double station) {
    return (range.followsStart || station >= range.start() - corridorTolerance) &&
           (range.followsEnd || station <= range.end() + corridorTolerance);
}

Crvx::ErrorStatus openOffsetProfiles(const CorridorRegion& region) {
    for (const OffsetBaseline& offset : region.offsetBaselines) {
        if (offset.offsetProfileId.isNull()) continue;
        if (!open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read)) continue; // it lies beside the main one
        if (const auto profile = open<RvcDbVAlignment>(offset.offsetProfileId, Access::read); !profile)
            return profile.status();
    }
    return Crvx::eOk;
}

std::shared_ptr<const LineBeside> ownLineOf(const OffsetBaseline& offset, const CorridorBaseline& baseline) {
    const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
    return own ? baseline.lineBeside(*own) : nullptr;
}

std::optional<double> offsetStationBeside(const OffsetBaseline& offset, const LineBeside* ownLine, double station) {
    if (!reaches(offset.range, station)) return {};
    return ownLine ? ownLine->at(station) : std::optional(station);
}

std::optional<double> applyOffsetAtStation(const OffsetBaseline& offset, const LineBeside* ownLine,
                                           const RvcDbAssembly& assembly, const ApplyRequest& request,
                                           RvcSubassemblyRunStatus& status) {
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(assembly.database());
    if (!state) return {};
    // Stations that users have edited have a structure of their own.
    const RvcAssemblyBaseline* baseline = state->imp().data.getAssemblyData().getOffsetBaselineByGuid(offset.key);
    const auto station = baseline ? offsetStationBeside(offset, ownLine, request.station) : std::nullopt;
    if (!station) return {};
    const auto profile = open<RvcDbVAlignment>(ownLine ? offset.offsetProfileId : CxDbObjectId(), Access::read);
    if (profile && !profile->elevationAt(*station)) return {};

    RvcCurrentRoadwayState& context = state->imp().context;
    context.alignmentId = ownLine ? offset.offsetAlignmentId : request.alignmentId;
    context.isOnOffsetBaseline = ownLine != nullptr;
    context.profileId = ownLine ? offset.offsetProfileId : request.profileId;
    if (ownLine) context.road = {};
    context.station = *station;
    assembly.applyAtStation({.station = *station,
                             .alignmentId = context.alignmentId,
                             .profileId = context.profileId,
                             .targets = request.targets,
                             .baselineName = baseline->name,
                             .suppressAxisOfRotation = true},
                            status);
    return station;
}
