#include "platform/land/alignment_path.h"
#include "platform/land/alignment_root.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double endMiss = 1e-5;     // an end that misses by this much still meets
constexpr double equallyNear = 1e-8; // the rounding of large coordinates

/// Looks for the place of a clothoid piece at which the point lies straight aside and nearest.
///
/// How far the point lies ahead of the place, seen along the curve, falls towards 0 there and is negative beyond. It
/// falls all the way as long as the point stays nearer than the centre of curvature: then one search is enough.
/// Otherwise the stretch is halved.
struct ClothoidFeet {
    const AlignmentPiece& piece;
    const CxGePoint2d point;
    const double slack;
    std::vector<double> found;

    double aheadOf(double guide) const { return piece.at(guide).ahead(point); }

    /// Share of the way to the centre of curvature that the point lies at most, seen from anywhere between.
    double nearnessToCentre(double from, double to) const {
        const double middle = (from + to) / 2, half = (to - from) / 2;
        const auto frame = piece.at(middle);
        const double sharpest = std::max(std::abs(piece.curvatureAt(from)), std::abs(piece.curvatureAt(to)));
        const double bend = piece.curvatureAt(middle) < 0 ? -1 : 1;
        const double towardsCentre = bend * (-frame.aside(point) - piece.parallel);
        const double reach = frame.point.distanceTo(point) + std::abs(piece.parallel) + half;
        return sharpest * (std::max(towardsCentre, 0.0) + sharpest * reach * half);
    }

    void search(double from, double aheadOfFrom, double to, double aheadOfTo, int halvings = 5) {
        if (halvings > 0 && nearnessToCentre(from, to) >= 1) {
            const double middle = (from + to) / 2, aheadOfMiddle = aheadOf(middle);
            search(from, aheadOfFrom, middle, aheadOfMiddle, halvings - 1);
            search(middle, aheadOfMiddle, to, aheadOfTo, halvings - 1);
            return;
        }
        if (aheadOfFrom < -slack || aheadOfTo > slack) return;
        found.push_back(rootBetween(from, aheadOfFrom, to, aheadOfTo, [&](double guide) {
            const auto frame = piece.at(guide);
            const double left = -frame.aside(point) - piece.parallel;
            return ValueAndSlope{frame.ahead(point), piece.curvatureAt(guide) * left - 1};
        }));
    }
};

/// Where on the piece, by the length along its guide, the point lies straight aside and nearest.
std::vector<double> feetOn(const AlignmentPiece& piece, const CxGePoint2d& point, double slack) {
    const double length = piece.guideLength;
    const auto within = [&](double guide) -> std::vector<double> {
        if (guide < -slack || guide > length + slack) return {};
        return {std::clamp(guide, 0.0, length)};
    };
    const double ahead = piece.start.ahead(point);
    if (piece.isStraight()) return within(ahead);
    if (piece.change == 0) {
        const double left = -piece.start.aside(point);
        const double foot = std::atan2(piece.curvature * ahead, 1 - piece.curvature * left) / piece.curvature;
        if (foot >= -slack) return within(foot);
        return within(foot + 2 * std::numbers::pi / std::abs(piece.curvature));
    }
    ClothoidFeet feet{piece, point, slack, {}};
    feet.search(0, ahead, length, feet.aheadOf(length));
    return feet.found;
}

} // namespace

struct AlignmentCurve::Foot {
    double distance; // along the alignment; outside of it on a prolongation
    double offset;
    double gap; // from the point to the alignment
};

/// The slack forgives rounding where pieces meet.
std::optional<AlignmentCurve::Foot> AlignmentCurve::footOf(const CxGePoint2d& point, double slack) const {
    std::optional<Foot> best;
    const auto take = [&best](const Foot& foot) {
        const double farther = best ? foot.gap - best->gap : -1;
        if (farther < -equallyNear || (farther <= equallyNear && foot.distance < best->distance)) best = foot;
    };
    // A point belongs to a corner when it lies beyond the element before it and ahead of the one that follows.
    const auto takeCorner = [&](const PlanFrame& before, const PlanFrame& after, double distance) {
        if (before.ahead(point) < -slack || after.ahead(point) > slack) return;
        const double gap = after.point.distanceTo(point);
        take({distance, before.aside(point) + after.aside(point) < 0 ? -gap : gap, gap});
    };

    const PlanFrame& start = pieces_.front().start;
    const double beyondStart = start.ahead(point), beyondEnd = end_.ahead(point);
    const double toStart = start.point.distanceTo(point), toEnd = end_.point.distanceTo(point);
    if (closed_) {
        takeCorner(end_, start, 0);
    } else {
        if (beyondStart <= slack) take({beyondStart, start.aside(point), toStart});
        if (beyondEnd >= -slack) take({length() + beyondEnd, end_.aside(point), toEnd});
    }
    boxes_.search(
        std::min(toStart, toEnd) + equallyNear, [&](const PlanBox& box) { return box.distanceTo(point); },
        [&](size_t number) {
            const auto& piece = pieces_[number];
            for (const double guide : feetOn(piece, point, slack)) {
                const double offset = piece.at(guide).aside(point);
                take({piece.distance + piece.alongAt(guide), offset, std::abs(offset)});
            }
            if (piece.corner != 0 && number > 0) {
                const auto& before = pieces_[number - 1];
                takeCorner(before.at(before.guideLength), piece.start, piece.distance);
            }
            return (best ? best->gap : std::min(toStart, toEnd)) + equallyNear;
        });
    return best;
}

std::optional<AlignmentCurve::Foot> AlignmentCurve::nearest(const CxGePoint3d& point) const {
    const CxGePoint2d place = local(point);
    if (isEmpty() || !std::isfinite(place.x) || !std::isfinite(place.y)) return {};
    double slack = 1e-9 + 1e-15 * (std::abs(place.x) + std::abs(place.y));
    for (;; slack *= 100)
        if (const auto foot = footOf(place, slack)) return foot;
}

std::optional<StationOffset> AlignmentCurve::stationOffsetOf(const CxGePoint3d& point) const {
    const auto foot = nearest(point);
    if (!foot) return {};
    return StationOffset{startStation() + foot->distance, foot->offset};
}

std::optional<double> AlignmentCurve::stationOf(const CxGePoint3d& point, double tolerance) const {
    const auto foot = nearest(point);
    if (!foot) return {};
    const bool atEnd = foot->distance <= 0 || foot->distance >= length();
    if (foot->gap > (atEnd ? std::max(tolerance, endMiss) : tolerance)) return {};
    return startStation() + std::clamp(foot->distance, 0.0, length());
}
