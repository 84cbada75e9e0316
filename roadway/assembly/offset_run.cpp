// Applying the further baselines of an assembly, each along its own alignment.
#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "roadway/assembly/apply.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/roadwaystate/roadway_state.h"

namespace {

struct Place {
    CxDbObjectId alignmentId, profileId;
    double station;
    bool isOnOwnAlignment;
};

/// None: the offset alignment does not run beside the station.
std::optional<Place> placeOf(const RvcImpCorridor::OFFSET_BASELINE_INFO& offset, const ApplyRequest& request) {
    const auto main = open<RvcDbAlignment>(request.alignmentId, Access::read);
    const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
    if (!main || !own) return Place{request.alignmentId, request.profileId, request.station, false};
    const std::optional<double> station = main->stationOn(*own, request.station);
    if (!station) return {};
    return Place{offset.offsetAlignmentId, offset.offsetProfileId, *station, true};
}

bool reaches(const StationRange& range, double station) {
    constexpr double rounding = corridorTolerance / 2;
    return (range.followsStart || station >= range.start() - rounding) &&
           (range.followsEnd || station <= range.end() + rounding);
}

} // namespace

std::optional<double> applyOffsetAtStation(const RvcImpCorridor::OFFSET_BASELINE_INFO& offset,
                                           const RvcDbAssembly& assembly, const ApplyRequest& request,
                                           RvcSubassemblyRunStatus& status) {
    const RvcAssemblyBaseline* baseline = assembly.getOffsetBaselineByGuid(offset.key);
    if (!baseline || !reaches(offset.range, request.station)) return {};
    const std::optional<Place> place = placeOf(offset, request);
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(assembly.database());
    if (!place || !state) return {};

    RvcCurrentRoadwayState& context = state->imp().context;
    context.alignmentId = place->alignmentId;
    context.isOnOffsetBaseline = place->isOnOwnAlignment;
    context.profileId = place->profileId;
    context.station = place->station;
    assembly.applyAtStation({.station = place->station,
                             .alignmentId = place->alignmentId,
                             .profileId = place->profileId,
                             .targets = request.targets,
                             .baselineName = baseline->name,
                             .suppressAxisOfRotation = true},
                            status);
    return place->station;
}

void applyOffsetAtStationForRebuild(RvcImpCorridor::OFFSET_BASELINE_INFO& offset, RvcImpCorridor& corridor,
                                    const RvcDbAssembly& assembly, const ApplyRequest& request,
                                    RvcSubassemblyRunStatus& status) {
    const std::optional<double> station = applyOffsetAtStation(offset, assembly, request, status);
    if (!station) return;
    offset.stationValues.emplace(request.station, *station);
    RvcImpRoadwayState& state = RvcDbRoadwayState::getRoadwayState(assembly.database())->imp();
    state.context.station = request.station;

    const std::string& name = assembly.getOffsetBaselineByGuid(offset.key)->name;
    RvcRoadwayStateData placed; // only what belongs to this baseline
    placed.setAssemblyData(state.data.getAssemblyData());
    for (const CxDbObjectId id : state.data.getBaselineSubassemblyIds(name)) {
        if (const RvcSubassemblyData* section = state.data.getSubassemblyData(id))
            placed.setSubassemblyData(id, *section);
    }
    const bool isBesideMain = !state.context.isOnOffsetBaseline;
    placed.transformToAlignment(state.context.alignmentId, state.context.profileId, name, isBesideMain, false);
    CxDbExtents extents = placed.getExtents(name);
    if (extents.isEmpty()) return;
    if (corridor.extentsMin.x <= corridor.extentsMax.x) extents.addExt({corridor.extentsMin, corridor.extentsMax});
    corridor.extentsMin = extents.minPoint();
    corridor.extentsMax = extents.maxPoint();
}
