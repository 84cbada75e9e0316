#include "roadway/subassembly/run/target_choice.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"
#include "platform/hooks/pipe_network.h"
#include "platform/profiles/profile.h"

#include <cmath>

namespace {

AlignmentSide sideOf(SubassemblySide side) {
    return side == SubassemblySide::left    ? AlignmentSide::left
           : side == SubassemblySide::right ? AlignmentSide::right
                                            : AlignmentSide::bothSides;
}

bool isProfile(CxDbObjectId id) { return id.runtimeClass() && id.runtimeClass()->derivesFrom(desc<RvcDbVAlignment>()); }

/// The alignment of a profile, shown by the same insert as the profile.
TesObjectReference ownAlignment(const RvcDbVAlignment& profile, const TesObjectReference& target) {
    return {profile.alignmentId(), target.insert()};
}

/// The line to which distances from a target are measured: the alignment of a profile, else the target itself.
TesObjectReference planTarget(const TesObjectReference& target) {
    if (!isProfile(target.id())) return target;
    const auto profile = open<RvcDbVAlignment>(target.id(), Access::read);
    return profile ? ownAlignment(*profile, target) : TesObjectReference();
}

/// The slope from the current elevation to a target; one straight above or below is as steep as can be.
double slopeTo(double rise, double distance) {
    constexpr double upright = 999999;
    const double tolerance = CxGeContext::gTol.equalPoint;
    if (distance > tolerance) return rise / distance;
    return rise > tolerance ? upright : 0;
}

/// The elevation of a target straight across from a station, on one side or on both.
TargetValue elevationAcross(const TesObjectReference& target, const RoadStation& at, AlignmentSide side) {
    const CxDbObjectId id = target.id();
    if (isProfile(id)) {
        const auto profile = open<RvcDbVAlignment>(id, Access::read);
        if (!profile) return {profile.status()};
        const TargetValue own = targetAlignmentStation(ownAlignment(*profile, target), at, 0, side);
        if (own.status != Crvx::eOk) return own;
        const auto elevation = profile->elevationAt(own.value);
        return elevation ? TargetValue{Crvx::eOk, (target.placement() * CxGePoint3d{0, 0, *elevation}).z}
                         : TargetValue{};
    }
    // An alignment lies on no elevation.
    if (id.runtimeClass() && id.runtimeClass()->derivesFrom(desc<RvcDbAlignment>())) return {};
    const TargetPoint found = closestPointOnTargetCached(target, at, 0, side);
    return {found.status, found.point.z};
}

} // namespace

TargetValue targetClosestPointDistance(const TesObjectReference& target, const RoadStation& at, double offset,
                                       AlignmentSide side) {
    const TargetPoint found = closestPointOnTargetCached(target, at, offset, side);
    if (found.status != Crvx::eOk) return {found.status};
    const auto line = at.line();
    return line ? TargetValue{Crvx::eOk, std::abs(line->offsetOf(found.point) - offset)} : TargetValue{};
}

TargetValue targetAlignmentStation(const TesObjectReference& target, const RoadStation& at, double offset,
                                   AlignmentSide side) {
    if (target.id().runtimeClass() != desc<RvcDbAlignment>()) return {};
    if (target == at.alignment && std::abs(offset) <= CxGeContext::gTol.equalPoint) return {Crvx::eOk, at.station};
    const TargetPoint found = closestPointOnTargetCached(target, at, offset, side);
    if (found.status != Crvx::eOk) return {found.status};
    const auto alignment = open<RvcDbAlignment>(target.id(), Access::read);
    if (!alignment) return {alignment.status()};
    const auto toTarget = target.placement().inverse();
    const auto place = toTarget ? alignment->stationOffsetOf(*toTarget * found.point) : std::nullopt;
    return place ? TargetValue{Crvx::eOk, place->station} : TargetValue{};
}

TargetValue targetElevationAtStation(const TesObjectReference& target, const RoadStation& at, AlignmentSide side) {
    return onEitherSide(side, [&](AlignmentSide each) { return elevationAcross(target, at, each); });
}

TargetPoint pipeNetworkClosestPoint(CxDbObjectId target, const RoadStation& at, double offset, AlignmentSide side) {
    return isPipeNetwork(target) ? closestPointOnTarget(target, at, offset, side) : TargetPoint{};
}

TargetList chooseTargetByDistance(const TargetList& targets, const RvcCurrentRoadwayState& context,
                                  SubassemblySide side, bool bySide, TargetSelection selection) {
    if (targets.size() < 2) return targets;
    if (isPipeNetwork(targets.front().id())) return {};

    double offset = context.offset;
    AlignmentSide searched = AlignmentSide::bothSides;
    if (bySide) {
        const bool toTheRight = side == SubassemblySide::undetermined ? offset >= 0 : side == SubassemblySide::right;
        searched = toTheRight ? AlignmentSide::right : AlignmentSide::left;
        if (side == SubassemblySide::undetermined) offset = 0;
    }
    const auto chosen =
        targetByDistance(targets, context.place(), offset, searched, selection == TargetSelection::farthest);
    return {targets[chosen.value_or(0)]};
}

TargetList chooseTargetAtStation(const TargetList& targets, const RvcCurrentRoadwayState& context, SubassemblySide side,
                                 TargetSelection selection) {
    if (targets.size() < 2) return targets;
    const bool byDistance = selection == TargetSelection::nearest || selection == TargetSelection::farthest;
    const bool largest = selection == TargetSelection::farthest || selection == TargetSelection::steepest;
    const RoadStation at = context.place();

    const TesObjectReference* chosen = nullptr;
    double best = 0;
    for (const size_t each : targetsAcross(targets, at, sideOf(side))) {
        const TesObjectReference& target = targets[each];
        const auto elevation = elevationAcross(target, at, sideOf(side));
        if (elevation.status != Crvx::eOk) continue;
        const double distance = targetClosestPointDistance(planTarget(target), at, 0, sideOf(side)).value;
        const double measure = byDistance ? distance : slopeTo(std::abs(elevation.value - context.elevation), distance);
        if (!chosen || (largest ? measure - best : best - measure) > sameTargetDistance) { // of equal ones the first
            chosen = &target;
            best = measure;
        }
    }
    return chosen ? TargetList{*chosen} : TargetList{};
}
