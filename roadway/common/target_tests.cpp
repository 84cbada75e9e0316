/*
 * Answers three questions about targets: whether one comes close enough to a road, on which side
 * it lies, and what key names it. The first two look for crossings and connections before they
 * measure anything, because a target that touches the road has neither one distance nor one side.
 * Sides are then judged from a single point of the target, which holds only after those checks
 * have failed. What is known of pipe networks comes through hooks that may be unset, so they are
 * tested before they are called.
 */
#include "roadway/common/target_tests.h"

#include "platform/alignments/alignment.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/fuzzy.h"
#include "platform/hooks/pipe_network.h"
#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/database.h"
#include "roadway/common/target_points.h"

#include <algorithm>
#include <array>

namespace {

// Compares the exact class, so an object of a class derived from RvcDbAlignment does not count.
bool isAlignment(CxDbObjectId id) { return id.runtimeClass() == desc<RvcDbAlignment>(); }

CxDbObjectIdArray partsOf(CxDbObjectId network) {
    const auto parts = pipeNetworkHooks().parts ? pipeNetworkHooks().parts(network) : std::nullopt;
    return parts.value_or(CxDbObjectIdArray());
}
bool isConnected(CxDbObjectId part, CxDbObjectId object) {
    return pipeNetworkHooks().isConnected && pipeNetworkHooks().isConnected(part, object);
}

/// Asks a question about the rays that lead on straight from both ends of a road.
template <class Question> bool holdsForExtension(const RvcDbAlignment& road, Question question) {
    // At the start the direction is turned round by the sign -1, so that both rays lead away from
    // the road. An end without a frame counts as not holding.
    return std::ranges::any_of(std::array{-1.0, 1.0}, [&](double sign) {
        const auto end = road.frameAt(sign < 0 ? road.startStation() : road.endStation());
        return end && question(CxDbRay(end->pointAt(0), end->direction * sign));
    });
}

AlignmentSide sideOfPoint(const RvcDbAlignment& road, const CxGePoint3d& point) {
    const auto foot = road.closestPointTo({point.x, point.y, 0});
    const auto distance = foot ? road.distanceAtPoint(*foot) : std::nullopt;
    const auto along = distance ? road.tangentAtParameter(*distance) : std::nullopt;
    if (!along) return AlignmentSide::bothSides;
    // The cross product of the road's direction and the way from the foot to the point: with a
    // direction of (1, 0) and a point 3 above its foot it is 1 * 3 - 0 * 0 = 3, which is left.
    // Zero means the point is on the line of the tangent and has no side.
    const double turn = along->x * (point.y - foot->y) - along->y * (point.x - foot->x);
    return turn > 0 ? AlignmentSide::left : turn < 0 ? AlignmentSide::right : AlignmentSide::bothSides;
}

AlignmentSide sideOfNetwork(CxDbObjectId network, const RvcDbAlignment& road) {
    const CxDbObjectIdArray parts = partsOf(network);
    const PipeNetworkHooks& networks = pipeNetworkHooks();
    const auto isOnBoth = [&](CxDbObjectId part) {
        return isConnected(part, road.objectId()) || holdsForExtension(road, [&](const CxDbRay& ray) {
                   return networks.hits && !networks.hits(part, ray, Extend::none).empty();
               });
    };
    // The order matters: parts[0] below needs a part, and it may speak for the whole network only
    // when no part touches the road or its extension.
    if (parts.empty() || !networks.location || std::ranges::any_of(parts, isOnBoth)) return AlignmentSide::bothSides;
    return sideOfPoint(road, networks.location(parts[0]));
}

AlignmentSide sideOfAlignment(const RvcDbAlignment& target, const RvcDbAlignment& road) {
    const auto isMetBy = [&](const CxDbRay& ray) { return target.hit(ray.base, ray.direction, false).has_value(); };
    const auto start = target.pointAt(target.startStation());
    // The start point decides for the whole alignment, so crossings of the road and of its
    // extension must be ruled out first.
    if (!start || !RvcDbAlignment::crossings({road.objectId(), target.objectId()}).empty() ||
        holdsForExtension(road, isMetBy))
        return AlignmentSide::bothSides;
    return sideOfPoint(road, *start);
}

} // namespace

bool isTargetWithinReach(const TesObjectReference& target, CxDbObjectId roadId, std::span<const double> stations,
                         double back, double distance) {
    const CxDbObjectId id = target.id();
    const auto road = open<RvcDbAlignment>(roadId, Access::read);
    if (!road) return false;
    // Crossings and connections are settled before the stations are sampled, since a crossing may
    // fall between two stations. They count even when the list of stations is empty.
    if (isAlignment(id) && !RvcDbAlignment::crossings({roadId, id}).empty()) return true;
    if (isPipeNetwork(id) && std::ranges::any_of(partsOf(id), [&](auto part) { return isConnected(part, roadId); }))
        return true;
    // One station within the distance is enough. Both the search and the measuring start at the
    // offset `back`, so the distance counts from that line and not from the road itself.
    return std::ranges::any_of(stations, [&](double station) {
        const auto from = road->pointAt(station, back);
        const TargetPoint there = closestPointOnTarget(target, {roadId, station}, back);
        return from && there.status == Crvx::eOk &&
               RvcGeUtils::fuzzyLessThanEq(from->planDistanceTo(there.point), distance, CxGeContext::gTol.equalPoint);
    });
}

std::map<CxDbObjectId, AlignmentSide> classifyTargetSides(std::span<const TesObjectReference> targets,
                                                          CxDbObjectId roadId) {
    std::map<CxDbObjectId, AlignmentSide> sides;
    const auto road = open<RvcDbAlignment>(roadId, Access::read);
    if (!road) return sides;
    for (const TesObjectReference& target : targets) {
        const CxDbObjectId id = target.id();
        // The road may be among its own targets; it is settled here, before it could be compared
        // with itself.
        if (id == roadId)
            sides[id] = AlignmentSide::bothSides;
        else if (isPipeNetwork(id))
            sides[id] = sideOfNetwork(id, *road);
        else if (const auto alignment = open<RvcDbAlignment>(id, Access::read); alignment && isAlignment(id))
            sides[id] = sideOfAlignment(*alignment, *road);
    }
    return sides;
}

std::string targetObjectKey(const TesObjectReference& target) {
    const CxDbObjectId id = target.id();
    if (id.isNull() || !id.database()) return {};
    const CxDbDatabase& drawing = *id.database();
    // The file part stays empty for a drawing that is not attached, so the key then begins with
    // "|". Equal handles in two attached drawings are told apart by their file names.
    const std::string file = drawing.isExternalReference() ? RvcFilename(drawing.fileName()).name() : "";
    constexpr ResourceText object{1523};
    return file + "|" + resourceText(object) + "-" + id.handle().getIntoAsciiBuffer();
}
