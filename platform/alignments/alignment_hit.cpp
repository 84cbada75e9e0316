#include "platform/alignments/alignment_path.h"
#include "platform/alignments/alignment_root.h"
#include "platform/geometry/path_boxes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double touching = 1e-8; // the rounding of large coordinates

/// Lengths along the guide where the piece starts, runs parallel to a direction, and ends: between two of them it comes
/// steadily nearer to a line of that direction, or draws away from it.
std::vector<double> turningPoints(const AlignmentPiece& piece, const PlanVector& direction) {
    std::vector<double> points{0};
    const double turn = piece.turnAt(piece.guideLength);
    if (turn != 0) {
        constexpr double halfTurn = std::numbers::pi;
        const PlanVector& ahead = piece.start.direction;
        const double bend = turn < 0 ? -1 : 1;
        // Turns are counted in the sense in which the piece bends.
        double parallel = std::fmod(bend * ahead.turnTo(direction), halfTurn);
        if (parallel <= 0) parallel += halfTurn;
        for (; parallel < bend * turn; parallel += halfTurn) {
            const double there = std::max(piece.curvature * piece.curvature + 2 * piece.change * bend * parallel, 0.0);
            points.push_back(2 * parallel / (bend * piece.curvature + std::sqrt(there)));
        }
    }
    points.push_back(piece.guideLength);
    return points;
}

/// Calls `take` with the lengths along the guide at which a piece meets an endless line, whose place is the frame.
template <class Take> void meetLine(const AlignmentPiece& piece, const PlanFrame& line, Take&& take) {
    const auto asideAt = [&](double guide) { return line.aside(piece.at(guide).point); };
    const auto points = turningPoints(piece, line.direction);
    double aside = asideAt(0);
    if (piece.isStraight() && std::abs(aside) <= touching && std::abs(asideAt(piece.guideLength)) <= touching) {
        take(std::clamp(piece.start.ahead(line.point), 0.0, piece.guideLength));
        return;
    }
    if (std::abs(aside) <= touching) take(0);
    for (size_t i = 1; i < points.size(); ++i) {
        const double next = asideAt(points[i]);
        if (std::abs(next) <= touching) take(points[i]);
        if ((aside > 0) != (next > 0))
            take(rootBetween(points[i - 1], aside, points[i], next, [&](double guide) {
                const auto frame = piece.at(guide);
                const double speed = 1 + piece.parallel * piece.curvatureAt(guide);
                return ValueAndSlope{line.aside(frame.point), speed * frame.direction.cross(line.direction)};
            }));
        aside = next;
    }
}

} // namespace

std::optional<AlignmentHit> AlignmentCurve::hit(const CxGePoint3d& from, const CxGeVector3d& along,
                                                bool bothWays) const {
    const std::vector<AlignmentHit> all = hits(from, along, bothWays);
    const auto nearest =
        std::ranges::min_element(all, {}, [&](const AlignmentHit& each) { return from.planDistanceTo(each.point); });
    return nearest == all.end() ? std::nullopt : std::optional(*nearest);
}

std::vector<AlignmentHit> AlignmentCurve::hits(const CxGePoint3d& from, const CxGeVector3d& along,
                                               bool bothWays) const {
    const PlanVector direction = along.inPlan().normalized(0);
    const PlanFrame line{local(from), direction};
    std::vector<AlignmentHit> all;
    if (isEmpty() || !std::isfinite(line.ahead({})) || direction == PlanVector{}) return all;
    const auto take = [&](double distance, const CxGePoint2d& point) {
        if (bothWays || line.ahead(point) >= -endMiss) all.push_back({startStation() + distance, world(point)});
    };
    for (const size_t number : boxesAlong(boxes_, line.point, direction)) {
        const auto& piece = pieces_[number];
        meetLine(piece, line,
                 [&](double guide) { take(piece.distance + piece.alongAt(guide), piece.at(guide).point); });
    }
    for (const auto& [distance, end] : {std::pair{0.0, CxGePoint2d{}}, std::pair{length(), end_.point}})
        if (std::abs(line.aside(end)) <= endMiss) take(distance, end);
    return all;
}
