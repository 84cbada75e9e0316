#include "platform/alignments/alignment_path.h"
#include "platform/alignments/alignment_root.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr double equallyNear = 1e-8; // the rounding of large coordinates

/// Looks for the place of a clothoid piece at which a point lies straight aside and nearest.
///
/// How far the point lies ahead of the place, seen along the curve, falls towards 0 there and is negative beyond. It
/// falls all the way as long as the point stays nearer than the centre of curvature: then one search is enough.
/// Otherwise the stretch is halved.
template <class Take> struct ClothoidFeet {
    const AlignmentPiece& piece;
    const CxGePoint2d point;
    const double slack;
    Take& take;

    /// Whether the point may lie beyond the centre of curvature of a place between.
    bool mayPassCentre(double from, double to) const {
        const double length = to - from;
        const double sharpest = std::max(std::abs(piece.curvatureAt(from)), std::abs(piece.curvatureAt(to)));
        const auto middle = piece.at((from + to) / 2);
        const double bend = piece.curvatureAt((from + to) / 2) < 0 ? -1 : 1;
        const double towardsCentre = std::max(bend * (-middle.aside(point) - piece.parallel), 0.0);
        const double reach = middle.point.distanceTo(point) + std::abs(piece.parallel) + length / 2;
        return sharpest * (towardsCentre + sharpest * reach * length / 2) >= 1;
    }

    void search(double from, double aheadOfFrom, double to, double aheadOfTo, int halvings = 5) const {
        if (halvings > 0 && mayPassCentre(from, to)) {
            const double middle = (from + to) / 2, aheadOfMiddle = piece.at(middle).ahead(point);
            search(from, aheadOfFrom, middle, aheadOfMiddle, halvings - 1);
            search(middle, aheadOfMiddle, to, aheadOfTo, halvings - 1);
            return;
        }
        if (aheadOfFrom < -slack || aheadOfTo > slack) return;
        take(rootBetween(from, aheadOfFrom, to, aheadOfTo, [&](double guide) {
            const auto frame = piece.at(guide);
            const double left = -frame.aside(point) - piece.parallel;
            return ValueAndSlope{frame.ahead(point), piece.curvatureAt(guide) * left - 1};
        }));
    }
};

/// Calls `take` with the places of the piece, by the length along its guide, at which the point lies straight aside and
/// nearest.
template <class Take> void feetOn(const AlignmentPiece& piece, const CxGePoint2d& point, double slack, Take&& take) {
    const double length = piece.guideLength, ahead = piece.start.ahead(point);
    if (piece.change != 0) {
        ClothoidFeet<Take>{piece, point, slack, take}.search(0, ahead, length, piece.end.ahead(point));
        return;
    }
    double foot = ahead, round = std::numeric_limits<double>::infinity();
    if (piece.curvature != 0) {
        const double left = -piece.start.aside(point);
        foot = std::atan2(piece.curvature * ahead, 1 - piece.curvature * left) / piece.curvature;
        round = 2 * std::numbers::pi / std::abs(piece.curvature);
    }
    for (; foot <= length + slack; foot += round)
        if (foot >= -slack) take(std::clamp(foot, 0.0, length));
}

} // namespace

struct AlignmentCurve::Foot {
    double distance; // along the alignment; outside of it on a prolongation
    double offset;
    double gap; // from the point to the alignment
};

/// Calls `found` with the places of the alignment from which a point lies straight aside: with all of them, or with
/// those that may be the nearest one. The slack forgives rounding where pieces meet.
template <class Found>
void AlignmentCurve::findFeet(const CxGePoint2d& point, double slack, bool onlyNearest, Found&& found) const {
    double nearest = PlanBox::nowhere; // so near at least is the alignment
    const auto take = [&](const Foot& foot) {
        found(foot);
        nearest = std::min(nearest, foot.gap);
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
    nearest = std::min({nearest, toStart, toEnd});
    const auto limit = [&] { return onlyNearest ? nearest + equallyNear : std::numeric_limits<double>::max(); };
    boxes_.search(
        limit(), [&](const PlanBox& box) { return box.distanceTo(point); },
        [&](size_t number) {
            const auto& piece = pieces_[number];
            feetOn(piece, point, slack, [&](double guide) {
                const double offset = piece.at(guide).aside(point);
                take({piece.distance + piece.alongAt(guide), offset, std::abs(offset)});
            });
            if (piece.corner != 0 && number > 0) takeCorner(pieces_[number - 1].end, piece.start, piece.distance);
            nearest = std::min(nearest, piece.start.point.distanceTo(point));
            return limit();
        });
}

std::optional<AlignmentCurve::Foot> AlignmentCurve::footOf(const CxGePoint2d& point, double slack) const {
    std::optional<Foot> best;
    findFeet(point, slack, true, [&best](const Foot& foot) {
        const double farther = best ? foot.gap - best->gap : -1;
        if (farther < -equallyNear || (farther <= equallyNear && foot.distance < best->distance)) best = foot;
    });
    return best;
}

template <class Found> void AlignmentCurve::withSlack(const CxGePoint3d& point, Found&& hasFound) const {
    const CxGePoint2d place = local(point);
    if (isEmpty() || !std::isfinite(place.x) || !std::isfinite(place.y)) return;
    double slack = 1e-9 + 1e-15 * (std::abs(place.x) + std::abs(place.y));
    while (!hasFound(place, slack))
        slack *= 100;
}

std::optional<AlignmentCurve::Foot> AlignmentCurve::nearest(const CxGePoint3d& point) const {
    std::optional<Foot> best;
    withSlack(point, [&](const CxGePoint2d& place, double slack) { return (best = footOf(place, slack)).has_value(); });
    return best;
}

std::vector<StationOffset> AlignmentCurve::feetOf(const CxGePoint3d& point) const {
    std::vector<StationOffset> all;
    withSlack(point, [&](const CxGePoint2d& place, double slack) {
        findFeet(place, slack, false, [&](const Foot& foot) { all.push_back(placeOf(foot)); });
        return !all.empty();
    });
    return all;
}

StationOffset AlignmentCurve::placeOf(const Foot& foot) const { return {startStation() + foot.distance, foot.offset}; }

std::optional<StationOffset> AlignmentCurve::stationOffsetOf(const CxGePoint3d& point) const {
    const auto foot = nearest(point);
    return foot ? std::optional(placeOf(*foot)) : std::nullopt;
}

std::optional<StationOffset> AlignmentCurve::stationOffsetOf(const CxGePoint3d& point, double around) const {
    const auto isOnLeg = [&](const Foot& foot) {
        return isOneLeg(around, countedOn(around, startStation() + std::clamp(foot.distance, 0.0, length())));
    };
    const auto ofAll = nearest(point);
    if (!ofAll || isOnLeg(*ofAll)) return ofAll ? std::optional(placeOf(*ofAll)) : std::nullopt;
    std::optional<Foot> best;
    withSlack(point, [&](const CxGePoint2d& place, double slack) {
        bool isAny = false;
        findFeet(place, slack, false, [&](const Foot& foot) {
            isAny = true;
            if ((!best || foot.gap < best->gap) && isOnLeg(foot)) best = foot;
        });
        return isAny;
    });
    return placeOf(best.value_or(*ofAll));
}

double AlignmentCurve::countedOn(double from, double station) const {
    return closed_ ? from + std::remainder(station - from, length()) : station;
}

bool AlignmentCurve::isOneLeg(double from, double to) const {
    constexpr double turnBetweenLooks = 0.1, rounding = 1e-6;
    const double sense = to < from ? -1 : 1, start = std::clamp(from - startStation(), 0.0, length()),
                 way = std::abs(to - from);
    const CxGePoint2d place = localFrameAt(start).point;
    double passed = 0; // of a closed alignment: the length of the rounds that are behind
    for (size_t i = pieceAt(start);;) {
        const AlignmentPiece& piece = pieces_[i];
        const double looks = 1 + std::floor(std::abs(piece.turnAt(piece.guideLength)) / turnBetweenLooks);
        for (double look = 0; look < looks; ++look) {
            const double guide = piece.guideLength * (sense > 0 ? look : looks - look) / looks,
                         gone = passed + sense * (piece.distance + piece.alongAt(guide) - start);
            if (!(gone < way)) return true;
            if (gone > 0 && sense * piece.at(guide).ahead(place) > rounding) return false;
        }
        const size_t first = sense > 0 ? 0 : pieces_.size() - 1, last = pieces_.size() - 1 - first;
        if (i != last) {
            i = sense > 0 ? i + 1 : i - 1;
            continue;
        }
        if (!closed_) return true;
        passed += length();
        i = first;
    }
}

std::optional<double> AlignmentCurve::stationOf(const CxGePoint3d& point, double tolerance) const {
    const auto foot = nearest(point);
    if (!foot) return {};
    const bool atEnd = foot->distance <= 0 || foot->distance >= length();
    if (foot->gap > (atEnd ? std::max(tolerance, endMiss) : tolerance)) return {};
    return startStation() + std::clamp(foot->distance, 0.0, length());
}
