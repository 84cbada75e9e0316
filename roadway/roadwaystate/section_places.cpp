// Converts between places across an alignment and places in the drawing.

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/roadwaystate/roadway_state.h"

#include <utility>

namespace {

Crvx::ErrorStatus reached(double distance, double maxDistance) {
    return maxDistance > 0 && distance > maxDistance ? Crvx::eTooFar : Crvx::eOk;
}

} // namespace

FoundPlace<SectionPlace> RvcDbRoadwayState::stationOffsetFromPoint(CxDbObjectId id, const CxGePoint3d& point) {
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    if (!alignment) return {alignment.status()};
    const auto place = alignment->stationOffsetOf(point);
    if (!place) return {Crvx::eInvalidInput};
    return {Crvx::eOk, SectionPlace{place->station, place->offset, point.z}};
}

FoundPlace<CxGePoint3d> RvcDbRoadwayState::pointFromStationOffset(CxDbObjectId id, const SectionPlace& place) {
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    if (!alignment) return {alignment.status()};
    const auto point = alignment->pointAt(place.station, place.offset);
    if (!point) return {Crvx::eInvalidInput};
    return {Crvx::eOk, CxGePoint3d{point->x, point->y, place.elevation}};
}

FoundPlace<CxGePoint3d> RvcDbRoadwayState::projectToAlignment(CxDbObjectId targetId, CxDbObjectId sourceId,
                                                              double station, bool toRight, double maxDistance) {
    const auto source = open<RvcDbAlignment>(sourceId, Access::read);
    if (!source) return {source.status()};
    const auto line = SectionLine::at(source->curve(), station);
    if (!line) return {Crvx::eInvalidInput};
    const auto target = open<RvcDbAlignment>(targetId, Access::read);
    if (!target) return {target.status()};
    const auto hit = line->firstMet(0, toRight ? AlignmentSide::right : AlignmentSide::left,
                                    [&](const CxGePoint3d& from, const CxGeVector3d& along, bool bothWays) {
                                        return target->hit(from, along, bothWays);
                                    });
    if (!hit) return {};
    return {reached(line->centre().planDistanceTo(hit->point), maxDistance), hit->point};
}

FoundPlace<SectionPlace> RvcDbRoadwayState::slopeToSurface(CxDbObjectId surfaceId, CxDbObjectId alignmentId,
                                                           const SectionPlace& start, bool toRight, double slope,
                                                           double maxDistance, const RoadStretch& road,
                                                           CxDbObjectId profileId) {
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    if (!alignment) return {alignment.status()};
    const auto line = SectionLine::at(alignment->curve(), start.station, road);
    if (!line) return {Crvx::eInvalidInput};
    const auto surface = open<RvcDbSurfaceTin>(surfaceId, Access::read);
    if (!surface) return {surface.status()};

    const auto found = [&](const CxGePoint3d& hit) -> FoundPlace<SectionPlace> {
        // The offset is measured along the section, so it changes its sign where that crosses the alignment.
        const SectionPlace place{start.station, line->offsetOf(hit), hit.z};
        return {reached(std::abs(place.offset - start.offset), maxDistance), place};
    };
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
    const auto levelAt = [&](double station) { return levelOf(profile.get(), station); };
    double elevation = start.elevation, level = levelAt(line->stationAt(start.offset));
    for (const SectionLine::Piece& piece : line->from(start.offset, toRight)) {
        CxGePoint3d from{piece.start.x, piece.start.y, elevation};
        from.z += levelAt(piece.station) - std::exchange(level, levelAt(piece.station));
        const auto ground = from.z == elevation ? std::nullopt : surface->elevationAt(from);
        if (ground && (elevation > *ground) != (from.z > *ground)) return found({from.x, from.y, *ground});
        const auto hit = surface->surface().firstHit(from, {piece.along.x, piece.along.y, slope});
        elevation = from.z + slope * piece.reach;
        if (hit && from.planDistanceTo(*hit) <= piece.reach * piece.along.length()) return found(*hit);
    }
    return {Crvx::eNoIntersection};
}
