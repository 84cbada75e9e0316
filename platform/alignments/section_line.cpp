#include "platform/alignments/section_line.h"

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
    const std::span nearest(next == corners.begin() ? next : std::prev(next), next == corners.end() ? next : next + 1);
    for (const AlignmentCorner& corner : nearest)
        if (legsAt(corner, alignment, road).areBoth()) line.bendAt(corner);
    return line;
}

/// Lets the line turn where it meets that of a corner on the inner side, unless it turns nearer to the alignment.
void SectionLine::bendAt(const AlignmentCorner& corner) {
    const CxGeVector3d across = acrossCorner(corner.turn, corner.before), way = corner.point - centre_;
    const double area = square_.inPlan().cross(across.inPlan()), rate = across.dot(square_),
                 offset = way.inPlan().cross(across.inPlan()) / area,
                 there = way.inPlan().cross(square_.inPlan()) / area;
    // On one leg both lines lead equally far out. In serpentines the road only comes back to the corner.
    constexpr double least = 0.5; // the leg may be bent
    if (!(rate > least && offset / there > least && there / offset > least)) return;
    const double sign = corner.turn > 0 ? -1 : 1;
    Bend& bend = corner.turn > 0 ? left_ : right_;
    if (sign * offset > 0 && sign * offset < sign * bend.offset) bend = {offset, across * (1 / rate), corner.station};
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
