/*
 * Answers questions about curves from the path that geometry() gives, so that a curve class mainly
 * has to supply its pieces. Parameters count pieces: the whole part picks the piece, the rest is
 * the share along it. Lines and rays add their own data, transformation and fields; points are
 * entities without a path and answer for themselves.
 */
#include "platform/host/db/curve.h"

#include "platform/host/gi/draw_context.h"

#include <algorithm>
#include <cmath>

namespace {

// Points into the path that was searched, so that path has to outlive it.
struct Picked {
    const CurvePiece* piece;
    double share;
};

/// The place of a path that is nearest to a point when both are seen along a direction.
std::optional<Picked> nearestSeen(const CurvePath& path, const CxGePoint3d& point, const CxGeVector3d& direction) {
    // Builds a coordinate system with the point as origin and the direction as z axis.
    const CxGeVector3d z = direction.normalized(0), x = z.perpVector().normalized(0);
    auto toEye = CxGeMatrix3d::fromCoordSystem({point, x, z.cross(x), z}).inverse().value_or(CxGeMatrix3d());
    // Clearing the third row drops the depth, so distances from the origin are those that the
    // viewer sees.
    for (int column = 0; column < 4; ++column)
        toEye(2, column) = 0;
    std::optional<Picked> best;
    double distance = std::numeric_limits<double>::max();
    for (const auto& piece : path) {
        const CurvePath seen = transformed({piece}, toEye);
        if (seen.size() != 1) continue; // upright, or an arc from its edge
        // The share is found on the flattened piece but is used on the real one, which gives the
        // place in space.
        const double share = nearestShare(seen[0], {});
        const double candidate = pointAt(seen[0], share).distanceTo({});
        // Of pieces equally near, as at a common corner, the first one stays.
        if (candidate >= distance) continue;
        best = {&piece, share};
        distance = candidate;
    }
    return best;
}

} // namespace

// Each piece takes up one unit: a path of three pieces ends at 3.
double CxDbCurve::endParameter() const { return double(geometry().size()); }

std::optional<CxGePoint3d> CxDbCurve::pointAtParameter(double parameter) const {
    const CurvePath path = geometry();
    // Written as a negated range so that NaN is refused too.
    if (path.empty() || !(parameter >= 0 && parameter <= double(path.size()))) return {};
    // In a path of three pieces, 2.25 is piece 2 at share 0.25. The end, 3, would lie past the
    // last piece; the limit makes it piece 2 at share 1.
    const size_t piece = std::min(size_t(parameter), path.size() - 1);
    return pointAt(path[piece], parameter - double(piece));
}

// The derivative is not brought to unit length. At a corner it is that of the piece that begins
// there: parameter 1 of a longer path means piece 1 at share 0.
std::optional<CxGeVector3d> CxDbCurve::tangentAtParameter(double parameter) const {
    const CurvePath path = geometry();
    if (path.empty() || !(parameter >= 0 && parameter <= double(path.size()))) return {};
    const size_t piece = std::min(size_t(parameter), path.size() - 1);
    return derivativeAt(path[piece], parameter - double(piece));
}

std::optional<CxGePoint3d> CxDbCurve::closestPointTo(const CxGePoint3d& point) const {
    const auto found = nearest(geometry(), point);
    return found ? std::optional(found->onFirst) : std::nullopt;
}

std::optional<double> CxDbCurve::distanceAtPoint(const CxGePoint3d& point) const {
    // The tolerance is chosen for the largest coordinate of the point, whatever its sign.
    const double tolerance = pointTolerance(std::max({std::abs(point.x), std::abs(point.y), std::abs(point.z)}));
    double distance = 0;
    // Adds up whole pieces until one contains the point. With pieces 4 and 3 long, the middle of
    // the second gives 4 + 1.5 = 5.5. Where a path closes, the first piece wins, so its start
    // gives 0. A point off the curve gives nothing.
    for (const auto& piece : geometry()) {
        if (const auto share = shareOf(piece, point, tolerance)) return distance + lengthOf(piece, 0, *share);
        distance += lengthOf(piece);
    }
    return {};
}

bool CxDbCurve::subWorldDraw(CxGiWorldDraw& out) {
    out.path(geometry());
    return true;
}

Crvx::ErrorStatus CxDbCurve::subGetGeomExtents(CxDbExtents& extents) const {
    for (const auto& piece : geometry())
        extents.addExt(extentsOf(piece));
    return extents.isEmpty() ? Crvx::eNoExtents : Crvx::eOk;
}

CxDbEntity::Crossings CxDbCurve::subIntersectWith(const CxDbEntity& other, Extend extend,
                                                  const std::optional<Plane>& projection, int64_t thisMarker,
                                                  int64_t otherMarker) const {
    const auto* argument = dynamic_cast<const CxDbCurve*>(&other);
    const auto isExtended = [extend](Extend which) { return (int(extend) & int(which)) != 0; };
    // The other entity does the work if it is no curve, or if it is one without a path while this
    // one has a path. Two curves without paths stay here and fail below, instead of handing the
    // question back and forth.
    if (!argument || (argument->geometry().empty() && !geometry().empty())) {
        // The roles change, so the flags do too: extending only this curve becomes 2, only the
        // other becomes 1, and both remain 3.
        const int swapped = (isExtended(Extend::self) ? 2 : 0) + (isExtended(Extend::argument) ? 1 : 0);
        return other.intersectWith(*this, Extend(swapped), projection, otherMarker, thisMarker);
    }
    const ReachingPath own = reach(isExtended(Extend::self)), its = argument->reach(isExtended(Extend::argument));
    if (own.path.empty() || its.path.empty()) return {Crvx::eInvalidInput, {}};
    return {Crvx::eOk, crossings(own, its, projection)};
}

Crvx::ErrorStatus CxDbCurve::subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const {
    // Kept in a variable because the picked piece points into it.
    const CurvePath path = geometry();
    if (path.empty()) return Crvx::eOk;
    if (request.mode == SnapRequest::end) {
        // The start of the first piece and the end of each one, so inner corners come once: three
        // pieces give four points.
        points.push_back(pointAt(path.front(), 0));
        for (const auto& piece : path)
            points.push_back(pointAt(piece, 1));
        return Crvx::eOk;
    }
    // The third row of the view matrix is its z axis in the coordinates of the drawing.
    const CxGeVector3d towardsEye{request.view(2, 0), request.view(2, 1), request.view(2, 2)};
    const auto picked = nearestSeen(path, request.pick, towardsEye);
    if (!picked) return Crvx::eOk;
    if (request.mode == SnapRequest::middle) points.push_back(pointAt(*picked->piece, 0.5));
    if (request.mode == SnapRequest::nearest) points.push_back(pointAt(*picked->piece, picked->share));
    if (request.mode == SnapRequest::centre)
        if (const auto* arc = std::get_if<CxGeCircArc3d>(picked->piece)) points.push_back(arc->centre);
    if (request.mode == SnapRequest::perpendicular) {
        // The nearest place is a true foot only if the offset stands square to the curve. On a
        // segment from (0,0) to (10,0), the point (4,3) has its foot at (4,0) and the product is
        // 0. For (12,3) the end (10,0) is nearest, the product is not 0, and no point is given.
        // Scaling by both lengths makes the limit independent of size, and a point on the curve
        // passes with 0 on both sides.
        const double share = nearestShare(*picked->piece, request.last);
        const CxGePoint3d foot = pointAt(*picked->piece, share);
        const CxGeVector3d offset = request.last - foot, along = derivativeAt(*picked->piece, share);
        if (std::abs(offset.dot(along)) <= 1e-9 * offset.length() * along.length()) points.push_back(foot);
    }
    return Crvx::eOk;
}

Crvx::ErrorStatus CxDbLine::subTransformBy(const CxGeMatrix3d& transform) {
    assertWriteEnabled();
    start.transformBy(transform);
    end.transformBy(transform);
    return Crvx::eOk;
}

void CxDbLine::fields(FieldList& file) {
    CxDbCurve::fields(file);
    file.value(start);
    file.value(end);
}

// A ray is drawn and measured as one long segment, so its parameters run from 0 to 1. The length
// of the direction has no influence.
CurvePath CxDbRay::geometry() const { return {LineSegment{base, base + direction.normalized(0) * farAway}}; }

Crvx::ErrorStatus CxDbRay::subTransformBy(const CxGeMatrix3d& transform) {
    assertWriteEnabled();
    base.transformBy(transform);
    // The length may change with the transformation; geometry() evens that out.
    direction = transform * direction;
    return Crvx::eOk;
}

void CxDbRay::fields(FieldList& file) {
    CxDbCurve::fields(file);
    file.value(base);
    file.value(direction);
}

bool CxDbPoint::subWorldDraw(CxGiWorldDraw& out) {
    out.points(std::array{position});
    return true;
}

// A single point counts as extents, so this succeeds even though they have no size.
Crvx::ErrorStatus CxDbPoint::subGetGeomExtents(CxDbExtents& extents) const {
    extents.addPoint(position);
    return Crvx::eOk;
}

// Other modes get no points, which is no error.
Crvx::ErrorStatus CxDbPoint::subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const {
    if (request.mode == SnapRequest::node) points.push_back(position);
    return Crvx::eOk;
}

Crvx::ErrorStatus CxDbPoint::subTransformBy(const CxGeMatrix3d& transform) {
    assertWriteEnabled();
    position.transformBy(transform);
    return Crvx::eOk;
}

void CxDbPoint::fields(FieldList& file) {
    CxDbEntity::fields(file);
    file.value(position);
}
