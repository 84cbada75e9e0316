#include "platform/alignments/section_line.h"

#include "platform/geometry/curves.h"

namespace {

CxGeVector3d rightOf(const PlanVector& direction) { return {direction.y, -direction.x, 0}; }

/// Whether the road goes on over a corner, or ends or begins there.
struct Legs {
    bool before, behind;
    bool areBoth() const { return before && behind; }
};
Legs legsAt(const AlignmentCorner& corner, const AlignmentCurve& alignment, const RoadStretch& road) {
    constexpr double onCorner = SectionLine::onCorner;
    const bool isRound = alignment.isClosed() && road.start <= alignment.startStation() + onCorner &&
                         road.end >= alignment.endStation() - onCorner;
    return {isRound || road.start < corner.station - onCorner, isRound || road.end > corner.station + onCorner};
}

/// The corner that the legs around two corners make, and around all between them: these turn to the same side. None:
/// the legs meet far off, or never.
std::optional<AlignmentCorner> cornerAround(const AlignmentCorner& first, const AlignmentCorner& last) {
    const double turn = first.before.turnTo(last.after);
    if (turn * first.turn <= 0 || std::abs(turn) > AlignmentCorner::largestTurn) return {};
    const CxGePoint2d start = first.point.inPlan(), end = last.point.inPlan();
    const auto point = lineCrossing(start, start + first.before, end, end + last.after, 0);
    if (!point) return {};
    return AlignmentCorner{(first.station + last.station) / 2, {point->x, point->y, 0}, turn, first.before, last.after};
}

} // namespace

CxGeVector3d SectionLine::acrossCorner(double turn, const PlanVector& before) {
    const double cosine = std::cos(turn / 2), sine = std::sin(turn / 2);
    return rightOf({before.x * cosine - before.y * sine, before.x * sine + before.y * cosine}) * (1 / cosine);
}

SectionLine SectionLine::across(const AlignmentFrame& frame, double station) {
    SectionLine line;
    line.station_ = station;
    line.centre_ = frame.pointAt(0);
    line.direction_ = frame.direction;
    line.square_ = line.across_ = frame.right();
    return line;
}

std::optional<SectionLine> SectionLine::at(const AlignmentCurve& alignment, double station, const RoadStretch& road) {
    const auto frame = alignment.frameAt(station);
    if (!frame) return {};
    SectionLine line = across(*frame, station);
    const std::vector<AlignmentCorner>& corners = alignment.corners();
    if (corners.empty()) return line;
    const auto next = std::ranges::lower_bound(corners, station - onCorner, {}, &AlignmentCorner::station);
    if (next != corners.end() && next->station <= station + onCorner) {
        const Legs legs = legsAt(*next, alignment, road);
        if (legs.areBoth())
            line.across_ = acrossCorner(next->turn, next->before);
        else if (legs.before) {
            line.direction_ = {next->before.x, next->before.y, 0};
            line.square_ = line.across_ = rightOf(next->before);
        }
        return line;
    }
    // A sharp corner far off can matter while a slight one nearby does not, until the line turns on both sides.
    const double slant = std::tan(alignment.sharpestTurn() / 2);
    const auto isNear = [&](const AlignmentCorner& corner) {
        const double width = std::min(std::max(-line.left_.offset, line.right_.offset), widest);
        return std::abs(corner.station - station) <= width * slant;
    };
    // Beside several corners that turn to one side sections meet between the legs around all of them.
    const auto considerFrom = [&](auto nearest, auto end, auto cornerAroundBoth) {
        bool isOneTurn = true;
        for (auto each = nearest; each != end && isNear(*each); ++each) {
            if (!legsAt(*each, alignment, road).areBoth()) continue;
            isOneTurn &= each->turn * nearest->turn > 0;
            const auto corner = isOneTurn && each != nearest ? cornerAroundBoth(*nearest, *each) : std::optional(*each);
            if (corner) line.bendAt(*corner);
        }
    };
    considerFrom(next, corners.end(), cornerAround);
    considerFrom(std::reverse_iterator(next), corners.rend(),
                 [](const AlignmentCorner& last, const AlignmentCorner& first) { return cornerAround(first, last); });
    return line;
}

/// Lets the line turn where it meets that of a corner, unless it turns nearer to the alignment.
void SectionLine::bendAt(const AlignmentCorner& corner) {
    const CxGeVector3d across = acrossCorner(corner.turn, corner.before), way = corner.point - centre_;
    const double area = square_.inPlan().cross(across.inPlan());
    const double offset = way.inPlan().cross(across.inPlan()) / area,
                 there = way.inPlan().cross(square_.inPlan()) / area;
    const bool isLeft = corner.turn > 0; // the inner side
    Bend& bend = isLeft ? left_ : right_;
    const double sign = isLeft ? -1 : 1, rate = across.dot(square_);
    constexpr double least = 1e-6; // else the line of the corner leads no farther out
    if (!(sign * offset > 0 && sign * there > 0 && rate > least)) return; // also where both are parallel
    // Both lines meet equally far out, or nearly so beside a bend. Else the road only comes back to the corner.
    constexpr double bent = 2;
    if (std::max(offset / there, there / offset) > bent) return;
    if (sign * offset < std::min(sign * bend.offset, widest)) bend = {offset, across * (1 / rate), corner.station};
}

std::vector<SectionLine::Piece> SectionLine::from(double offset, bool toRight) const {
    const double sign = toRight ? 1 : -1;
    std::vector<Piece> pieces;
    for (const double bend : {toRight ? left_.offset : right_.offset, toRight ? right_.offset : left_.offset}) {
        if (!(sign * (bend - offset) > 0) || std::isinf(bend)) continue;
        const double middle = (offset + bend) / 2;
        pieces.push_back({pointAt(offset), acrossAt(middle) * sign, std::abs(bend - offset), stationAt(middle)});
        offset = bend;
    }
    pieces.push_back({pointAt(offset), acrossAt(offset + sign) * sign, std::numeric_limits<double>::infinity(),
                      stationAt(offset + sign)});
    return pieces;
}

std::vector<CxGePoint3d> SectionLine::between(double from, double to) const {
    std::vector<CxGePoint3d> chain;
    double covered = 0;
    for (const Piece& piece : this->from(from, to > from)) {
        chain.push_back(piece.start);
        covered += piece.reach;
        if (covered >= std::abs(to - from)) break;
    }
    chain.push_back(pointAt(to));
    return chain;
}
