#include "platform/alignments/alignment_piece.h"

#include <cmath>

namespace {

/// Where a clothoid that starts in the origin along the x axis gets to: Gauss quadrature with five points.
CxGePoint2d clothoidEnd(double length, double curvature, double change) {
    struct Node {
        double share, weight;
    };
    constexpr Node nodes[]{{0.046910077030668004, 0.118463442528094544},
                           {0.230765344947158454, 0.239314335249683234},
                           {0.5, 0.284444444444444444},
                           {0.769234655052841546, 0.239314335249683234},
                           {0.953089922969331996, 0.118463442528094544}};
    CxGePoint2d end;
    for (const auto& [share, weight] : nodes) {
        const double s = share * length, turn = s * (curvature + change * s / 2);
        end = end + PlanVector{std::cos(turn), std::sin(turn)} * (weight * length);
    }
    return end;
}

CxGePoint2d arcEnd(double length, double turn) {
    const double half = turn / 2;
    const double chord = std::abs(half) < 1e-9 ? length : length * std::sin(half) / half;
    return {chord * std::cos(half), chord * std::sin(half)};
}

} // namespace

PlanFrame AlignmentPiece::at(double guide) const {
    if (isStraight()) return {start.point + start.direction * guide, start.direction};
    const double turn = turnAt(guide), cosine = std::cos(turn), sine = std::sin(turn);
    CxGePoint2d end = change == 0 ? arcEnd(guide, turn) : clothoidEnd(guide, curvature, change);
    end = end + PlanVector{sine, 1 - cosine} * parallel;
    const PlanVector ahead = start.direction, left = ahead.perpendicular();
    return {start.point + ahead * end.x + left * end.y, ahead * cosine + left * sine};
}

double AlignmentPiece::alongAt(double guide) const { return guide + parallel * turnAt(guide); }

double AlignmentPiece::guideAt(double along) const {
    if (parallel == 0) return along;
    const double linear = 1 + parallel * curvature, square = parallel * change / 2;
    return 2 * along / (linear + std::sqrt(std::max(linear * linear + 4 * square * along, 0.0)));
}

PlanBox AlignmentPiece::box() const {
    PlanBox box;
    box.add(start.point);
    box.add(end.point);
    // A curve of this length between two points stays inside the ellipse that has them as foci.
    const double chord = start.point.distanceTo(end.point);
    if (!isStraight()) box.expandBy(std::sqrt(std::max(length * length - chord * chord, 0.0)) / 2);
    return box;
}
