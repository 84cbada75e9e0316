/*
 * Measures and reshapes paths of lines, circular arcs and ellipse arcs, and finds nearest places
 * and segment crossings. Arcs are turned into a Conic (centre, two spanning vectors, start angle,
 * sweep), so circles and ellipses share most formulas, with short cuts for circles. Transforms
 * work on that form, and append turns the result back into the simplest pieces. Distances between
 * curved pieces are sampled along one piece, with crossings supplying extra samples, and then
 * narrowed by halving. Distances between whole paths use boxes to skip pairs that cannot improve
 * the result. The functions keep no state between calls.
 */
#include "platform/geometry/curves.h"

#include "platform/geometry/conic.h"
#include "platform/geometry/crossings.h"
#include "platform/geometry/fuzzy.h"
#include "platform/geometry/path_boxes.h"
#include "platform/geometry/whole_number.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

constexpr double turn = 2 * std::numbers::pi;

// Merges several lambdas into one overload set, so that std::visit picks the one that fits the
// type held by the variant.
template <class... Cases> struct Match : Cases... { using Cases::operator()...; };

/// Calls one function for lines and one for all arcs.
template <class Line, class Arc> auto onPiece(const CurvePiece& piece, Line&& line, Arc&& arc) {
    // The exact LineSegment overload wins over the generic one, which therefore receives just the
    // two arc types and converts them to Conic.
    return std::visit(Match{[&](const LineSegment& segment) { return line(segment); },
                            [&](const auto& other) { return arc(Conic(other)); }},
                      piece);
}

// Equal angles mean an empty arc, not a full one: a full circle must be stored with its end a
// whole turn past its start. An end below the start is wrapped, so 350° to 10° covers 20°.
double sweepBetween(double startAngle, double endAngle) {
    const double sweep = endAngle - startAngle;
    if (sweep > 0) return std::min(sweep, turn);
    return sweep == 0 ? 0 : RvcGeUtils::normalizeAngle(sweep);
}

// Crosses with an axis that cannot be parallel to the vector: if |x| < |z| the vector has a z part
// and so is not along X, otherwise it is not along Z. A zero vector has no perpendicular and must
// not come in.
CxGeVector3d anyPerpendicular(const CxGeVector3d& vector) {
    return vector.cross(std::abs(vector.x) < std::abs(vector.z) ? CxGeVector3d{1, 0, 0} : CxGeVector3d{0, 0, 1})
        .normalized(0);
}

double nearestShareOnSegment(const LineSegment& segment, const CxGePoint3d& point) {
    const CxGeVector3d along = segment.end - segment.start;
    const double length = along.dot(along);
    // A segment without length would divide by zero, so its start stands for all of it.
    return length > 0 ? std::clamp((point - segment.start).dot(along) / length, 0.0, 1.0) : 0;
}

// For a circle the direction from the centre decides; for an ellipse the places where the distance
// may be least are collected and compared.
double nearestShareOnConic(const Conic& conic, const CxGePoint3d& point) {
    const CxGeVector3d offset = point - conic.centre;
    if (conic.isCircle()) {
        const double angle = std::atan2(offset.dot(conic.v), offset.dot(conic.u));
        if (const auto share = conic.shareOf(angle)) return *share;
        // A place off the arc belongs to the end that is nearer along the circle.
        const double beyond = RvcGeUtils::normalizeAngle(angle - conic.from) - conic.sweep;
        // The uncovered part of the circle is split in the middle between both ends. For an arc
        // from 0° to 90° the gap is 270°: a point at 200° lies 110° past the end, less than 135°,
        // and gets share 1; one at 300° lies 210° past it and gets 0.
        return beyond < (turn - conic.sweep) / 2 ? 1 : 0;
    }
    const double uu = conic.u.dot(conic.u), vv = conic.v.dot(conic.v), uv = conic.u.dot(conic.v);
    // This is (place - point) · derivative as a function of the angle, written in cos, sin, cos 2t
    // and sin 2t. It is zero where the line to the point is perpendicular to the curve, which
    // holds for the farthest places as well as the nearest, so the roots still have to be compared
    // by distance.
    const TrigPolynomial slope{0, -offset.dot(conic.v), offset.dot(conic.u), uv, (vv - uu) / 2};
    double best = 0, distance = conic.at(conic.from).distanceTo(point);
    const auto consider = [&](double share) {
        const double candidate = conic.at(conic.angleAt(share)).distanceTo(point);
        if (candidate >= distance) return;
        best = share;
        distance = candidate;
    };
    // The ends need their own test, since an arc may be nearest there without being perpendicular
    // to the line to the point. On equal distances the earlier candidate stays, beginning with the
    // start.
    consider(1);
    for (const double angle : slope.roots(conic.from, conic.from + conic.sweep))
        consider((angle - conic.from) / conic.sweep);
    return best;
}

// Integrates the speed along the angle by five-point Gauss quadrature. The range is halved until
// both halves together agree with the estimate for the whole, which the caller passes in, or until
// the depth is used up.
double ellipseLength(const Conic& conic, double from, double to, double whole, int depth) {
    const double middle = (from + to) / 2;
    const auto gauss = [&](double low, double high) {
        constexpr std::array<std::pair<double, double>, 5> nodes{{{0, 0.5688888888888889},
                                                                  {0.5384693101056831, 0.47862867049936647},
                                                                  {-0.5384693101056831, 0.47862867049936647},
                                                                  {0.906179845938664, 0.23692688505618908},
                                                                  {-0.906179845938664, 0.23692688505618908}}};
        double sum = 0;
        for (const auto& [place, weight] : nodes)
            sum += weight * conic.derivative((low + high) / 2 + (high - low) / 2 * place).length();
        return sum * (high - low) / 2;
    };
    const double left = gauss(from, middle), right = gauss(middle, to);
    // The tolerance is relative to the length, so small and huge ellipses get the same number of
    // good digits. The depth bounds the recursion where rounding keeps the two estimates apart.
    if (depth == 0 || std::abs(left + right - whole) <= 1e-13 * (left + right)) return left + right;
    return ellipseLength(conic, from, middle, left, depth - 1) + ellipseLength(conic, middle, to, right, depth - 1);
}

// Adds the conic in its simplest form. One call may add several pieces or none, so indices into
// the source path do not carry over to the result.
void append(const Conic& conic, CurvePath& path) {
    const double uu = conic.u.dot(conic.u), vv = conic.v.dot(conic.v), uv = conic.u.dot(conic.v);
    // With both vectors on one line the curve runs to and fro on a straight stretch. It is cut at
    // its turning places, so that each segment runs one way; a conic shrunk to a point adds
    // nothing.
    if (conic.isFlat()) {
        const auto shares = conic.turningShares();
        for (size_t i = 1; i < shares.size() && uu + vv > 0; ++i)
            path.push_back(LineSegment{conic.at(conic.angleAt(shares[i - 1])), conic.at(conic.angleAt(shares[i]))});
        return;
    }
    if (conic.isCircle()) {
        const double radius = std::sqrt(uu);
        path.push_back(CxGeCircArc3d{conic.centre, conic.normal(), conic.u / radius, radius, conic.from,
                                     conic.from + conic.sweep});
        return;
    }
    // After a shear or an uneven scale u and v need not be perpendicular, as EllipseArc demands.
    // Turning the parameter by this shift makes them so, and the angles drop by the same shift to
    // keep the ends in place. For u = (1, 0) and v = (1, 1) the shift is about 58.3° and the half
    // axes become about 1.618 and 0.618.
    const double shift = std::atan2(2 * uv, uu - vv) / 2, c = std::cos(shift), s = std::sin(shift);
    path.push_back(EllipseArc{conic.centre, conic.u * c + conic.v * s, conic.v * c - conic.u * s, conic.from - shift,
                              conic.from - shift + conic.sweep});
}

// The gap along an axis is 0 where the boxes overlap. The result is never more than the distance
// between the contents of the boxes, which is what lets nearest skip pairs by it.
double boxDistance(const CxDbExtents& a, const CxDbExtents& b) {
    const auto gap = [](double lowA, double highA, double lowB, double highB) {
        return std::max({0.0, lowB - highA, lowA - highB});
    };
    return CxGeVector3d{gap(a.minPoint().x, a.maxPoint().x, b.minPoint().x, b.maxPoint().x),
                        gap(a.minPoint().y, a.maxPoint().y, b.minPoint().y, b.maxPoint().y),
                        gap(a.minPoint().z, a.maxPoint().z, b.minPoint().z, b.maxPoint().z)}
        .length();
}

Nearest between(const CxGePoint3d& a, const CxGePoint3d& b) { return {a, b, a.distanceTo(b)}; }

Nearest nearestOfSegments(const LineSegment& a, const LineSegment& b) {
    const CxGeVector3d u = a.end - a.start, v = b.end - b.start, w = a.start - b.start;
    const double uu = u.dot(u), uv = u.dot(v), vv = v.dot(v), determinant = uu * vv - uv * uv;
    double share = 0;
    // The determinant divided by uu * vv is the squared sine of the angle between the segments, so
    // those within about 1e-7 radians count as parallel. They, and segments without length, keep
    // share 0 and rely on the steps below.
    if (determinant > 1e-14 * uu * vv) share = std::clamp((uv * v.dot(w) - vv * u.dot(w)) / determinant, 0.0, 1.0);
    // The best place on the one for the best place on the other; twice, because a bound may have moved the first.
    CxGePoint3d onA = a.start + u * share, onB = pointAt(b, nearestShareOnSegment(b, onA));
    onA = pointAt(a, nearestShareOnSegment(a, onB));
    Nearest best = between(onA, onB);
    // Parallel segments may be nearest at their ends only.
    for (const auto& end : {b.start, b.end})
        if (const auto other = between(pointAt(a, nearestShareOnSegment(a, end)), end); other.distance < best.distance)
            best = other;
    return best;
}

/// Shares of the first piece, evenly spread, and where it passes over the other one: so they may come near in a very
/// short stretch.
std::vector<double> samplesAlong(const CurvePiece& a, const CurvePiece& b) {
    // Thin ellipses come near in short stretches.
    const bool isRound = !std::holds_alternative<EllipseArc>(a) && !std::holds_alternative<EllipseArc>(b);
    // The spacing must be fine enough for each dip of the distance to show up as a lowest sample,
    // because nearestAlong refines nothing else.
    const int count = isRound ? 24 : 144;
    std::vector<double> shares;
    for (int i = 0; i <= count; ++i)
        shares.push_back(double(i) / count);
    // Looks along the normal of a curved piece, that of b if b is curved and else that of a. At
    // least one is curved, since nearestOfPieces settles two lines beforehand.
    const CxGeVector3d normal = onPiece(
        std::holds_alternative<LineSegment>(b) ? a : b, [](const LineSegment&) { return CxGeVector3d(); },
        [](const Conic& conic) { return conic.normal(); });
    // The crossings keep the elevation of a, their subject, so they lie on a and nearestShare
    // gives back their shares there.
    for (const CxGePoint3d& place : crossings({{a}}, {{b}}, Plane{{}, normal}))
        shares.push_back(nearestShare(a, place));
    // nearestAlong takes the neighbours in this list as bounds of its search, so the added shares
    // must stand in order.
    std::ranges::sort(shares);
    return shares;
}

/// Finds the nearest places by halving the stretch around each lowest sample of the first piece: the distance falls
/// before and rises after the wanted place.
Nearest nearestAlong(const CurvePiece& a, const CurvePiece& b) {
    const auto at = [&](double share) {
        const CxGePoint3d onA = pointAt(a, share);
        return between(onA, pointAt(b, nearestShare(b, onA)));
    };
    // Tells whether the distance grows with the share: it does when the piece moves away from its
    // partner point on b. The partner's own movement does not count, as it is already the nearest
    // one.
    const auto rises = [&](double share) {
        const Nearest here = at(share);
        return (here.onFirst - here.onSecond).dot(derivativeAt(a, share)) > 0;
    };
    const std::vector<double> shares = samplesAlong(a, b);
    std::vector<double> distances;
    for (const double share : shares)
        distances.push_back(at(share).distance);
    Nearest best = at(0);
    for (size_t i = 0; i < shares.size(); ++i) {
        const size_t before = i > 0 ? i - 1 : i, after = std::min(i + 1, shares.size() - 1);
        // Equal neighbours do not rule a sample out, so flat stretches are searched too. At either
        // end of the list the missing neighbour is the sample itself.
        if (distances[before] < distances[i] || distances[after] < distances[i]) continue;
        double low = shares[i], high = low;
        // If the distance already rises at the sample, the lowest place lies before it, otherwise
        // after it. From here on it is sought between a falling low and a rising high.
        rises(low) ? low = shares[before] : high = shares[after];
        while (high - low > 1e-15) {
            const double middle = (low + high) / 2;
            // Once rounding puts the middle on a bound, no number is left between them and halving
            // would no longer shrink the stretch.
            if (middle == low || middle == high) break;
            (rises(middle) ? high : low) = middle;
        }
        // The sample itself stays in the contest, because the halving may settle on a place that
        // is no better when the stretch holds more than one dip.
        for (const double share : {shares[i], low, high})
            if (const Nearest candidate = at(share); candidate.distance < best.distance) best = candidate;
    }
    return best;
}

Nearest nearestOfPieces(const CurvePiece& a, const CurvePiece& b) {
    const auto *first = std::get_if<LineSegment>(&a), *second = std::get_if<LineSegment>(&b);
    if (first && second) return nearestOfSegments(*first, *second);
    // A place that one piece passes over between two samples is seen from the other piece.
    const Nearest found = nearestAlong(a, b), other = nearestAlong(b, a);
    // The second search ran with the pieces exchanged, so its points are swapped back to keep
    // onFirst on a.
    return found.distance <= other.distance ? found : Nearest{other.onSecond, other.onFirst, other.distance};
}

} // namespace

std::optional<CxGeCircArc3d> CxGeCircArc3d::through(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) {
    const CxGeVector3d toA = a - b, toC = c - b, axis = toC.cross(toA);
    const double turned = axis.length();
    const double longest = std::max({toA.length(), toC.length(), (c - a).length()});
    // The cross product is twice the area of the triangle, so divided by the longest side it is
    // the height over that side. Points whose height is within the tolerance count as lying on a
    // line. The negated test also turns away coordinates that are not numbers.
    if (!(turned > CxGeContext::gTol.equalPoint * longest)) return {};
    // The formula for the centre of the circle through three points, taken from b. For (1, 0), (0,
    // 1), (-1, 0) the axis is (0, 0, 2) and this gives (0, -1), so the centre is the origin.
    const CxGeVector3d toCentre = (toA * toC.dot(toC) - toC * toA.dot(toA)).cross(axis) * (0.5 / (turned * turned));
    CxGeCircArc3d arc;
    arc.centre = b + toCentre;
    arc.normal = axis / turned;
    arc.radius = toCentre.length();
    // The reference points at a, so the start angle stays 0 and the end angle is the whole sweep.
    // The axis is directed so that the arc passes b on its way to c.
    arc.reference = (a - arc.centre).normalized(0);
    arc.endAngle = arc.reference.angleTo(c - arc.centre, arc.normal);
    return arc;
}

// A normal straight up or down gets X as reference, so angles start from the X direction; other
// normals get some perpendicular. The end angle is a full turn, since equal angles would mean an
// empty arc.
CxGeCircArc3d CxGeCircArc3d::circle(const CxGePoint3d& centre, double radius, const CxGeVector3d& normal) {
    const CxGeVector3d axis = normal.normalized(0);
    const bool upright = axis.x == 0 && axis.y == 0;
    return {centre, axis, upright ? CxGeVector3d{1, 0, 0} : anyPerpendicular(axis), radius, 0, turn};
}

CxGeCircArc3d CxGeCircArc3d::withBulge(const CxGePoint3d& start, const CxGePoint3d& end, double bulge) {
    const CxGeVector3d chord = end - start, left{-chord.y, chord.x, 0};
    CxGeCircArc3d arc;
    // The centre lies on the perpendicular through the middle of the chord. From (0, 0) to (2, 0)
    // a bulge of 0.5 gives the centre (1, 0.75), the radius 1.25 and about 106.3°; a bulge of 1
    // gives a half circle about (1, 0). Beyond 1 the factor changes sign and the centre moves
    // across the chord.
    arc.centre = start + chord * 0.5 + left * ((1 - bulge * bulge) / (4 * bulge));
    // A negative bulge turns the normal down instead of making the angles fall, so the end angle
    // is positive in both cases.
    arc.normal = {0, 0, bulge > 0 ? 1.0 : -1.0};
    arc.radius = chord.length() * (1 + bulge * bulge) / (4 * std::abs(bulge));
    arc.reference = (start - arc.centre).normalized(0);
    arc.endAngle = 4 * std::atan(std::abs(bulge));
    return arc;
}

double CxGeCircArc3d::sweep() const { return sweepBetween(startAngle, endAngle); }
double EllipseArc::sweep() const { return sweepBetween(startAngle, endAngle); }
bool CxGeCircArc3d::isClosed() const { return turn - sweep() <= 1e-12; }
bool CxGeCircArc3d::isOn(const CxGePoint3d& point, double tolerance) const {
    return shareOf(*this, point, tolerance).has_value();
}

CxGePoint3d pointAt(const CurvePiece& piece, double share) {
    return onPiece(
        piece,
        [&](const LineSegment& line) { return share == 1 ? line.end : line.start + (line.end - line.start) * share; },
        [&](const Conic& conic) { return conic.at(conic.angleAt(share)); });
}

// Conic differentiates by the angle; the factor sweep converts that to the share, which runs
// through the whole sweep from 0 to 1.
CxGeVector3d derivativeAt(const CurvePiece& piece, double share) {
    return onPiece(
        piece, [&](const LineSegment& line) { return line.end - line.start; },
        [&](const Conic& conic) { return conic.derivative(conic.angleAt(share)) * conic.sweep; });
}

double lengthOf(const CurvePiece& piece) { return lengthOf(piece, 0, 1); }

double lengthOf(const CurvePiece& piece, double fromShare, double toShare) {
    return onPiece(
        piece, [&](const LineSegment& line) { return line.start.distanceTo(line.end) * (toShare - fromShare); },
        [&](const Conic& conic) {
            if (conic.isCircle()) return conic.u.length() * conic.sweep * (toShare - fromShare);
            // The 0 stands for an estimate not made yet: it fails the comparison for any real
            // length, so the range is split at least once.
            return ellipseLength(conic, conic.angleAt(fromShare), conic.angleAt(toShare), 0, 40);
        });
}

double nearestShare(const CurvePiece& piece, const CxGePoint3d& point) {
    return onPiece(
        piece, [&](const LineSegment& line) { return nearestShareOnSegment(line, point); },
        [&](const Conic& conic) { return nearestShareOnConic(conic, point); });
}

std::optional<double> shareOf(const CurvePiece& piece, const CxGePoint3d& point, double tolerance) {
    const double share = nearestShare(piece, point);
    if (pointAt(piece, share).isEqualTo(point, tolerance)) return share;
    return {};
}

// The ends suffice for a line. An arc can bulge past its ends, so its extreme places along each
// axis are added.
CxDbExtents extentsOf(const CurvePiece& piece) {
    CxDbExtents box(pointAt(piece, 0), pointAt(piece, 1));
    if (std::holds_alternative<LineSegment>(piece)) return box;
    const Conic conic = std::holds_alternative<CxGeCircArc3d>(piece) ? Conic(std::get<CxGeCircArc3d>(piece))
                                                                     : Conic(std::get<EllipseArc>(piece));
    for (const auto axis : {&CxGeVector3d::x, &CxGeVector3d::y, &CxGeVector3d::z}) {
        // Along one axis the curve is u cos t + v sin t, which is extreme at this angle and half a
        // turn on. An arc of the unit circle from 45° to 135° has ends at y 0.707, but its top at
        // 90° lifts the box to 1.
        const double farthest = std::atan2(conic.v.*axis, conic.u.*axis);
        for (const double angle : {farthest, farthest + std::numbers::pi})
            if (conic.shareOf(angle)) box.addPoint(conic.at(angle));
    }
    return box;
}

// An arc still has to run with growing angles, so its direction is turned by mirroring the way
// angles count, not by swapping them.
CurvePiece reversed(const CurvePiece& piece) {
    return std::visit(
        Match{[](const LineSegment& line) -> CurvePiece {
                  return LineSegment{line.end, line.start};
              },
              [](const CxGeCircArc3d& arc) -> CurvePiece {
                  CxGeCircArc3d back = arc;
                  back.normal = -arc.normal;
                  // About the opposite normal each angle changes sign. The old end is taken as
                  // start plus sweep, because endAngle may lie below startAngle: 350° to 10°
                  // becomes -370° to -350°.
                  back.startAngle = -arc.startAngle - arc.sweep();
                  back.endAngle = -arc.startAngle;
                  return back;
              },
              [](const EllipseArc& arc) -> CurvePiece {
                  // Negating the minor axis changes the sign of the angles just as flipping the
                  // normal does for a circle.
                  return EllipseArc{arc.centre, arc.major, -arc.minor, -arc.startAngle - arc.sweep(), -arc.startAngle};
              }},
        piece);
}

bool isClosed(const CurvePath& path) {
    if (path.empty()) return false;
    const CxGePoint3d start = pointAt(path.front(), 0), end = pointAt(path.back(), 1);
    const double tolerance = pointTolerance(std::max({std::abs(start.x), std::abs(start.y), std::abs(start.z)}));
    if (!start.isEqualTo(end, tolerance)) return false;
    // A single piece shorter than the tolerance has its ends together without enclosing anything,
    // so it does not count as closed. A full circle does.
    return path.size() > 1 || lengthOf(path.front()) > tolerance;
}

CurvePath transformed(const CurvePath& path, const CxGeMatrix3d& transform) {
    CurvePath result;
    result.reserve(path.size());
    for (const auto& piece : path)
        onPiece(
            piece,
            [&](const LineSegment& line) {
                const LineSegment moved{transform * line.start, transform * line.end};
                const double size = std::max(std::abs(moved.start.x), std::abs(moved.start.y));
                // A line is dropped only if the transform itself made its ends meet. One that had
                // no length before is kept.
                const bool vanishes = moved.start.isEqualTo(moved.end, pointTolerance(size, 0)) &&
                                      !line.start.isEqualTo(line.end, pointTolerance(size, 0));
                if (!vanishes) result.push_back(moved);
            },
            [&](const Conic& conic) {
                // A linear map keeps the form centre + u cos t + v sin t, so the start angle and
                // sweep stay valid and append finds out what the curve has become.
                append(
                    Conic(transform * conic.centre, transform * conic.u, transform * conic.v, conic.from, conic.sweep),
                    result);
            });
    return result;
}

// Circles seen from the edge come out as lines and tilted ones as ellipse arcs, so the result may
// hold other piece types than the path.
CurvePath inPlan(const CurvePath& path) {
    CxGeMatrix3d flat;
    flat(2, 2) = 0;
    return transformed(path, flat);
}

CxGePoint3dArray pointsAlong(const CurvePath& path, double deviation) {
    CxGePoint3dArray points;
    if (path.empty()) return points;
    points.push_back(pointAt(path.front(), 0));
    for (const auto& piece : path) {
        const int chords = onPiece(
            piece, [](const LineSegment&) { return 1; },
            [&](const Conic& conic) {
                const double radius = std::max(conic.u.length(), conic.v.length());
                // A chord over the angle w leaves its arc by r (1 - cos(w / 2)), solved here for
                // w. Radius 10 and deviation 0.1 give about 0.283, so a full circle takes 23
                // chords. The bounds keep a chord within 120° and stop a tiny deviation from
                // driving the angle to 0. For an ellipse the longer vector errs on the fine side.
                const double widest = 2 * std::acos(std::clamp(1 - deviation / radius, 0.5, 1 - 1e-9));
                return wholeNumber(std::ceil(conic.sweep / widest), 1, 1000000);
            });
        // Starts at 1 because the start of the piece is already there as the end of the one
        // before, so joints come once.
        for (int i = 1; i <= chords; ++i)
            points.push_back(pointAt(piece, i == chords ? 1 : double(i) / chords));
    }
    return points;
}

std::optional<Nearest> nearest(const CurvePath& path, const CxGePoint3d& point) {
    std::optional<Nearest> best;
    for (const auto& piece : path) {
        const Nearest candidate = between(pointAt(piece, nearestShare(piece, point)), point);
        if (!best || candidate.distance < best->distance) best = candidate;
    }
    return best;
}

// Carries the best distance from piece to piece of the first path, so later searches begin with a
// tight limit. The result is none if either path is empty.
std::optional<Nearest> nearest(const CurvePath& first, const CurvePath& second) {
    std::vector<CxDbExtents> boxes;
    for (const auto& piece : second)
        boxes.push_back(extentsOf(piece));
    const PlanBoxTree tree = boxesAround(second, 0);
    std::optional<Nearest> best;
    for (const auto& piece : first) {
        const CxDbExtents box = extentsOf(piece);
        // The tree knows plan boxes only, so both get the same z and the elevation adds nothing.
        // The bound can thus be too small but not too large, and no nearer piece is lost; the full
        // boxes are compared next.
        const auto bound = [&](const PlanBox& other) {
            return boxDistance(
                box, {{other.low.x, other.low.y, box.minPoint().z}, {other.high.x, other.high.y, box.minPoint().z}});
        };
        tree.search(best ? best->distance : PlanBox::nowhere, bound, [&](size_t i) {
            if (!best || boxDistance(box, boxes[i]) < best->distance) {
                const Nearest candidate = nearestOfPieces(piece, second[i]);
                if (!best || candidate.distance < best->distance) best = candidate;
            }
            return best->distance;
        });
    }
    return best;
}

std::optional<CxGePoint2d> segmentCrossing(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c,
                                           const CxGePoint2d& d, double tolerance) {
    // Boxes farther apart than the tolerance along x or y cannot touch, which settles most distant
    // pairs without any products.
    if (std::min(a.x, b.x) > std::max(c.x, d.x) + tolerance || std::min(c.x, d.x) > std::max(a.x, b.x) + tolerance ||
        std::min(a.y, b.y) > std::max(c.y, d.y) + tolerance || std::min(c.y, d.y) > std::max(a.y, b.y) + tolerance)
        return {};
    const PlanVector ab = b - a, cd = d - c;
    const double sideOfC = ab.cross(c - a), sideOfD = ab.cross(d - a), sideOfA = cd.cross(a - c),
                 sideOfB = cd.cross(b - c);
    // A cross product with ab is the distance from its line times the length of ab, so the
    // tolerance is scaled by that length before they are compared.
    const double margin = tolerance * ab.length(), otherMargin = tolerance * cd.length();
    if (std::min(std::abs(sideOfC), std::abs(sideOfD)) > margin &&
        std::min(std::abs(sideOfA), std::abs(sideOfB)) > otherMargin) {
        if ((sideOfC > 0) == (sideOfD > 0) || (sideOfA > 0) == (sideOfB > 0)) return {};
        // The distances of a and b from the line c-d divide a-b in their ratio. For a (0, 0), b
        // (4, 0), c (1, -1), d (1, 3) the sides are 4 and -12, so the share is 4 / 16 and the
        // point (1, 0). Opposite signs keep the divisor from being 0.
        return a + ab * (sideOfA / (sideOfA - sideOfB));
    }
    // An end of one segment lies on the line of the other: the segments touch where it lies on the other segment
    // itself.
    const auto isOn = [tolerance](const CxGePoint2d& point, const CxGePoint2d& from, const CxGePoint2d& to) {
        const PlanVector along = to - from;
        const double length = along.dot(along);
        // Clamping measures to the segment and not to its endless line, so a point past an end
        // counts only within the tolerance of that end.
        const double share = length > 0 ? std::clamp((point - from).dot(along) / length, 0.0, 1.0) : 0;
        return point.isEqualTo(from + along * share, tolerance);
    };
    // No other meeting point can be nearer to a than a itself, so the remaining ends need no look.
    if (isOn(a, c, d)) return a;
    std::optional<CxGePoint2d> touched;
    for (const auto& [point, from, to] : {std::tuple{c, a, b}, {d, a, b}, {b, c, d}})
        if (isOn(point, from, to) && (!touched || point.distanceTo(a) < touched->distanceTo(a))) touched = point;
    if (touched) return touched;
    // The segments may still cross where they run at a small angle: there the crossing lies farther from the end than
    // the tolerance.
    if ((sideOfC > 0) == (sideOfD > 0) || (sideOfA > 0) == (sideOfB > 0)) return {};
    return a + ab * (sideOfA / (sideOfA - sideOfB));
}
