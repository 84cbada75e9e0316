#include "roadway/intersection/quadrants.h"

#include "platform/alignments/alignment.h"
#include "platform/framework/resource_texts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double pi = std::numbers::pi;

/// Brings an angle into the range from 0 up to, but not including, 2 pi.
double wholeTurn(double angle) {
    angle = std::fmod(angle, 2 * pi);
    return angle < 0 ? angle + 2 * pi : angle;
}

double angleOf(const PlanVector& direction) { return wholeTurn(std::atan2(direction.y, direction.x)); }

bool isAbout(double a, double b) { return std::abs(a - b) <= CxGeContext::gTol.equalPoint; }
bool isAlongX(double angle) { return isAbout(angle, 0) || isAbout(angle, pi) || isAbout(angle, 2 * pi); }
bool isAlongY(double angle) { return isAbout(angle, pi / 2) || isAbout(angle, 3 * pi / 2); }
bool isBetween(double angle, double low, double high) {
    return angle > low && angle < high && !isAbout(angle, low) && !isAbout(angle, high);
}

enum Sector { north, south, east, west };
Sector sectorOf(double angle) {
    if (angle >= 7 * pi / 4 || angle <= pi / 4) return east;
    if (angle <= 3 * pi / 4) return north;
    return angle <= 5 * pi / 4 ? west : south;
}

enum Position { northWest = 1, northEast = 2, southWest = 3, southEast = 4 };

} // namespace

int32_t cornerPosition(double from, double to) {
    Sector first = sectorOf(from), second = sectorOf(to);
    if (isAlongX(from))
        second = isBetween(to, 0, pi) ? north : south;
    else if (isAlongY(from))
        second = isBetween(to, pi / 2, 3 * pi / 2) ? west : east;
    else if (isAlongX(to))
        first = isBetween(from, 0, pi) ? north : south;
    else if (isAlongY(to))
        first = isBetween(from, pi / 2, 3 * pi / 2) ? west : east;

    // Where both lie in one sector, or across from each other, the second angle decides.
    const int32_t positions[4][4]{
        // to the north, south, east and west
        {to > pi / 2 ? northWest : northEast, to >= 3 * pi / 2 ? northEast : southEast, northEast, northWest},
        {to > pi / 2 ? southWest : northWest, to > 3 * pi / 2 ? southEast : southWest, southEast, southWest},
        {northEast, southEast, to >= 7 * pi / 4 ? southEast : northEast, to > pi ? southEast : southWest},
        {northWest, southWest, to >= 7 * pi / 4 ? northEast : northWest, to <= pi ? northWest : southWest},
    };
    return positions[first][second];
}

namespace {

/// The place of a corner, clockwise from the north-east and from 1.
size_t rankOf(int32_t position) {
    constexpr size_t ranks[]{0, 4, 1, 3, 2};
    return ranks[position % IntersectionQuadrant::leftTraffic];
}

} // namespace

std::vector<JunctionCorner> cornersBetween(std::vector<RvcRoadArm>& arms, IntersectionType type) {
    std::ranges::stable_sort(arms, {}, [](const RvcRoadArm& arm) { return angleOf(arm.direction); });
    std::vector<JunctionCorner> corners;
    for (size_t i = arms.size(); i-- > 0;) {
        const size_t next = i > 0 ? i - 1 : arms.size() - 1;
        const double from = angleOf(arms[i].direction), to = angleOf(arms[next].direction),
                     angle = wholeTurn(from - to);
        if (isAbout(angle, pi)) continue; // they continue each other
        const int32_t position = cornerPosition(from, to);
        corners.push_back(type == IntersectionType::trafficOnTheLeft
                              ? JunctionCorner{i, next, position + IntersectionQuadrant::leftTraffic, angle}
                              : JunctionCorner{next, i, position, angle});
    }
    const auto rank = [](const JunctionCorner& corner) { return rankOf(corner.position); };
    if (std::ranges::adjacent_find(corners, std::ranges::not_equal_to(), rank) != corners.end())
        while (rank(corners.front()) >= rank(corners.back()))
            std::ranges::rotate(corners, corners.begin() + 1);
    return corners;
}

bool joinsRightEdge(IntersectionType type, bool isIncoming, bool isForward) {
    const bool withRightTraffic = isIncoming != isForward;
    return type == IntersectionType::trafficOnTheLeft ? !withRightTraffic : withRightTraffic;
}

RvcQuadrantOrientation orientationOf(int32_t position, const PlanVector& incoming, const PlanVector& outgoing) {
    struct Axes {
        int32_t position;
        PlanVector first, second;
    };
    constexpr Axes known[]{{1, {0, -1}, {-1, 0}},  {2, {-1, 0}, {0, 1}},   {3, {1, 0}, {0, -1}},
                           {4, {0, 1}, {1, 0}},    {241, {1, 0}, {0, 1}},  {242, {0, -1}, {1, 0}},
                           {243, {0, 1}, {-1, 0}}, {244, {-1, 0}, {0, -1}}};
    const auto* axes = std::ranges::find(known, position, &Axes::position);
    if (axes == std::end(known)) return {};
    const double tolerance = CxGeContext::gTol.equalPoint;
    return {incoming.dot(axes->first) < -tolerance, outgoing.dot(axes->second) > tolerance,
            incoming.cross(axes->second) < 0, axes->first.cross(outgoing) < 0};
}

// ---- In a drawing

Crvx::ErrorStatus collectRoadArms(const std::vector<IntersectionRoad>& roads, std::vector<RvcRoadArm>& arms) {
    constexpr double sameEnd = 1e-5; // crossings are found within this
    arms.clear();
    Crvx::ErrorStatus status = Crvx::eOk;
    for (const auto& road : roads) {
        const auto alignment = open<RvcDbAlignment>(road.alignmentId, Access::read);
        const auto frame = alignment ? alignment->frameAt(road.station) : std::nullopt;
        if (!frame) {
            if (!status) status = alignment ? Crvx::eInvalidInput : alignment.status();
            continue;
        }
        const PlanVector ahead{frame->direction.x, frame->direction.y};
        const bool isClosed = alignment->curve().isClosed();
        const auto endsAt = [&](double station) { return !isClosed && std::abs(road.station - station) < sameEnd; };
        if (!endsAt(alignment->endStation())) arms.push_back({road.alignmentId, ahead, true});
        if (!endsAt(alignment->startStation())) arms.push_back({road.alignmentId, ahead * -1, false});
    }
    return status;
}

std::optional<PlanVector> getRoadArmDirection(CxDbObjectId id, double station, bool forward) {
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    const auto place = alignment ? alignment->placeAt(station, forward) : std::nullopt;
    if (!place) return {};
    const double quarter = forward ? std::lerp(place->parameter, 1, 0.25) : place->parameter * 0.75;
    const auto beyond = alignment->stationAt({place->element, quarter});
    const auto frame = beyond ? alignment->frameAt(*beyond) : std::nullopt;
    if (!frame) return {};
    return frame->direction.inPlan() * (forward ? 1.0 : -1.0);
}

namespace {

/// Turns the arms of roads that touch, and so point in one direction, to where the roads have come apart.
void tellApart(std::vector<RvcRoadArm>& arms, const std::vector<IntersectionRoad>& roads) {
    std::vector<RvcRoadArm> apart = arms;
    for (size_t i = 0; i < arms.size(); ++i)
        for (const RvcRoadArm& other : arms) {
            if (other.alignmentId == arms[i].alignmentId ||
                std::abs(arms[i].direction.cross(other.direction)) > CxGeContext::gTol.equalPoint)
                continue;
            const auto road = std::ranges::find(roads, arms[i].alignmentId, &IntersectionRoad::alignmentId);
            if (const auto away = getRoadArmDirection(arms[i].alignmentId, road->station, arms[i].isForward))
                apart[i].direction = *away;
        }
    arms = std::move(apart);
}

std::string cornerName(int32_t position) {
    constexpr ResourceText northWest{1293}, northEast{1292}, southWest{1295}, southEast{1294}, quadrant{1404};
    constexpr ResourceText corners[]{{}, northWest, northEast, southWest, southEast};
    return resourceText(corners[position % IntersectionQuadrant::leftTraffic]) + " - " + resourceText(quadrant);
}

} // namespace

void numberEqualNames(std::span<IntersectionQuadrant> quadrants) {
    std::optional<std::string> last; // as it was before it got a number
    int repeated = 0;
    for (IntersectionQuadrant& quadrant : quadrants) {
        repeated = quadrant.name == last ? repeated + 1 : 0;
        last = quadrant.name;
        if (repeated) quadrant.name += " (" + std::to_string(repeated) + ")";
    }
}

bool BuiltQuadrants::isLike(QuadrantLayout other, const std::vector<IntersectionQuadrant>& others) const {
    const auto isCorner = [](const IntersectionQuadrant& quadrant) { return quadrant.angle() != 0; };
    return layout == other && quadrants.size() == others.size() &&
           std::ranges::count_if(quadrants, isCorner) == std::ranges::count_if(others, isCorner);
}

BuiltQuadrants buildQuadrants(IntersectionType type, const std::vector<IntersectionRoad>& roads) {
    BuiltQuadrants built;
    std::vector<RvcRoadArm> arms;
    built.status = collectRoadArms(roads, arms);
    if (built.status) return built;
    tellApart(arms, roads);
    const std::vector<JunctionCorner> corners = cornersBetween(arms, type);
    for (const JunctionCorner& corner : corners) {
        const RvcRoadArm &incoming = arms[corner.incoming], &outgoing = arms[corner.outgoing];
        IntersectionQuadrant quadrant;
        quadrant.number = static_cast<int32_t>(built.quadrants.size()) + 1;
        quadrant.position = corner.position;
        quadrant.name = cornerName(corner.position);
        quadrant.isIncomingForward = incoming.isForward;
        quadrant.isOutgoingForward = outgoing.isForward;
        quadrant.setLegs({incoming.alignmentId, outgoing.alignmentId});
        quadrant.setAngle(corner.angle);
        built.quadrants.push_back(std::move(quadrant));
    }
    numberEqualNames(built.quadrants);
    built.layout = corners.size() == 2 ? QuadrantLayout::tee : QuadrantLayout::crossing;
    return built;
}
