// Lines, arcs and paths made of them: where they run, how long they are, what lies nearest.
//
// A piece is a value. Places on it are shares: 0 at its start, 1 at its end, even along a line and a circle, even in
// the angle along an ellipse. Everything works in space; plan questions take the path through inPlan first.
#pragma once

#include "platform/geometry/extents.h"
#include "platform/geometry/matrix.h"
#include "platform/geometry/point.h"

#include <optional>
#include <variant>
#include <vector>

/// How far rays reach: as good as endless on any drawing, and short enough that directions keep their precision.
constexpr double farAway = 1e9;

struct LineSegment {
    CxGePoint3d start, end;
};

/// An arc counter-clockwise about its normal; angles count from the reference direction, perpendicular to the normal.
struct CxGeCircArc3d {
    CxGePoint3d centre;
    CxGeVector3d normal{0, 0, 1}, reference{1, 0, 0};
    double radius = 0, startAngle = 0, endAngle = 0;

    /// The arc from the first through the second to the third point; none for points on a line.
    static std::optional<CxGeCircArc3d> through(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c);
    static CxGeCircArc3d circle(const CxGePoint3d& centre, double radius, const CxGeVector3d& normal = {0, 0, 1});
    /// The arc from start to end in plan, with the tangent of a quarter of the included angle as bulge (not 0),
    /// positive counter-clockwise.
    static CxGeCircArc3d withBulge(const CxGePoint3d& start, const CxGePoint3d& end, double bulge);

    /// The angle that the arc covers: above 0, a full turn at most.
    double sweep() const;
    bool isClosed() const;
    bool isOn(const CxGePoint3d& point, double tolerance) const;
};

/// An arc of the ellipse centre + major * cos(angle) + minor * sin(angle), the angle growing from startAngle to
/// endAngle. The axes are perpendicular to each other.
struct EllipseArc {
    CxGePoint3d centre;
    CxGeVector3d major, minor;
    double startAngle = 0, endAngle = 0;

    double sweep() const;
};

using CurvePiece = std::variant<LineSegment, CxGeCircArc3d, EllipseArc>;
/// A curve in pieces: each begins where the last one ended. A clothoid comes as short tangent arcs.
using CurvePath = std::vector<CurvePiece>;

CxGePoint3d pointAt(const CurvePiece& piece, double share);
/// The first derivative by the share.
CxGeVector3d derivativeAt(const CurvePiece& piece, double share);
double lengthOf(const CurvePiece& piece);
double lengthOf(const CurvePiece& piece, double fromShare, double toShare);
/// The share at which the piece passes the point; none: the point is not on the piece.
std::optional<double> shareOf(const CurvePiece& piece, const CxGePoint3d& point, double tolerance);
/// The share of the point nearest to the given one.
double nearestShare(const CurvePiece& piece, const CxGePoint3d& point);
CxDbExtents extentsOf(const CurvePiece& piece);
CurvePiece reversed(const CurvePiece& piece);
/// Whether the path ends where it begins.
bool isClosed(const CurvePath& path);

/// The path after any transform: circles may become ellipses, and lines where a flat transform sees their edge.
CurvePath transformed(const CurvePath& path, const CxGeMatrix3d& transform);
/// The path seen from above, at z 0: an upright line vanishes.
CurvePath inPlan(const CurvePath& path);

/// Points along a path, its ends and joints among them, so that no chord lies farther from its arc than the deviation.
CxGePoint3dArray pointsAlong(const CurvePath& path, double deviation);

struct Nearest {
    CxGePoint3d onFirst, onSecond;
    double distance;
};
/// The place of a path that is nearest to the point, which is `onSecond` itself. None for an empty path.
std::optional<Nearest> nearest(const CurvePath& path, const CxGePoint3d& point);
std::optional<Nearest> nearest(const CurvePath& first, const CurvePath& second);

/// Whether the point lies on the endless line a-b.
inline bool isOnLine(const CxGePoint2d& point, const CxGePoint2d& a, const CxGePoint2d& b, double tolerance) {
    const PlanVector along = b - a;
    const double length = along.length();
    return length > 0 ? std::abs(along.cross(point - a)) <= tolerance * length : point.isEqualTo(a, tolerance);
}

/// Where the endless lines a-b and c-d cross. None when they are parallel: when the longer one, from its start to its
/// end, comes nearer to the other by no more than the tolerance.
inline std::optional<CxGePoint2d> lineCrossing(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c,
                                               const CxGePoint2d& d, double tolerance) {
    const PlanVector ab = b - a, cd = d - c;
    const double turn = ab.cross(cd);
    if (!(std::abs(turn) > tolerance * std::min(ab.length(), cd.length()))) return {};
    return a + ab * ((c - a).cross(cd) / turn);
}

/// Where the segments a-b and c-d meet; touching within the tolerance counts. Of a common stretch the end nearest to a.
std::optional<CxGePoint2d> segmentCrossing(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c,
                                           const CxGePoint2d& d, double tolerance);
