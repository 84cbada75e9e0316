#include "platform/alignments/curb_return.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/polyline.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

// ---- Around the corner

namespace {

constexpr double exact = 1e-9;

/// The direction away from the middle of the road, at a place beside it.
std::optional<PlanVector> outward(const AlignmentCurve& road, const CxGePoint3d& place) {
    const auto beside = road.stationOffsetOf(place);
    if (!beside || beside->offset == 0) return {};
    const auto frame = road.frameAt(std::clamp(beside->station, road.startStation(), road.endStation()));
    return frame->right().inPlan() * (beside->offset > 0 ? 1.0 : -1.0);
}

/// The line with straight ends that reach on.
AlignmentCurve prolonged(const AlignmentCurve& line, double atStart, double atEnd) {
    AlignmentPath path = line.path();
    if (line.isEmpty()) return line;
    const PlanVector direction = line.frameAt(line.startStation())->direction.inPlan();
    path.elements.front().corner = 0;
    path.direction = std::atan2(direction.y, direction.x);
    if (atStart > 0) {
        path.elements.insert(path.elements.begin(), {atStart});
        path.start = path.start + direction * -atStart;
        path.startStation -= atStart;
    }
    if (atEnd > 0) path.elements.push_back({atEnd});
    return AlignmentCurve(std::move(path));
}

/// An edge in the direction of the curb return, prolonged into the corner but not away from it.
struct Leg {
    AlignmentCurve line;
    double corner = 0; // station where the two edges meet
    std::optional<AlignmentFrame> at(double beyondCorner) const { return line.frameAt(corner + beyondCorner); }
};

/// The leg along an edge: it runs towards the corner, or away from it, on the side that lies outside the other road.
Leg legOf(const AlignmentCurve& edge, const CxGePoint3d& corner, const PlanVector& outOfOther, double reach,
          bool comesToCorner) {
    const auto beside = edge.stationOffsetOf(corner);
    const auto frame = edge.frameAt(std::clamp(beside->station, edge.startStation(), edge.endStation()));
    const bool runsOut = frame->direction.inPlan().dot(outOfOther) > 0;
    const AlignmentCurve way = runsOut == comesToCorner ? AlignmentCurve(edge.reversed()) : edge;
    Leg leg{prolonged(way, comesToCorner ? 0 : reach, comesToCorner ? reach : 0)};
    leg.corner = leg.line.stationOffsetOf(corner)->station;
    return leg;
}

/// The arcs for a turn, left positive. None: the outer arcs leave nothing for the middle one.
std::optional<std::vector<AlignmentElement>> arcsFor(const CurbReturnForm& form, double turn) {
    const double sense = turn < 0 ? -1 : 1, whole = std::abs(turn);
    const auto arc = [&](double radius, double length) {
        return AlignmentElement{length, sense / radius, sense / radius};
    };
    if (form.type == CurbReturnForm::fillet) {
        if (!(form.radius * whole > exact)) return {};
        return std::vector{arc(form.radius, form.radius * whole)};
    }
    const double rest = whole - form.length1 / form.radius1 - form.length3 / form.radius3;
    if (!(form.length1 > 0 && form.length3 > 0 && form.radius2 * rest > exact)) return {};
    return std::vector{arc(form.radius1, form.length1), arc(form.radius2, form.radius2 * rest),
                       arc(form.radius3, form.length3)};
}

/// The curve that leaves one place with its direction, and turns into that of another one.
std::optional<AlignmentCurve> curveFrom(const AlignmentFrame& start, const AlignmentFrame& end,
                                        const CurbReturnForm& form) {
    auto arcs = arcsFor(form, start.direction.inPlan().turnTo(end.direction.inPlan()));
    if (!arcs) return {};
    const double direction = std::atan2(start.direction.y, start.direction.x);
    return AlignmentCurve({start.point.inPlan(), direction, 0, std::move(*arcs)});
}

struct Touch {
    double incoming = 0, outgoing = 0; // from the corner: below 0 on the way to it
};

/// Where the curve touches both edges. Newton's steps from the solution for straight edges: the unknowns are the two
/// places, the miss is how far from the second one the curve ends.
CurbReturnFault findTouch(const Leg& incoming, const Leg& outgoing, const CurbReturnForm& form, Touch& touch) {
    const auto missAt = [&](const Touch& at) -> std::optional<PlanVector> {
        const auto start = incoming.at(at.incoming), end = outgoing.at(at.outgoing);
        if (!start || !end) return {};
        const auto curve = curveFrom(*start, *end, form);
        if (!curve) return {};
        return curve->frameAt(curve->endStation())->point.inPlan() - end->point.inPlan();
    };
    touch = {};
    if (!missAt(touch)) return CurbReturnFault::noCurve;
    for (int step = 0; step < 50; ++step) {
        constexpr double small = 1e-5;
        const auto miss = missAt(touch);
        if (!miss) return CurbReturnFault::noRoom;
        if (miss->length() < exact) return CurbReturnFault::none;
        // Towards the corner for the incoming edge and away from it for the other: there the edges lie.
        const auto a = missAt({touch.incoming - small, touch.outgoing}),
                   b = missAt({touch.incoming, touch.outgoing + small});
        if (!a || !b) return CurbReturnFault::noRoom;
        const PlanVector byIncoming = (*a - *miss) * (-1 / small), byOutgoing = (*b - *miss) * (1 / small);
        const double area = byIncoming.cross(byOutgoing);
        if (std::abs(area) < 1e-6) return CurbReturnFault::noRoom;
        touch.incoming -= miss->cross(byOutgoing) / area;
        touch.outgoing -= byIncoming.cross(*miss) / area;
    }
    const auto miss = missAt(touch);
    return miss && miss->length() < 1e-6 ? CurbReturnFault::none : CurbReturnFault::noRoom;
}

AlignmentPath straightLine(const CxGePoint3d& from, const CxGePoint3d& to) {
    return {from.inPlan(), std::atan2(to.y - from.y, to.x - from.x), 0, {{from.planDistanceTo(to)}}};
}

/// Goes on along another line behind a small arc, which leaves the way and touches the line near the place where the
/// two meet. Where they hardly turn there is no arc.
void goOnRounded(AlignmentPath& way, const Leg& line, double end) {
    const AlignmentCurve before(way);
    const Leg coming{before, before.endStation()};
    const CurbReturnForm arc{.radius = CurbReturn::rounding};
    Touch touch;
    if (findTouch(coming, line, arc, touch) == CurbReturnFault::none) {
        way = before.part(before.startStation(), coming.corner + touch.incoming);
        way.append(curveFrom(*coming.at(touch.incoming), *line.at(touch.outgoing), arc)->path());
    } else
        touch = {};
    way.append(line.line.part(line.corner + touch.outgoing, end));
}

/// The line beside a road, as far as it runs on both ways from a station: up to the last joint before a bend that is
/// too tight for it. None: the station itself lies in such a bend.
std::optional<AlignmentCurve> parallelAround(const AlignmentCurve& road, double station, double offset) {
    double start = road.startStation(), end = road.endStation();
    const std::vector<GeometryStation> joints = road.geometryStations(start, end);
    for (const GeometryStation& joint : joints) {
        if (joint.station >= station || road.parallel(start, station, offset)) break;
        start = joint.station;
    }
    for (const GeometryStation& joint : joints | std::views::reverse) {
        if (joint.station <= station || road.parallel(station, end, offset)) break;
        end = joint.station;
    }
    auto path = road.parallel(start, end, offset);
    return path ? std::optional(AlignmentCurve(std::move(*path))) : std::nullopt;
}

/// Where the lines part that lie this far beside two legs, in the corner between these. Where the legs end or come
/// together again before, it is where they stand farthest apart.
Touch findParting(const Leg& incoming, const Leg& outgoing, double width) {
    const auto comes = incoming.at(0), leaves = outgoing.at(0);
    const double side = comes->direction.inPlan().turnTo(leaves->direction.inPlan()) > 0 ? -1 : 1; // left negative
    const auto partingAt = [&](double distance) -> std::optional<CxGePoint3d> {
        const auto first = parallelAround(incoming.line, incoming.corner, side * distance),
                   second = parallelAround(outgoing.line, outgoing.corner, side * distance);
        if (!first || !second) return {};
        return RvcGeUtils::getClosestPoint(first->crossings(*second), comes->point);
    };
    CxGePoint3d parting = comes->point;
    double parted = 0; // the greatest distance whose lines are known to part
    for (double step = width; parted < width && step > 1e-3; step /= 2)
        if (const auto place = partingAt(parted + step)) {
            parting = *place;
            parted += step;
        }
    return {incoming.line.stationOffsetOf(parting)->station - incoming.corner,
            outgoing.line.stationOffsetOf(parting)->station - outgoing.corner};
}

/// The way between the places where a chamfer cuts the edges. It comes along one of them and goes on along the other,
/// so far that sections which reach this much out of the road do not cross those of the roads.
CurbReturnFault layChamfer(const Leg& incoming, const Leg& outgoing, double width, Touch& touch, AlignmentPath& way) {
    if (!incoming.at(touch.incoming) || !outgoing.at(touch.outgoing)) return CurbReturnFault::noRoom;
    // Where a road ends with the chamfer, a little of its edge is left for the arc.
    const double least = CurbReturn::rounding * std::tan(AlignmentCorner::largestTurn / 2);
    touch.incoming = std::max(touch.incoming, incoming.line.startStation() + least - incoming.corner);
    touch.outgoing = std::min(touch.outgoing, outgoing.line.endStation() - least - outgoing.corner);
    const auto start = incoming.at(touch.incoming), end = outgoing.at(touch.outgoing);
    const AlignmentCurve line(straightLine(start->point, end->point));
    const PlanVector along = end->point.inPlan() - start->point.inPlan();
    // In a sharp corner it may cut so much more of one edge that it turns nearly back there. No road goes around that.
    for (const AlignmentFrame& edge : {*start, *end})
        if (std::abs(edge.direction.inPlan().turnTo(along)) > AlignmentCorner::largestTurn)
            return CurbReturnFault::noCurve;
    const auto reachAround = [&](const AlignmentFrame& edge) {
        return width * std::tan(std::abs(edge.direction.inPlan().turnTo(along)) / 2);
    };
    const Touch parting = findParting(incoming, outgoing, width); // a short chamfer is as good as one corner
    const double first = incoming.corner + touch.incoming, last = outgoing.corner + touch.outgoing;
    way = incoming.line.part(std::min(first - reachAround(*start), incoming.corner + parting.incoming), first);
    const AlignmentPath behind =
        outgoing.line.part(last, std::max(last + reachAround(*end), outgoing.corner + parting.outgoing));
    const double lengthBehind = AlignmentCurve(behind).length();
    touch.incoming -= AlignmentCurve(way).length();
    touch.outgoing += lengthBehind;
    goOnRounded(way, {line, line.startStation()}, line.endStation());
    goOnRounded(way, {outgoing.line, last}, last + lengthBehind);
    return CurbReturnFault::none;
}

/// The way out of one line in an arc and into another in the reverse one, with a straight line between. None: the arcs
/// of these radii do not fit between the two places.
std::optional<AlignmentPath> reverseCurve(const PlanFrame& from, const PlanFrame& to, double radius, double reverse) {
    const double side = from.direction.cross(to.point - from.point) < 0 ? -1 : 1;
    const auto centre = [&](const PlanFrame& frame, double distance) {
        return frame.point + frame.direction.perpendicular() * (side * distance);
    };
    const PlanVector between = centre(to, -reverse) - centre(from, radius);
    const double both = radius + reverse, square = between.dot(between) - both * both;
    if (!(radius > 0 && reverse > 0) || square < 0) return {};
    const double straight = std::sqrt(square),
                 direction = std::atan2(between.y, between.x) + side * std::atan2(both, straight);
    const PlanVector along{std::cos(direction), std::sin(direction)};
    const double out = side * from.direction.turnTo(along), back = -side * along.turnTo(to.direction);
    if (out < 0 || back < 0) return {};
    AlignmentPath path{from.point, std::atan2(from.direction.y, from.direction.x), 0, {}};
    for (const AlignmentElement& element : {AlignmentElement{out * radius, side / radius, side / radius},
                                            {straight},
                                            {back * reverse, -side / reverse, -side / reverse}})
        if (element.length > exact) path.elements.push_back(element);
    return path;
}

/// The way out of one line in two arcs that turn equally far, and into another in the reverse one.
std::optional<AlignmentPath> reverseCurve(const PlanFrame& from, const PlanFrame& to, double first, double second,
                                          double reverse) {
    const double side = from.direction.cross(to.point - from.point) < 0 ? -1 : 1;
    std::optional<AlignmentPath> path;
    double turn = 0;
    for (int step = 0; step < 60; ++step) {
        AlignmentPath start{from.point, std::atan2(from.direction.y, from.direction.x), 0, {}};
        PlanFrame joint = from;
        if (turn > 0) {
            start.elements.push_back({turn * first, side / first, side / first});
            const auto end = AlignmentCurve(start).frameAt(turn * first);
            joint = {end->point.inPlan(), end->direction.inPlan()};
        }
        const auto rest = reverseCurve(joint, to, second, reverse);
        if (!rest || !(first > 0)) return {};
        const double remaining = rest->elements.front().length / second;
        path = start;
        path->append(*rest);
        if (std::abs(remaining - turn) < 1e-12) break;
        turn = (turn + remaining) / 2;
    }
    return path;
}

/// The way from the edge to a place of the widened lane, straight or in curves; `onwards` is 1 when the curb return
/// leaves the edge. Curves that need more than the given length take it.
std::optional<AlignmentPath> transition(const AlignmentCurve& edge, const AlignmentFrame& widened,
                                        const CurbReturnLane& lane, double onwards) {
    const auto beside = edge.stationOffsetOf(widened.point);
    const bool isStraight = lane.transitionType == CurbReturnLane::straight;
    const double length =
        isStraight && lane.linearType == 1 ? lane.taperRatio * std::abs(beside->offset) : lane.transitionLength;
    if (isStraight) {
        const auto start = edge.pointAt(beside->station - onwards * length);
        if (!start || start->planDistanceTo(widened.point) < exact) return {};
        return onwards > 0 ? straightLine(*start, widened.point) : straightLine(widened.point, *start);
    }
    const PlanFrame end{widened.point.inPlan(), widened.direction.inPlan() * onwards};
    const auto pathOver = [&](double distance) -> std::optional<AlignmentPath> {
        const auto frame = edge.frameAt(beside->station - onwards * distance);
        if (!frame) return {};
        const PlanFrame start{frame->point.inPlan(), frame->direction.inPlan() * onwards};
        if (lane.transitionType == CurbReturnLane::twoCurvesAndReverse)
            return reverseCurve(start, end, lane.radius1, lane.radius2, lane.reverseRadius);
        return reverseCurve(start, end, lane.radius1,
                            lane.transitionType == CurbReturnLane::equalCurves ? lane.radius1 : lane.reverseRadius);
    };
    auto path = pathOver(length);
    if (!path) {
        // Arcs that turn by less than a right angle need no more than all their radii.
        double tooShort = length, enough = length + lane.radius1 + lane.radius2 + lane.reverseRadius;
        for (int step = 0; step < 60; ++step) {
            const double middle = (tooShort + enough) / 2;
            if (auto found = pathOver(middle)) {
                path = std::move(found);
                enough = middle;
            } else
                tooShort = middle;
        }
    }
    if (!path || onwards > 0) return path;
    return AlignmentCurve(std::move(*path)).reversed();
}

/// How far the edge runs beside the road where it begins, left negative.
double offsetOf(const CornerRoad& road) {
    return road.middle->stationOffsetOf(*road.edge->pointAt(road.edge->startStation()))->offset;
}

/// The edge near the junction as it is where the lane has widened.
std::optional<AlignmentCurve> widenedEdge(const CornerRoad& road, const CurbReturnLane& lane,
                                          const CxGePoint3d& junction) {
    return parallelAround(*road.middle, road.middle->stationOffsetOf(junction)->station,
                          std::copysign(lane.widenedOffset, offsetOf(road)));
}

/// Whether a way lies beyond a line anywhere, on the side of a place.
bool reachesOver(const AlignmentCurve& line, const AlignmentCurve& way, const CxGePoint3d& place) {
    const auto beside = line.stationOffsetOf(place), start = line.stationOffsetOf(*way.pointAt(way.startStation()));
    return start->offset * beside->offset > 0 || !way.crossings(line).empty();
}

} // namespace

CurbReturnFault layCurbReturn(const CornerRoad& incoming, const CornerRoad& outgoing, const CxGePoint3d& junction,
                              const CurbReturnForm& form, CurbReturnPath& laid, const AlignmentCurve* behind) {
    laid = {};
    for (const CornerRoad& road : {incoming, outgoing})
        if (road.middle->isEmpty() || road.edge->isEmpty()) return CurbReturnFault::edgesDoNotMeet;
    const auto edgeOf = [&](const CornerRoad& road, const CurbReturnLane& lane) {
        return lane.widening ? widenedEdge(road, lane, junction) : std::optional(*road.edge);
    };
    const auto first = edgeOf(incoming, form.incoming), second = edgeOf(outgoing, form.outgoing);
    if (!first || !second) return CurbReturnFault::noRoom;

    // A road that ends at the junction may leave its edge short of the other one.
    const double reach = 5 * (std::abs(offsetOf(incoming)) + std::abs(offsetOf(outgoing)) +
                              form.incoming.widenedOffset + form.outgoing.widenedOffset);
    const auto meetings = prolonged(*first, reach, reach).crossings(prolonged(*second, reach, reach));
    const auto corner = RvcGeUtils::getClosestPoint(meetings, junction);
    if (!corner) return CurbReturnFault::edgesDoNotMeet;
    const auto outOfIncoming = outward(*incoming.middle, *corner), outOfOutgoing = outward(*outgoing.middle, *corner);
    if (!outOfIncoming || !outOfOutgoing) return CurbReturnFault::edgesDoNotMeet;
    const Leg coming = legOf(*first, *corner, *outOfOutgoing, reach, true),
              leaving = legOf(*second, *corner, *outOfIncoming, reach, false);

    Touch touch{-form.chamferIncoming, form.chamferOutgoing};
    AlignmentPath curve;
    if (form.type == CurbReturnForm::chamfer) {
        if (!(form.chamferIncoming > 0 && form.chamferOutgoing > 0)) return CurbReturnFault::noCurve;
        const double width = std::max(std::abs(offsetOf(incoming)), std::abs(offsetOf(outgoing)));
        if (const auto fault = layChamfer(coming, leaving, width, touch, curve); fault != CurbReturnFault::none)
            return fault;
    } else {
        if (const auto fault = findTouch(coming, leaving, form, touch); fault != CurbReturnFault::none) return fault;
        const auto turnAt = [&](const Touch& at) {
            return coming.at(at.incoming)->direction.inPlan().turnTo(leaving.at(at.outgoing)->direction.inPlan());
        };
        const bool isBehindNextCrossing = turnAt(touch) * turnAt({}) < 0; // of two edges that bend: there is more room
        if (touch.incoming > exact || touch.outgoing < -exact || isBehindNextCrossing) return CurbReturnFault::noRoom;
        curve = curveFrom(*coming.at(touch.incoming), *leaving.at(touch.outgoing), form)->path();
    }

    // The lines in which the roads meet lie across from the curb return: else it would leave out some of the corner.
    CxGePoint3dArray inside{junction};
    for (const auto& [a, b] : {std::pair(incoming.middle, outgoing.edge),
                               {incoming.edge, outgoing.middle},
                               {incoming.middle, behind},
                               {outgoing.middle, behind}})
        if (const auto place = RvcGeUtils::getClosestPoint(
                b ? prolonged(*a, reach, reach).crossings(*b) : CxGePoint3dArray(), junction))
            inside.push_back(*place);
    double start = coming.corner + touch.incoming, end = leaving.corner + touch.outgoing;
    for (const CxGePoint3d& place : inside) {
        start = std::min(start, coming.line.stationOffsetOf(place)->station);
        end = std::max(end, leaving.line.stationOffsetOf(place)->station);
    }
    AlignmentPath whole = coming.line.part(start, coming.corner + touch.incoming);
    whole.append(curve);
    whole.append(leaving.line.part(leaving.corner + touch.outgoing, end));
    if (behind && reachesOver(*behind, AlignmentCurve(whole), junction)) return CurbReturnFault::noRoom;
    curve = std::move(whole);
    touch = {start - coming.corner, end - leaving.corner};

    const auto lengthOf = [](const AlignmentPath& path) { return AlignmentCurve(path).length(); };
    if (form.incoming.widening) {
        const double end = coming.corner + touch.incoming, start = end - form.incoming.segmentLength;
        const auto widened = coming.line.frameAt(start);
        const Leg edge = legOf(*incoming.edge, *corner, *outOfOutgoing, reach, true);
        const auto way = widened ? transition(edge.line, *widened, form.incoming, 1) : std::nullopt;
        if (!way) return CurbReturnFault::noRoom;
        laid.path = *way;
        laid.path.append(coming.line.part(start, end));
    }
    laid.cornerStart = lengthOf(laid.path);
    for (AlignmentElement& element : curve.elements)
        element.isAtCorner = true;
    laid.path.append(curve);
    laid.path.startStation = 0;
    laid.cornerEnd = lengthOf(laid.path);
    if (form.outgoing.widening) {
        const double start = leaving.corner + touch.outgoing, end = start + form.outgoing.segmentLength;
        const auto widened = leaving.line.frameAt(end);
        const Leg edge = legOf(*outgoing.edge, *corner, *outOfIncoming, reach, false);
        const auto way = widened ? transition(edge.line, *widened, form.outgoing, -1) : std::nullopt;
        if (!way) return CurbReturnFault::noRoom;
        laid.path.append(leaving.line.part(start, end));
        laid.path.append(*way);
    }
    return CurbReturnFault::none;
}

// ---- In a drawing

namespace {

/// How far from the junction anything of a curb return can lie.
double reachOf(const CurbReturnForm& form, double offset) {
    double reach = 100 + 20 * std::abs(offset);
    for (const double size : {form.radius, form.chamferIncoming, form.chamferOutgoing, form.radius1, form.radius2,
                              form.radius3, form.length1, form.length3})
        reach += 10 * size;
    for (const CurbReturnLane& lane : {form.incoming, form.outgoing})
        if (lane.widening)
            reach += lane.segmentLength + lane.transitionLength + lane.widenedOffset * (20 + lane.taperRatio) +
                     lane.radius1 + lane.radius2 + lane.reverseRadius;
    return reach;
}

struct Surroundings {
    AlignmentCurve middle, edge;
    CornerRoad road() const { return {&middle, &edge}; }
};

/// Lets a closed line begin across from a station, so that the line goes on on both sides of the station. Open lines
/// stay as they are.
AlignmentCurve around(const AlignmentCurve& line, double station) {
    if (!line.isClosed()) return line;
    const double half = line.length() / 2,
                 across = station > line.startStation() + half ? station - half : station + half;
    AlignmentPath path = line.part(across, line.endStation());
    path.append(line.part(line.startStation(), across));
    path.startStation = station - half;
    return AlignmentCurve(std::move(path));
}

/// The road and its edge near the junction. The edge may have been laid for another place of the junction: then it is
/// found anew beside the road.
Surroundings surroundingsOf(const RvcDbAlignment& road, const RvcDbAlignment& edge, const CxGePoint3d& junction,
                            const CurbReturnForm& form) {
    const auto& beside = edge.offsetData();
    const bool follows = beside && beside->parent == road.objectId();
    const double station = road.stationOffsetOf(junction)->station, reach = reachOf(form, follows ? beside->offset : 0);
    const AlignmentCurve course = around(road.curve(), station);
    const double start = course.legEnd(station, station - reach), end = course.legEnd(station, station + reach);
    Surroundings found{AlignmentCurve(course.part(start, end))};
    found.edge = follows ? parallelAround(found.middle, station, beside->offset).value_or(AlignmentCurve())
                         : around(edge.curve(), edge.stationOffsetOf(junction)->station);
    return found;
}

} // namespace

void CurbReturn::turnAround() {
    std::swap(incomingRoad, outgoingRoad);
    std::swap(incomingEdge, outgoingEdge);
    std::swap(form.chamferIncoming, form.chamferOutgoing);
    std::swap(form.radius1, form.radius3);
    std::swap(form.length1, form.length3);
    std::swap(form.incoming, form.outgoing);
}

CurbReturnFault CurbReturn::lay(AlignmentPath& path) {
    const auto first = open<RvcDbAlignment>(incomingRoad, Access::read),
               second = open<RvcDbAlignment>(outgoingRoad, Access::read),
               firstEdge = open<RvcDbAlignment>(incomingEdge, Access::read),
               secondEdge = open<RvcDbAlignment>(outgoingEdge, Access::read);
    if (!first || !second || !firstEdge || !secondEdge) return CurbReturnFault::edgesDoNotMeet;
    const auto nearest = RvcGeUtils::getClosestPoint(first->curve().crossings(second->curve()), junction);
    if (!nearest) return CurbReturnFault::edgesDoNotMeet;
    const auto incoming = surroundingsOf(*first, *firstEdge, *nearest, form),
               outgoing = surroundingsOf(*second, *secondEdge, *nearest, form);
    AlignmentCurve behind;
    if (const auto edge = open<RvcDbAlignment>(edgeBehind, Access::read)) {
        const auto road =
            open<RvcDbAlignment>(edge->offsetData() ? edge->offsetData()->parent : CxDbObjectId(), Access::read);
        behind = road ? surroundingsOf(*road, *edge, *nearest, form).edge : edge->curve();
    }
    CurbReturnPath laid;
    if (const auto fault =
            layCurbReturn(incoming.road(), outgoing.road(), *nearest, form, laid, behind.isEmpty() ? nullptr : &behind);
        fault != CurbReturnFault::none)
        return fault;
    junction = *nearest;
    cornerStart = laid.cornerStart;
    cornerEnd = laid.cornerEnd;
    path = std::move(laid.path);
    return CurbReturnFault::none;
}

std::optional<StationOffset> CurbReturn::placeBeside(const AlignmentCurve& road, const CxGePoint3d& place) const {
    const auto there = road.stationOffsetOf(junction);
    return there ? road.stationOffsetOf(place, there->station) : std::nullopt;
}

std::unique_ptr<RvcDbAlignment> makeCurbReturn(const CurbReturn& wanted) {
    auto made = std::make_unique<RvcDbAlignment>();
    return made->setCurbReturnData(wanted) ? nullptr : std::move(made);
}

// ---- Filing

void CurbReturnLane::fields(FieldList& file) {
    file.value(widening);
    for (double* size : {&widenedOffset, &segmentLength, &transitionLength, &taperRatio, &radius1, &radius2,
                         &reverseRadius, &profileExtension})
        file.value(*size);
    file.value(transitionType);
    file.value(linearType);
    file.value(extendProfile);
}

void CurbReturnForm::fields(FieldList& file) {
    file.value(type);
    for (double* size : {&radius, &chamferIncoming, &chamferOutgoing, &radius1, &radius2, &radius3, &length1, &length3})
        file.value(*size);
    file.value(incoming);
    file.value(outgoing);
}

void CurbReturn::fields(FieldList& file) {
    for (CxDbObjectId* id : {&incomingRoad, &outgoingRoad, &incomingEdge, &outgoingEdge})
        file.softPointer(*id);
    file.value(junction);
    file.value(form);
    file.value(cornerStart);
    file.value(cornerEnd);
    if (file.version() >= 1222) file.softPointer(edgeBehind);
}
