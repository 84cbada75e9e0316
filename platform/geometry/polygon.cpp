#include "platform/geometry/polygon.h"

#include "platform/geometry/fuzzy.h"
#include "platform/geometry/polyline.h"
#include "platform/geometry/section_area.h"

#include <algorithm>
#include <optional>

namespace {

template <class Points> double toleranceAt(const Points& points) {
    double largest = 0;
    for (const auto& point : points)
        largest = std::max({largest, std::abs(point.x), std::abs(point.y)});
    return pointTolerance(largest);
}

/// Squared distance of a point from the segment a-b.
double squaredDistance(const CxGePoint2d& point, const CxGePoint2d& a, const CxGePoint2d& b) {
    const PlanVector along = b - a, offset = point - a;
    const double length = along.dot(along);
    const double share = length > 0 ? std::clamp(offset.dot(along) / length, 0.0, 1.0) : 0;
    const PlanVector rest = offset - along * share;
    return rest.dot(rest);
}

bool isInPolygon(const CxGePoint2d& point, std::span<const CxGePoint2d> polygon, double tolerance) {
    bool inside = false;
    for (size_t i = 0, previous = polygon.size() - 1; i < polygon.size(); previous = i++) {
        const CxGePoint2d &a = polygon[previous], &b = polygon[i];
        const auto [low, high] = std::minmax(a.y, b.y);
        if (point.y < low - tolerance || point.y > high + tolerance) continue;
        if (point.x > std::max(a.x, b.x) + tolerance) continue;
        if (point.x >= std::min(a.x, b.x) - tolerance && squaredDistance(point, a, b) <= tolerance * tolerance)
            return true;
        // Counts the edges that a ray to the right crosses; the lower end belongs to an edge, the upper one does not.
        if ((a.y > point.y) != (b.y > point.y) && ((b - a).cross(point - a) > 0) == (b.y > a.y)) inside = !inside;
    }
    return inside;
}

/// The outline of a polygon, and the question whether two of its strands change sides where they meet.
class Outline {
public:
    explicit Outline(std::span<const CxGePoint2d> points) : tolerance_(toleranceAt(points)) {
        ring_.reserve(points.size());
        for (const auto& point : points)
            if (ring_.empty() || !isSame(ring_.back(), point)) ring_.push_back(point);
        while (ring_.size() > 1 && isSame(ring_.front(), ring_.back()))
            ring_.pop_back();
    }

    /// Where the outline crosses itself.
    std::optional<CxGePoint2d> crossing() const {
        return findPair([this](int i, int j) { return crossing(i, j); });
    }

    /// Whether any edges meet but those that follow each other.
    bool touchesItself() const {
        const auto meeting = [this](int i, int j) {
            const bool areNeighbours = std::abs(i - j) == 1 || std::abs(i - j) == size() - 1;
            return areNeighbours || areApart(i, j) ? std::nullopt : std::optional(at(i));
        };
        return findPair(meeting).has_value();
    }

private:
    /// Asks for each two edges that may meet whether they do, until the answer is a place.
    std::optional<CxGePoint2d> findPair(const auto& ask) const {
        if (ring_.size() < 4) return {};
        // Edges sorted along the longer side of the outline: only those that overlap there are compared.
        const auto [left, right] = std::ranges::minmax(ring_, {}, &CxGePoint2d::x);
        const auto [bottom, top] = std::ranges::minmax(ring_, {}, &CxGePoint2d::y);
        const auto axis = right.x - left.x > top.y - bottom.y ? &CxGePoint2d::x : &CxGePoint2d::y;
        struct Edge {
            double low, high;
            int number;
        };
        std::vector<Edge> edges;
        edges.reserve(ring_.size());
        for (int i = 0; i < size(); ++i) {
            const auto [low, high] = std::minmax(at(i).*axis, at(i + 1).*axis);
            edges.push_back({low - tolerance_, high + tolerance_, i});
        }
        std::ranges::sort(edges, {}, &Edge::low);
        for (auto edge = edges.begin(); edge != edges.end(); ++edge)
            for (auto other = edge + 1; other != edges.end() && other->low <= edge->high; ++other)
                if (auto found = ask(edge->number, other->number)) return found;
        return {};
    }

    /// A way along the outline: the vertex ahead, and 1 forwards or -1 backwards.
    struct Way {
        int ahead, step;
    };
    /// Where two ways that ran together part. `from` lies on their common stretch.
    struct Fork {
        CxGePoint2d at, from, first, second;
    };

    int size() const { return int(ring_.size()); }
    /// The vertex with a number that may lie rounds before or behind the ring. Few do, and to divide takes long.
    const CxGePoint2d& at(int vertex) const {
        const bool isInRing = vertex >= 0 && vertex < size();
        return ring_[size_t(isInRing ? vertex : (vertex % size() + size()) % size())];
    }
    bool isSame(const CxGePoint2d& a, const CxGePoint2d& b) const { return RvcGeUtils::fuzzyEqual2d(a, b, tolerance_); }
    bool isOn(const CxGePoint2d& point, const CxGePoint2d& a, const CxGePoint2d& b) const {
        return squaredDistance(point, a, b) <= tolerance_ * tolerance_;
    }

    /// Whether two edges surely do not touch: their boxes do not, or one lies beside the line of the other.
    bool areApart(int i, int j) const {
        const CxGePoint2d &a = at(i), &b = at(i + 1), &c = at(j), &d = at(j + 1);
        const auto areApartAlong = [&](double CxGePoint2d::*axis) {
            return std::max(c.*axis, d.*axis) < std::min(a.*axis, b.*axis) - tolerance_ ||
                   std::min(c.*axis, d.*axis) > std::max(a.*axis, b.*axis) + tolerance_;
        };
        return areApartAlong(&CxGePoint2d::x) || areApartAlong(&CxGePoint2d::y) || areBeside(c, d, a, b) ||
               areBeside(a, b, c, d);
    }
    /// Whether two points lie on the same side of the line from a to b, and not on it.
    bool areBeside(const CxGePoint2d& p, const CxGePoint2d& q, const CxGePoint2d& a, const CxGePoint2d& b) const {
        const PlanVector way = b - a;
        const double margin = tolerance_ * way.length(), sideOfP = way.cross(p - a), sideOfQ = way.cross(q - a);
        return std::min(sideOfP, sideOfQ) > margin || std::max(sideOfP, sideOfQ) < -margin;
    }

    std::optional<CxGePoint2d> crossing(int i, int j) const {
        if (areApart(i, j)) return {};
        const CxGePoint2d &a = at(i), &b = at(i + 1), &c = at(j), &d = at(j + 1);
        const PlanVector ab = b - a, cd = d - c;
        const double margin = tolerance_ * ab.length(), otherMargin = tolerance_ * cd.length();
        const double sideOfC = ab.cross(c - a), sideOfD = ab.cross(d - a);
        const double sideOfA = cd.cross(a - c), sideOfB = cd.cross(b - c);
        if (std::min(std::abs(sideOfC), std::abs(sideOfD)) > margin &&
            std::min(std::abs(sideOfA), std::abs(sideOfB)) > otherMargin)
            return a + ab * (sideOfA / (sideOfA - sideOfB));
        for (const auto& [vertex, edge] : {std::pair{i, j}, {i + 1, j}, {j, i}, {j + 1, i}})
            if (changesSides(vertex, edge)) return at(vertex);
        return {};
    }

    /// Whether the strand through a vertex goes over to the other side of an edge that the vertex touches.
    bool changesSides(int vertex, int edge) const {
        const int apart = ((vertex - edge) % size() + size()) % size();
        if (apart == 0 || apart == 1 || !isOn(at(vertex), at(edge), at(edge + 1))) return false;
        const CxGePoint2d point = at(vertex);
        const Way next{vertex + 1, 1}, previous{vertex - 1, -1};
        const Way ahead{isSame(point, at(edge + 1)) ? edge + 2 : edge + 1, 1};
        const Way behind{isSame(point, at(edge)) ? edge - 1 : edge, -1};
        for (const auto& [mine, otherMine] : {std::pair{next, previous}, {previous, next}})
            for (const auto& [its, otherIts] : {std::pair{ahead, behind}, {behind, ahead}}) {
                if (!runTogether(point, mine, its)) continue;
                const auto end = fork(point, at(mine.ahead), mine, its);
                const auto start = fork(point, at(mine.ahead), otherMine, otherIts);
                return end && start && turnsLeftFirst(*end) == turnsLeftFirst(*start);
            }
        const Fork left{point, at(next.ahead), at(previous.ahead), at(ahead.ahead)};
        const Fork right{point, at(next.ahead), at(previous.ahead), at(behind.ahead)};
        return turnsLeftFirst(left) != turnsLeftFirst(right);
    }

    bool runTogether(const CxGePoint2d& point, Way a, Way b) const {
        return isOn(at(a.ahead), point, at(b.ahead)) || isOn(at(b.ahead), point, at(a.ahead));
    }

    /// Where two ways part; none where both come to one vertex from its two sides: the outline only turns back there.
    std::optional<Fork> fork(CxGePoint2d point, CxGePoint2d from, Way a, Way b) const {
        for (int steps = 0; steps < 2 * size(); ++steps) {
            const CxGePoint2d first = at(a.ahead), second = at(b.ahead);
            if ((a.ahead - b.ahead) % size() == 0) return {};
            if (!runTogether(point, a, b)) return Fork{point, from, first, second};
            from = point;
            const bool atFirst = isOn(first, point, second), atSecond = isOn(second, point, first);
            point = atFirst ? first : second;
            if (atFirst) a.ahead += a.step;
            if (atSecond) b.ahead += b.step;
        }
        return {};
    }

    /// Whether the first way comes before the second, seen from the fork and counter-clockwise from where they came.
    static bool turnsLeftFirst(const Fork& fork) {
        const double back = (fork.from - fork.at).angle();
        const auto turn = [&](const CxGePoint2d& to) {
            return RvcGeUtils::normalizeAngle((to - fork.at).angle() - back);
        };
        return turn(fork.first) < turn(fork.second);
    }

    double tolerance_;
    CxGePoint2dArray ring_;
};

/// The places, as shares of a-b, at which a segment may enter or leave a polygon; 0 and 1 among them, in order.
void findCuts(const CxGePoint2d& a, const CxGePoint2d& b, std::span<const CxGePoint2d> boundary, double tolerance,
              std::vector<double>& cuts) {
    cuts.assign({0, 1});
    const PlanVector along = b - a;
    const double length = along.dot(along), margin = tolerance * std::sqrt(length);
    const auto [left, right] = std::minmax(a.x, b.x);
    const auto [bottom, top] = std::minmax(a.y, b.y);
    const auto add = [&](double share) {
        if (share > 0 && share < 1) cuts.push_back(share);
    };
    for (size_t i = 0, previous = boundary.size() - 1; i < boundary.size(); previous = i++) {
        const CxGePoint2d &c = boundary[previous], &d = boundary[i];
        if (std::max(c.x, d.x) < left - tolerance || std::min(c.x, d.x) > right + tolerance ||
            std::max(c.y, d.y) < bottom - tolerance || std::min(c.y, d.y) > top + tolerance)
            continue;
        const double sideOfC = along.cross(c - a), sideOfD = along.cross(d - a);
        const bool touchesC = std::abs(sideOfC) <= margin, touchesD = std::abs(sideOfD) <= margin;
        if (touchesC) add((c - a).dot(along) / length);
        if (touchesD) add((d - a).dot(along) / length);
        if (!touchesC && !touchesD && (sideOfC > 0) != (sideOfD > 0))
            add((c + (d - c) * (sideOfC / (sideOfC - sideOfD)) - a).dot(along) / length);
    }
    std::ranges::sort(cuts);
}

} // namespace

RvcGeUtils::PolygonPlane::PolygonPlane(std::span<const CxGePoint3d> polygon) {
    if (polygon.empty()) return;
    origin_ = polygon.front();
    CxGeVector3d normal; // of the largest triangle: all of them together are nothing in some that cross themselves
    for (size_t i = 2; i < polygon.size(); ++i)
        if (const auto other = (polygon[i - 1] - origin_).cross(polygon[i] - origin_); other.length() > normal.length())
            normal = other;
    if (normal.isZero(0)) return;
    right_ = normal.perpVector() / normal.perpVector().length();
    up_ = (normal / normal.length()).cross(right_);
}

CxGePoint2dArray RvcGeUtils::PolygonPlane::seen(std::span<const CxGePoint3d> points) const {
    CxGePoint2dArray flat;
    flat.reserve(points.size());
    for (const CxGePoint3d& point : points)
        flat.push_back({(point - origin_).dot(right_), (point - origin_).dot(up_)});
    return flat;
}

CxGeVector3d RvcGeUtils::polygonFacing(std::span<const CxGePoint3d> points) {
    CxGeVector3d twice;
    for (size_t i = 2; i < points.size(); ++i)
        twice = twice + (points[i - 1] - points[0]).cross(points[i] - points[0]);
    return twice / 2;
}

double RvcGeUtils::polygonArea(std::span<const CxGePoint3d> points, bool inOwnPlane) {
    if (points.size() < 3) return 0;
    if (!inOwnPlane) return polygonFacing(points).z;
    const CxGePoint2dArray flat = PolygonPlane(points).seen(points);
    return isSimplePolygon(flat) ? polygonFacing(points).length() : areaIn({.shapes = {{flat}}}).area;
}

CxGePoint2dArray RvcGeUtils::inPlan(std::span<const CxGePoint3d> points) {
    CxGePoint2dArray plan;
    plan.reserve(points.size());
    for (const CxGePoint3d& point : points)
        plan.push_back(point.inPlan());
    return plan;
}

CxGePoint3dArray RvcGeUtils::inSpace(std::span<const CxGePoint2d> points) {
    CxGePoint3dArray level;
    level.reserve(points.size());
    for (const CxGePoint2d& point : points)
        level.push_back({point.x, point.y, 0});
    return level;
}

CxGePoint2d RvcGeUtils::polygonCentroid(std::span<const CxGePoint2d> points) {
    if (points.empty()) return {};
    // Relative to the first point: far from the origin nothing is lost.
    const CxGePoint2d origin = points[0];
    double twiceArea = 0, outline = 0;
    PlanVector areaSum, outlineSum;
    for (size_t i = 0; i < points.size(); ++i) {
        const PlanVector a = points[i] - origin, b = points[(i + 1) % points.size()] - origin;
        const double piece = a.cross(b), length = (b - a).length();
        twiceArea += piece;
        outline += length;
        areaSum = areaSum + (a + b) * (piece / 3);
        outlineSum = outlineSum + (a + b) * (length / 2);
    }
    if (std::abs(twiceArea) > toleranceAt(points) * outline) return origin + areaSum * (1 / twiceArea);
    return outline > 0 ? origin + outlineSum * (1 / outline) : origin;
}

bool RvcGeUtils::isSimplePolygon(std::span<const CxGePoint2d> points, CxGePoint2d* crossing) {
    const auto found = Outline(points).crossing();
    if (found && crossing) *crossing = *found;
    return !found;
}

bool RvcGeUtils::touchesItself(std::span<const CxGePoint2d> points) { return Outline(points).touchesItself(); }

bool RvcGeUtils::isInPolygon(const CxGePoint2d& point, std::span<const CxGePoint2d> polygon) {
    return ::isInPolygon(point, polygon, pointToleranceAt(point));
}

std::vector<CxGePoint3dArray> RvcGeUtils::clipPolyline(std::span<const CxGePoint2d> boundary,
                                                       std::span<const CxGePoint3d> line) {
    std::vector<CxGePoint3dArray> pieces;
    const double tolerance = std::max(toleranceAt(boundary), toleranceAt(line));
    std::vector<double> cuts;
    bool inside = false; // the line was inside up to here, so what follows inside belongs to the last piece
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        const CxGePoint3d &from = line[i], &to = line[i + 1];
        const double length = from.planDistanceTo(to);
        const auto pointAt = [&](double share) { return share == 1 ? to : from + (to - from) * share; };
        if (length > tolerance)
            findCuts(from.inPlan(), to.inPlan(), boundary, tolerance, cuts);
        else if (from == to)
            continue;
        else
            cuts.assign({0, 1});
        double start = 0;
        for (size_t k = 1; k < cuts.size(); ++k) {
            const bool last = k + 1 == cuts.size();
            if (!last && (cuts[k] - start) * length <= tolerance) continue;
            if (last && k > 1 && (1 - start) * length <= tolerance) {
                if (inside) pieces.back().back() = to;
                break;
            }
            const bool wasInside = inside;
            inside = ::isInPolygon(pointAt((start + cuts[k]) / 2).inPlan(), boundary, tolerance);
            if (inside && !wasInside) pieces.push_back({pointAt(start)});
            if (inside && wasInside && start > 0) pieces.back().pop_back(); // no point where it only touched the edge
            if (inside) pieces.back().push_back(pointAt(cuts[k]));
            start = cuts[k];
        }
    }
    return pieces;
}
