/*
 * Projects points onto the segments of a line and measures turns and circles, keeping no state
 * between calls. Picks are judged in plan first, and elevations follow from the segment that is
 * hit. getPerpendicular lets getClosestSegment choose the segment and then uses the same footOn,
 * so both treat upright segments alike.
 */
#include "platform/geometry/polyline.h"

#include "platform/geometry/fuzzy.h"

#include <algorithm>

namespace {

struct Foot {
    double share; // along the endless line, 0 and 1 at the segment's ends
    CxGePoint3d point;
};

/// The foot of the perpendicular in plan; on an upright segment the one in space.
Foot footOn(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& from) {
    CxGeVector3d along = b - a;
    // Without elevation in `along`, the height of `from` cannot shift the foot. On the segment
    // from (0, 0, 0) to (10, 0, 10), the point (4, 0, 50) gives 40 / 100 = 0.4 and the foot (4, 0,
    // 4); with elevation the share would be 2.7.
    if (a.planDistanceTo(b) > CxGeContext::gTol.equalPoint) along.z = 0;
    const double length = along.dot(along);
    const double share = length > 0 ? (from - a).dot(along) / length : 0;
    return {share, a + (b - a) * share};
}

} // namespace

double RvcGeUtils::turnAngle(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c) {
    return normalizeAngle((b - a).turnTo(c - b));
}

std::optional<size_t> RvcGeUtils::getClosestSegment(std::span<const CxGePoint3d> points, const CxGePoint3d& pick) {
    if (points.size() < 2) return {};
    size_t closest = 0;
    double planDistance = std::numeric_limits<double>::max(), distance = planDistance;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Foot foot = footOn(points[i], points[i + 1], pick);
        const CxGePoint3d nearest = points[i] + (points[i + 1] - points[i]) * std::clamp(foot.share, 0.0, 1.0);
        const double plan = nearest.planDistanceTo(pick), space = nearest.distanceTo(pick);
        const double tolerance = CxGeContext::gTol.equalPoint;
        // A segment farther away in plan is out; one equally near in plan must be nearer in space.
        // On a full tie the earlier segment stays.
        if (fuzzyGreaterThan(plan, planDistance, tolerance)) continue;
        if (fuzzyEqual(plan, planDistance, tolerance) && !fuzzyLessThan(space, distance, tolerance)) continue;
        closest = i;
        planDistance = plan;
        distance = space;
    }
    return closest;
}

std::optional<CxGePoint3d> RvcGeUtils::getClosestPoint(std::span<const CxGePoint3d> points, const CxGePoint3d& place) {
    const auto distance = [&](const CxGePoint3d& point) { return point.planDistanceTo(place); };
    const auto closest = std::ranges::min_element(points, {}, distance);
    return closest == points.end() ? std::nullopt : std::optional(*closest);
}

std::optional<CxGePoint3d> RvcGeUtils::getPerpendicular(std::span<const CxGePoint3d> points, const CxGePoint3d& pick,
                                                        const CxGePoint3d& from) {
    const auto segment = getClosestSegment(points, pick);
    if (!segment) return {};
    const CxGePoint3d &a = points[*segment], &b = points[*segment + 1];
    const Foot foot = footOn(a, b, from);
    if (foot.share >= 0 && foot.share <= 1) return foot.point;
    // A foot on the end is not beyond it.
    const CxGePoint3d end = foot.share < 0 ? a : b;
    return foot.point.isEqualTo(end) ? std::optional(end) : std::nullopt;
}

CxGePoint3dArray RvcGeUtils::getPositionOfPointOnPolyline(std::span<const CxGePoint3d> points, const CxGePoint3d& point,
                                                          double t) {
    for (const auto& vertex : points)
        if (vertex.isEqualTo(point, t)) return {vertex};
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const CxGeVector3d along = points[i + 1] - points[i];
        // A segment without length gets -1 and is skipped; its ends have already been compared as
        // vertices.
        const double length = along.dot(along), share = length > 0 ? (point - points[i]).dot(along) / length : -1;
        if (share >= 0 && share <= 1 && (points[i] + along * share).isEqualTo(point, t))
            return {points[i], points[i + 1]};
    }
    return {};
}

std::optional<RvcGeArc2d> RvcGeUtils::curveThreePts(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c,
                                                    double t) {
    const PlanVector toA = a - b, toC = c - b;
    const double turn = toC.cross(toA), longest = std::max({toA.length(), toC.length(), (c - a).length()});
    // `turn` is twice the triangle's area, so divided by the longest side it is the smallest
    // height. With t at 0 or more, coinciding points and NaN fail this test too, which keeps the
    // divisions by `turn` below from meeting a zero.
    if (!(std::abs(turn) > t * longest)) return {};
    const double squareA = toA.dot(toA), squareC = toC.dot(toC);
    const PlanVector toCentre = (toA * squareC - toC * squareA).perpendicular() * (-0.5 / turn);
    // From (1, 0) through (0, 1) to (-1, 0) the bulge is (2 + 0) / 2 = 1, a half circle
    // counter-clockwise.
    return RvcGeArc2d{b + toCentre, toCentre.length(), (toA.length() * toC.length() + toA.dot(toC)) / turn};
}
