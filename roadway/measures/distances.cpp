/*
 * Measures how far apart two objects are in plan, and where one lies above the other at a
 * crossing. Both constructors reduce an object to a path of curve pieces that keeps its own
 * elevations, and an empty path means that the object runs nowhere. The shortest distance works on
 * flattened copies of both paths. The vertical distance picks one crossing in plan and then asks
 * each object for its elevation there, which an alignment takes from its profile and all else from
 * the crossing itself.
 */
#include "roadway/measures/distances.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/crossings.h"
#include "platform/geometry/path_boxes.h"
#include "platform/geometry/polyline.h"
#include "platform/host/db/curve.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>
#include <numeric>

namespace {

// Fewer than two points give an empty path, since the loop starts with the second point.
CurvePath pathThrough(const CxGePoint3dArray& points) {
    CurvePath path;
    for (size_t i = 1; i < points.size(); ++i)
        path.push_back(LineSegment{points[i - 1], points[i]});
    return path;
}

// Both points go through the view first and lose their depth after that, so what counts is how
// close they look on the screen.
double seenDistance(const CxGePoint3d& a, const CxGePoint3d& b, const CxGeMatrix3d& toView) {
    return (toView * a).planDistanceTo(toView * b);
}

/// Whether two pieces in plan, of one kind, share a stretch: both run through its ends and its middle.
bool overlap(const CurvePiece& a, const CurvePiece& b) {
    // A line never shares a stretch with a curve of another kind, so such pairs need no closer
    // look.
    if (a.index() != b.index()) return false;
    const double tolerance = RvcGeUtils::pointToleranceAt(pointAt(a, 0).inPlan());
    std::vector<double> shared; // places on the first piece
    // Start, middle and end of each piece are tried on the other one. With a from x = 0 to 10 and
    // b from 6 to 20 on one line, the end of a gives 1.0 and the start of b gives 0.6.
    for (const double share : {0.0, 0.5, 1.0}) {
        if (shareOf(b, pointAt(a, share), tolerance)) shared.push_back(share);
        if (const auto place = shareOf(a, pointAt(b, share), tolerance)) shared.push_back(*place);
    }
    std::ranges::sort(shared);
    // Two tolerances as a share of the first piece: with a tolerance of 0.001 and a length of 10
    // that is 0.0002. Pieces that merely touch end to end stay below it.
    const double shortest = 2 * tolerance / lengthOf(a);
    // Two shared places do not make a shared stretch: arcs of different bulge may have both ends
    // in common. So the middle between neighbours must lie on the other piece too; in the example
    // above that is 0.8, at x = 8.
    return std::ranges::adjacent_find(shared, [&](double from, double to) {
               return to - from > shortest && shareOf(b, pointAt(a, std::midpoint(from, to)), tolerance);
           }) != shared.end();
}

bool overlap(const CurvePath& first, const CurvePath& second) {
    // The tree is built once for the whole second path, so that each piece of the first is
    // compared only with those whose boxes it touches.
    const PlanBoxTree boxes = boxesAround(second, 0);
    return std::ranges::any_of(first, [&](const CurvePiece& a) {
        PlanBox box = PlanBox::around(extentsOf(a));
        // A level line has a box without height; without this margin, pieces within tolerance of
        // each other could be passed over.
        box.expandBy(RvcGeUtils::pointToleranceAt(pointAt(a, 0).inPlan()));
        return std::ranges::any_of(boxesTouching(boxes, box), [&](size_t i) { return overlap(a, second[i]); });
    });
}

// The answer points into `points` and is good only as long as that array lives. It is null for an
// empty array; of equally near points the first wins.
const CxGePoint3d* nearestTo(const CxGePoint3d& place, const CxGePoint3dArray& points, const CxGeMatrix3d& toView) {
    const auto found = std::ranges::min_element(
        points, {}, [&](const CxGePoint3d& each) { return seenDistance(each, place, toView); });
    return found == points.end() ? nullptr : &*found;
}

/// The points at which two objects cross in plan, with the elevations of the first.
CxGePoint3dArray planCrossings(const RvcMeasuredObject& first, const RvcMeasuredObject& second) {
    return crossings({first.path()}, {second.path()}, Plane());
}

} // namespace

RvcMeasuredObject::RvcMeasuredObject(CxDbObjectId object, CxDbObjectId profile) : object_(object) {
    const auto entity = open<CxDbEntity>(object, Access::read);
    // An object that cannot be opened fails both casts, as does one that is neither point nor
    // curve, and the path stays empty.
    if (const auto* point = dynamic_cast<const CxDbPoint*>(entity.get())) {
        path_ = {LineSegment{point->position, point->position}};
    } else if (const auto* curve = dynamic_cast<const CxDbCurve*>(entity.get())) {
        path_ = curve->geometry();
        // `elevationAt` chooses its way by this id; for other curves the profile is kept but not
        // looked at.
        if (dynamic_cast<const RvcDbAlignment*>(curve)) alignment_ = object;
        profile_ = profile;
    }
}

RvcMeasuredObject::RvcMeasuredObject(const RvcDbCorridor& corridor, int64_t marker, const CxGePoint3d& pick,
                                     const CxGeMatrix3d& toView)
    : object_(corridor.objectId()),
      marker_(marker) {
    const auto address = corridor.featureLineAtMarker(marker);
    const RvcCorridorFeatureLine* line = address ? corridor.getFeatureLine(*address) : nullptr;
    if (!line) return;
    const CxGePoint3d seenPick = toView * pick;
    std::optional<double> best;
    for (const auto piece : line->pieces()) {
        CurvePath path = pathThrough(RvcCorridorFeatureLine::placesOf(piece));
        // The search runs on a copy as seen in the view, while `path_` gets the untransformed
        // piece, so that distances come out in drawing units and not in those of the view.
        const auto found = nearest(inPlan(transformed(path, toView)), {seenPick.x, seenPick.y, 0});
        // Pieces are not joined: only the nearest is kept, and of two equally near ones the
        // earlier.
        if (!found || (best && found->distance >= *best)) continue;
        best = found->distance;
        path_ = std::move(path);
    }
}

std::optional<CxGePoint3d> RvcMeasuredObject::planPoint() const {
    if (path_.size() != 1) return {};
    const auto* line = std::get_if<LineSegment>(&path_.front());
    // Only the ends in plan are compared, so a line from (5, 5, 0) to (5, 5, 30) counts as a point
    // as well.
    if (!line || line->start.planDistanceTo(line->end) > RvcGeUtils::pointToleranceAt(line->start.inPlan())) return {};
    return CxGePoint3d(line->start.x, line->start.y, 0);
}

std::optional<double> RvcMeasuredObject::elevationAt(const CxGePoint3d& place, const RvcMeasuredObject& other) const {
    if (alignment_.isNull()) {
        // This object goes first because crossings carry the elevations of the first one. The
        // search is repeated for that reason, and the crossing nearest to `place` is taken to find
        // the same spot again.
        const CxGePoint3dArray met = planCrossings(*this, other);
        const CxGePoint3d* here = nearestTo(place, met, {});
        return here ? std::optional(here->z) : std::nullopt;
    }
    const auto alignment = open<RvcDbAlignment>(alignment_, Access::read);
    const auto profile = open<RvcDbVAlignment>(profile_, Access::read);
    // The elevation comes from the profile at the station of the place. Without a profile, or with
    // a place that has no station, there is none.
    const auto found = alignment && profile ? alignment->stationOffsetOf(place) : std::nullopt;
    return found ? profile->elevationAt(found->station) : std::nullopt;
}

RvcMinDistance computeMinDistance(const RvcMeasuredObject& first, const RvcMeasuredObject& second) {
    if (first.path().empty() || second.path().empty()) return {};
    const auto firstPoint = first.planPoint(), secondPoint = second.planPoint();
    const CurvePath here = inPlan(first.path()), there = inPlan(second.path());
    std::optional<Nearest> found;
    if (firstPoint && secondPoint) {
        found = Nearest{*firstPoint, *secondPoint, firstPoint->planDistanceTo(*secondPoint)};
    } else if (firstPoint) {
        // `nearest` puts the place on the path first, but here the point is the first object; the
        // swap brings both places back into the order of the arguments.
        found = nearest(there, *firstPoint);
        if (found) std::swap(found->onFirst, found->onSecond);
    } else if (secondPoint) {
        found = nearest(here, *secondPoint);
    } else {
        // This has to come before the search for the nearest places: objects that share a stretch
        // have a distance of zero too, and would pass as touching.
        if (overlap(here, there)) return {RvcMinDistance::overlapping};
        found = nearest(here, there);
    }
    if (!found) return {};
    // The tolerance is taken at the place found, and a distance within it is still reported as
    // measured, not as zero.
    return {found->distance <= RvcGeUtils::pointToleranceAt(found->onFirst.inPlan()) ? RvcMinDistance::touching
                                                                                     : RvcMinDistance::apart,
            found->distance, found->onFirst.inPlan(), found->onSecond.inPlan()};
}

RvcVerticalDistance computeVerticalDistance(const RvcMeasuredObject& first, const RvcMeasuredObject& second,
                                            const CxGePoint3d& pick, const CxGeMatrix3d& toView) {
    const CxGePoint3dArray met = planCrossings(first, second);
    const CxGePoint3d* place = nearestTo(pick, met, toView);
    if (!place) return {};
    // Each object is asked with the other as its partner, since one that is no alignment has to
    // find the crossing anew. If both lack an elevation, the first is named.
    const auto above = first.elevationAt(*place, second), below = second.elevationAt(*place, first);
    if (!above) return {RvcVerticalDistance::firstHasNoElevation};
    if (!below) return {RvcVerticalDistance::secondHasNoElevation};
    // Both points have the same x and y, so the height is the difference of z: 12.5 over 9.0
    // leaves 3.5.
    return {RvcVerticalDistance::found, {place->x, place->y, *above}, {place->x, place->y, *below}};
}
