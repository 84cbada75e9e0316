#include "platform/geometry/triangulation.h"

#include "platform/geometry/order_in_plan.h"

#include <boost/multiprecision/cpp_int.hpp>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <deque>
#include <limits>
#include <numeric>

namespace {

using Wide = Triangulation::Wide;
using Whole = boost::multiprecision::int256_t; // holds every product

uint64_t keyOf(uint32_t a, uint32_t b) { return uint64_t{std::min(a, b)} << 32 | std::max(a, b); }

size_t next(size_t corner) { return corner == 2 ? 0 : corner + 1; }
size_t previous(size_t corner) { return corner == 0 ? 2 : corner - 1; }

size_t indexOf(const std::array<uint32_t, 3>& entries, uint32_t entry) {
    return entries[0] == entry ? 0 : entries[1] == entry ? 1 : 2;
}

Wide cross(GridPoint a, GridPoint b, GridPoint c) {
    return Wide{b.x - a.x} * (c.y - a.y) - Wide{b.y - a.y} * (c.x - a.x);
}

/// How far c lies ahead of a on the way to b, times the length of that way.
Wide along(GridPoint a, GridPoint b, GridPoint c) {
    return Wide{b.x - a.x} * (c.x - a.x) + Wide{b.y - a.y} * (c.y - a.y);
}

Wide absolute(Wide value) { return value < 0 ? -value : value; }

/// A point lifted out of the plane, seen from a fourth one.
template <class Number> struct Lifted { Number x, y, height; };
template <class Number> using LiftedPlane = std::array<Lifted<Number>, 3>;

template <class Number> Number volumeOf(const LiftedPlane<Number>& plane) {
    const auto& [a, b, c] = plane;
    return a.height * (b.x * c.y - c.x * b.y) + b.height * (c.x * a.y - a.x * c.y) + c.height * (a.x * b.y - b.x * a.y);
}

/// See depthBelow. This is seldom needed and takes long: it must not make what comes before it slower.
template <class Lifted> [[gnu::noinline]] int exactDepthBelow(const Lifted& lifted, bool isLarge) {
    if (isLarge) return volumeOf(lifted(LiftedPlane<Whole>())).sign();
    const Wide volume = volumeOf(lifted(LiftedPlane<Wide>()));
    return volume > 0 ? 1 : volume < 0 ? -1 : 0;
}

/// On which side of the plane through three others, which run counter-clockwise, the fourth point lies: above 0 if it
/// is below the plane, 0 if it is on it. `lifted` fills in a plane of any numbers: whole ones, which are exact, where
/// rounding could matter, and the largest of them only for points that lie far apart.
template <class Lifted> int depthBelow(const Lifted& lifted) {
    const LiftedPlane<double> plane = lifted(LiftedPlane<double>());
    const auto& [a, b, c] = plane;
    const double volume = volumeOf(plane), height = std::abs(a.height) + std::abs(b.height) + std::abs(c.height);
    const double square = a.x * a.x + a.y * a.y + b.x * b.x + b.y * b.y + c.x * c.x + c.y * c.y;
    constexpr double rounding = 16 * std::numeric_limits<double>::epsilon();
    if (std::abs(volume) > rounding * height * square) return volume > 0 ? 1 : -1;
    return exactDepthBelow(lifted, height * square > 0x1p125);
}

/// Whether four points, which follow each other counter-clockwise, lie on one circle but for rounding: then the angles
/// at the first and third one make half a turn.
bool areOnOneCircle(GridPoint a, GridPoint b, GridPoint c, GridPoint d) {
    constexpr double rounding = 4; // steps of the grid that the four may be off together
    const auto between = [](GridPoint from, GridPoint to) {
        return PlanVector(static_cast<double>(to.x - from.x), static_cast<double>(to.y - from.y));
    };
    const PlanVector ab = between(a, b), ad = between(a, d), cb = between(c, b), cd = between(c, d), bd = between(b, d);
    const double sine = ab.cross(ad) * cd.dot(cb) + cd.cross(cb) * ab.dot(ad);
    const double perStep = bd.dot(bd) * (ab.dot(ab) * ad.dot(ad) + cb.dot(cb) * cd.dot(cd));
    return sine * sine <= rounding * rounding * perStep;
}

Wide roundedQuotient(Wide a, Wide b) {
    if (b < 0) {
        a = -a;
        b = -b;
    }
    const Wide doubled = 2 * a + b;
    const Wide quotient = doubled / (2 * b);
    return doubled < 0 && quotient * 2 * b != doubled ? quotient - 1 : quotient;
}

} // namespace

Wide Triangulation::side(uint32_t a, uint32_t b, GridPoint c) const { return cross(points_[a], points_[b], c); }
Wide Triangulation::side(uint32_t a, uint32_t b, uint32_t c) const { return side(a, b, points_[c]); }

/// Whether a point lies in the circle of a triangle, beyond the edge opposite a corner; with the vertex at infinity, in
/// the half plane outside its edge.
bool Triangulation::isInCircle(const std::array<uint32_t, 3>& triangle, size_t corner, uint32_t point) const {
    for (size_t i = 0; i < 3; ++i)
        if (triangle[i] == none) return side(triangle[next(i)], triangle[previous(i)], point) > 0;
    const auto lifted = [&]<class Number>(LiftedPlane<Number> plane) {
        for (size_t i = 0; i < 3; ++i) {
            const Number x(points_[triangle[i]].x - points_[point].x), y(points_[triangle[i]].y - points_[point].y);
            plane[i] = {x, y, x * x + y * y};
        }
        return plane;
    };
    const int depth = depthBelow(lifted);
    if (depth != 0) return depth > 0;
    const auto firstOf = [&](uint32_t one, uint32_t other) { return isFoldedAt(one, other) ? one : other; };
    return isFoldedAt(firstOf(triangle[corner], point), firstOf(triangle[next(corner)], triangle[previous(corner)]));
}

/// Whether four points on one circle, which have two ways to fold, fold at one of them rather than at another. The edge
/// goes to the point farthest to the west, a little turned to the north: hardly any two lie equally far there, as they
/// do without the turn in a street along the axes, so neither rounding nor the order of the points decides.
bool Triangulation::isFoldedAt(uint32_t one, uint32_t other) const {
    constexpr int64_t west = 8191, north = 113; // no slope that anybody gives a street
    const int64_t x = points_[other].x - points_[one].x, y = points_[other].y - points_[one].y;
    return west * x != north * y ? west * x > north * y : x > 0;
}

Triangulation::Triangulation(std::vector<GridPoint> points) : points_(std::move(points)) {
    triangleOf_.resize(points_.size(), none);
    if (points_.size() < 3) return;
    std::vector<std::pair<uint64_t, uint32_t>> order;
    order.reserve(points_.size());
    for (uint32_t i = 0; i < points_.size(); ++i)
        order.emplace_back(
            orderInPlan(static_cast<int32_t>(points_[i].x >> 10), static_cast<int32_t>(points_[i].y >> 10)), i);
    std::sort(order.begin(), order.end());
    order_.resize(points_.size());
    for (uint32_t i = 0; i < order.size(); ++i)
        order_[order[i].second] = i;
    const auto third = std::find_if(order.begin(), order.end(), [&](const auto& entry) {
        return side(order[0].second, order[1].second, entry.second) != 0;
    });
    if (third == order.end()) return;
    start(order[0].second, order[1].second, third->second);
    // A few points all over the ground come first. One point after its neighbour would each time flip a whole fan of
    // triangles that reach far beyond what is there.
    for (size_t step = 256; step > 0; step /= 4)
        for (size_t i = 0; i < order.size(); i += step)
            if (triangleOf_[order[i].second] == none) place(order[i].second);
}

void Triangulation::start(uint32_t a, uint32_t b, uint32_t c) {
    if (side(a, b, c) < 0) std::swap(b, c);
    addTriangle({a, b, c}, 0);
    addTriangle({c, b, none}, 0);
    addTriangle({a, c, none}, 0);
    addTriangle({b, a, none}, 0);
    triangles_[0].neighbours = {1, 2, 3};
    triangles_[1].neighbours = {3, 2, 0};
    triangles_[2].neighbours = {1, 3, 0};
    triangles_[3].neighbours = {2, 1, 0};
}

uint32_t Triangulation::addTriangle(const std::array<uint32_t, 3>& vertices, uint8_t tag) {
    const auto number = static_cast<uint32_t>(triangles_.size());
    triangles_.push_back({vertices, {none, none, none}, {}, tag});
    for (const uint32_t vertex : vertices)
        if (vertex != none) triangleOf_[vertex] = number;
    return number;
}

void Triangulation::setNeighbour(uint32_t triangle, uint32_t oldOne, uint32_t newOne) {
    std::replace(triangles_[triangle].neighbours.begin(), triangles_[triangle].neighbours.end(), oldOne, newOne);
}

uint32_t Triangulation::locate(GridPoint point) const {
    uint32_t number = last_;
    if (!triangles_[number].isReal()) {
        const auto& outer = triangles_[number];
        number = outer.neighbours[indexOf(outer.vertices, none)];
    }
    for (;;) {
        const auto& triangle = triangles_[number];
        last_ = number;
        if (!triangle.isReal()) return number;
        // Always the same corner first could lead in a circle where edges are fixed.
        random_ = random_ * 1664525 + 1013904223;
        size_t corner = random_ >> 16 & 1;
        size_t tried = 0;
        for (; tried < 3; ++tried, corner = next(corner))
            if (side(triangle.vertices[next(corner)], triangle.vertices[previous(corner)], point) < 0) break;
        if (tried == 3) return number;
        number = triangle.neighbours[corner];
    }
}

uint32_t Triangulation::insert(GridPoint point) {
    const auto& triangle = triangles_[locate(point)];
    for (const uint32_t vertex : triangle.vertices)
        if (vertex != none && points_[vertex] == point) return vertex;
    const auto vertex = static_cast<uint32_t>(points_.size());
    points_.push_back(point);
    triangleOf_.push_back(none);
    return place(vertex);
}

/// Cuts the triangle around the new vertex in three and flips edges until all is well again. A vertex on an edge leaves
/// a triangle without area, whose long edge is then flipped in any case.
uint32_t Triangulation::place(uint32_t vertex) {
    const uint32_t first = locate(points_[vertex]);
    std::vector<Way> halves; // of an edge that must stand and runs through the vertex
    for (size_t i = 0; i < 3; ++i) {
        const auto& triangle = triangles_[first];
        const uint32_t a = triangle.vertices[next(i)], b = triangle.vertices[previous(i)];
        if (triangle.marks[i] == 0 || side(a, b, vertex) != 0) continue;
        const Way old = wayOf({a, b});
        release({a, b});
        halves.push_back({{a, vertex}, old.marks, old.whole});
        halves.push_back({{vertex, b}, old.marks, old.whole});
    }
    const auto [corners, neighbours, marks, tag] = triangles_[first];
    const uint32_t second = addTriangle({vertex, corners[1], corners[2]}, tag);
    const uint32_t third = addTriangle({vertex, corners[2], corners[0]}, tag);
    triangles_[first].vertices = {vertex, corners[0], corners[1]};
    triangles_[first].neighbours = {neighbours[2], second, third};
    triangles_[second].neighbours = {neighbours[0], third, first};
    triangles_[third].neighbours = {neighbours[1], first, second};
    setNeighbour(neighbours[0], first, second);
    setNeighbour(neighbours[1], first, third);
    triangles_[first].marks = {marks[2], 0, 0};
    triangles_[second].marks = {marks[0], 0, 0};
    triangles_[third].marks = {marks[1], 0, 0};
    std::ranges::for_each(halves, [this](const Way& half) { fix(half); });

    changed_.assign({first, second, third});
    while (!changed_.empty()) {
        const uint32_t triangle = changed_.back();
        changed_.pop_back();
        if (!mustFlip(triangle, 0)) continue;
        changed_.push_back(triangles_[triangle].neighbours[0]);
        flip(triangle, 0);
        changed_.push_back(triangle);
    }
    last_ = triangleOf_[vertex];
    return vertex;
}

bool Triangulation::mustFlip(uint32_t triangle, size_t corner) const {
    const auto& [vertices, neighbours, marks, tag] = triangles_[triangle];
    const uint32_t point = vertices[corner], a = vertices[next(corner)], b = vertices[previous(corner)];
    if (a != none && b != none) {
        if (side(a, b, point) == 0) return true;
        if (marks[corner] != 0) return false;
    }
    const Triangle& far = triangles_[neighbours[corner]];
    return isInCircle(far.vertices, indexOf(far.neighbours, triangle), point);
}

/// Turns the edge opposite a corner so that it starts there. Both triangles have the corner first afterwards.
void Triangulation::flip(uint32_t triangle, size_t corner) {
    Triangle &near = triangles_[triangle], &far = triangles_[near.neighbours[corner]];
    const uint32_t other = near.neighbours[corner];
    const size_t farCorner = indexOf(far.neighbours, triangle);
    const uint32_t point = near.vertices[corner], a = near.vertices[next(corner)], b = near.vertices[previous(corner)];
    const uint32_t opposite = far.vertices[farCorner];
    const uint32_t beyondA = far.neighbours[next(farCorner)], beyondB = far.neighbours[previous(farCorner)];
    const uint32_t besideA = near.neighbours[previous(corner)], besideB = near.neighbours[next(corner)];
    const uint8_t marksBeyondA = far.marks[next(farCorner)], marksBeyondB = far.marks[previous(farCorner)];
    const uint8_t marksBesideA = near.marks[previous(corner)], marksBesideB = near.marks[next(corner)];

    // Tags differ only where an edge bends by less than a step of the grid: the larger triangle decides.
    if (near.tag != far.tag) {
        const auto area = [&](const Triangle& one) {
            return one.isReal() ? side(one.vertices[0], one.vertices[1], one.vertices[2]) : Wide{1} << 126;
        };
        near.tag = far.tag = area(near) > area(far) ? near.tag : far.tag;
    }
    near.vertices = {point, a, opposite};
    near.neighbours = {beyondA, other, besideA};
    near.marks = {marksBeyondA, 0, marksBesideA};
    far.vertices = {point, opposite, b};
    far.neighbours = {beyondB, besideB, triangle};
    far.marks = {marksBeyondB, marksBesideB, 0};
    setNeighbour(beyondA, other, triangle);
    setNeighbour(besideB, triangle, other);
    for (const uint32_t vertex : {point, a, opposite})
        if (vertex != none) triangleOf_[vertex] = triangle;
    if (b != none) triangleOf_[b] = other;
}

uint8_t Triangulation::marksOf(uint32_t a, uint32_t b) const {
    const auto [number, corner] = triangleAt(a, b);
    return number == none ? 0 : triangles_[number].marks[corner];
}

/// The square of the least height of a triangle; not above 0 unless it runs counter-clockwise.
double Triangulation::flatness(uint32_t a, uint32_t b, uint32_t c) const {
    const auto squaredLength = [&](uint32_t from, uint32_t to) {
        const auto x = static_cast<double>(points_[to].x - points_[from].x),
                   y = static_cast<double>(points_[to].y - points_[from].y);
        return x * x + y * y;
    };
    const auto area = static_cast<double>(side(a, b, c));
    return area * std::abs(area) / std::max({squaredLength(a, b), squaredLength(b, c), squaredLength(c, a)});
}

/// Flips free edges between real triangles for as long as `corner` names one of a triangle by the corner opposite it;
/// 3: none.
template <class Corner> void Triangulation::flipWhere(const Corner& corner) {
    std::vector<uint32_t> waiting;
    for (uint32_t first = 0; first < triangles_.size(); ++first) {
        waiting.push_back(first);
        while (!waiting.empty()) {
            const uint32_t number = waiting.back();
            waiting.pop_back();
            if (!triangles_[number].isReal()) continue;
            const size_t found = corner(number);
            if (found == 3) continue;
            const uint32_t other = triangles_[number].neighbours[found];
            flip(number, found);
            for (const uint32_t changed : {number, other}) {
                waiting.push_back(changed);
                const auto& around = triangles_[changed].neighbours;
                waiting.insert(waiting.end(), around.begin(), around.end());
            }
        }
    }
}

bool Triangulation::isFree(uint32_t triangle, size_t corner) const {
    return triangles_[triangle].marks[corner] == 0 && triangles_[triangles_[triangle].neighbours[corner]].isReal();
}

void Triangulation::foldCirclesAlike() {
    flipWhere([this](uint32_t number) {
        const auto& vertices = triangles_[number].vertices;
        size_t corner = 0;
        for (const size_t other : {1, 2})
            if (isFoldedAt(vertices[other], vertices[corner])) corner = other;
        if (!isFree(number, corner)) return size_t{3};
        const uint32_t point = vertices[corner], a = vertices[next(corner)], b = vertices[previous(corner)];
        const uint32_t far = across(number, corner);
        // The edge goes to a point farther to the west each time: so this comes to an end.
        const bool canFold = side(point, a, far) > 0 && side(point, far, b) > 0;
        return canFold && areOnOneCircle(points_[point], points_[a], points_[far], points_[b]) ? corner : 3;
    });
}

void Triangulation::straighten() {
    constexpr double rounding = 2; // three points of a line, each up to half a step off in both directions, squared
    flipWhere([this](uint32_t number) {
        const auto& [vertices, neighbours, marks, tag] = triangles_[number];
        const double before = flatness(vertices[0], vertices[1], vertices[2]);
        for (size_t corner = 0; corner < 3 && before <= rounding; ++corner) {
            if (!isFree(number, corner)) continue;
            const uint32_t point = vertices[corner], a = vertices[next(corner)], b = vertices[previous(corner)];
            const uint32_t far = across(number, corner);
            // The flattest triangle becomes less flat each time: so this comes to an end.
            if (std::min(flatness(point, a, far), flatness(point, far, b)) > std::min(before, flatness(b, a, far)))
                return corner;
        }
        return size_t{3};
    });
}

void Triangulation::mark(uint32_t triangle, size_t corner, uint8_t marks) {
    const uint8_t now = triangles_[triangle].marks[corner];
    if ((now & marks) != marks) setMarks(triangle, corner, now | marks);
}

std::pair<uint32_t, size_t> Triangulation::triangleAt(uint32_t a, uint32_t b) const {
    const uint32_t first = triangleOf_[a];
    uint32_t number = first;
    do {
        const auto& triangle = triangles_[number];
        const size_t corner = indexOf(triangle.vertices, a);
        if (triangle.vertices[next(corner)] == b) return {number, previous(corner)};
        number = triangle.neighbours[next(corner)];
    } while (number != first);
    return {none, 0};
}

uint32_t Triangulation::across(uint32_t triangle, size_t corner) const {
    const auto& far = triangles_[triangles_[triangle].neighbours[corner]];
    return far.vertices[indexOf(far.neighbours, triangle)];
}

/// Whether a point lies nearer to both ends of an edge than they lie to each other. A way that is led through such
/// points only gets shorter each time, so this comes to an end. Of two edges that cross, the end nearest to the
/// crossing always is one for the other edge.
bool Triangulation::isBetween(const Edge& edge, GridPoint point) const {
    const GridPoint a = points_[edge.first], b = points_[edge.second];
    const Wide length = along(a, b, b);
    return along(a, point, point) < length && along(b, point, point) < length;
}

/// Whether a vertex lies on the way, or beside the whole edge but not right at the ends of the way: less than `closest`
/// steps away, or less than two. Rounding moves the vertex and the ends by up to 0.7 steps each, so that three places
/// in a line can lie 1.4 apart.
bool Triangulation::isBeside(const Way& way, uint32_t vertex, double closest) const {
    if (vertex == none || !isBetween(way.ends, points_[vertex])) return false;
    if (side(way.ends.first, way.ends.second, vertex) == 0) return true;
    const GridPoint from = points_[way.ends.first], to = points_[way.ends.second];
    const GridPoint first = points_[way.whole.first], last = points_[way.whole.second];
    const auto length = static_cast<double>(along(from, to, to)), whole = static_cast<double>(along(first, last, last));
    const auto ahead = static_cast<double>(along(from, to, points_[vertex])), behind = length - ahead;
    const auto aside = static_cast<double>(cross(first, last, points_[vertex]));
    constexpr double rounding = 2, squared = rounding * rounding;
    return ahead * ahead >= squared * length && behind * behind >= squared * length &&
           aside * aside < std::max(squared, closest * closest) * whole;
}

void Triangulation::setMarks(uint32_t triangle, size_t corner, uint8_t marks) {
    auto& far = triangles_[triangles_[triangle].neighbours[corner]];
    triangles_[triangle].marks[corner] = far.marks[indexOf(far.neighbours, triangle)] = marks;
}

void Triangulation::fix(const Way& way) {
    const auto [number, corner] = triangleAt(way.ends.first, way.ends.second);
    mark(number, corner, way.marks);
    if (way.whole != way.ends) wholes_.emplace(keyOf(way.ends.first, way.ends.second), way.whole);
}

bool Triangulation::release(const Edge& edge) {
    wholes_.erase(keyOf(edge.first, edge.second));
    const auto [number, corner] = triangleAt(edge.first, edge.second);
    if (number == none || triangles_[number].marks[corner] == 0) return false;
    setMarks(number, corner, 0);
    return true;
}

Triangulation::Way Triangulation::wayOf(const Edge& edge) const {
    const auto whole = wholes_.find(keyOf(edge.first, edge.second));
    return {edge, marksOf(edge.first, edge.second), whole == wholes_.end() ? edge : whole->second};
}

Triangulation::Trace Triangulation::trace(const Way& way) const {
    const auto [from, to] = way.ends;
    // The triangle at the start that has the end, or the way through its far side.
    uint32_t number = triangleOf_[from], right = none, left = none;
    size_t corner = 0;
    for (;;) {
        const auto& triangle = triangles_[number];
        corner = indexOf(triangle.vertices, from);
        right = triangle.vertices[next(corner)];
        left = triangle.vertices[previous(corner)];
        if (triangle.isReal() &&
            (right == to || left == to ||
             (side(from, to, right) <= 0 && side(from, to, left) >= 0 && side(right, left, to) < 0)))
            break;
        number = triangle.neighbours[next(corner)];
    }
    for (const uint32_t vertex : {right, left})
        if (isBeside(way, vertex)) return {vertex};
    if (right == to || left == to) {
        const uint32_t opposite = across(number, right == to ? previous(corner) : next(corner));
        return {isBeside(way, opposite) ? opposite : none};
    }
    Trace found;
    while (triangles_[number].marks[corner] == 0) {
        found.crossing.emplace_back(right, left);
        number = triangles_[number].neighbours[corner];
        const auto& triangle = triangles_[number];
        const size_t rightCorner = indexOf(triangle.vertices, right);
        const uint32_t opposite = triangle.vertices[next(rightCorner)];
        if (opposite == to) return found;
        if (isBeside(way, opposite)) return {opposite};
        // The way goes on through the edge between the new corner and the last one on its other side.
        const bool isLeft = side(from, to, opposite) > 0;
        corner = isLeft ? previous(rightCorner) : rightCorner;
        (isLeft ? left : right) = opposite;
    }
    found.obstacle = {right, left};
    return found;
}

/// Whether the edge opposite a point should make place. The vertices are lifted by their distance from the way: then
/// the way lies at the very bottom and every edge across it stands out. Flipping what stands out always comes to an
/// end.
bool Triangulation::isInWayOf(uint32_t from, uint32_t to, const std::array<uint32_t, 3>& triangle,
                              uint32_t opposite) const {
    const auto lifted = [&]<class Number>(LiftedPlane<Number> plane) {
        for (size_t i = 0; i < 3; ++i)
            plane[i] = {Number(points_[triangle[i]].x - points_[opposite].x),
                        Number(points_[triangle[i]].y - points_[opposite].y),
                        Number(absolute(side(from, to, triangle[i])) - absolute(side(from, to, opposite)))};
        return plane;
    };
    return depthBelow(lifted) > 0;
}

void Triangulation::make(const Way& way, const std::vector<Edge>& crossing) {
    const auto [from, to] = way.ends;
    std::vector<Edge> touched;
    std::deque<Edge> waiting(crossing.begin(), crossing.end());
    while (!waiting.empty()) {
        const Edge edge = waiting.front();
        waiting.pop_front();
        const auto [number, corner] = triangleAt(edge.first, edge.second);
        const uint32_t near = triangles_[number].vertices[corner], far = across(number, corner);
        if (!isInWayOf(from, to, triangles_[number].vertices, far)) {
            waiting.push_back(edge);
            continue;
        }
        flip(number, corner);
        const Wide nearSide = side(from, to, near), farSide = side(from, to, far);
        const bool stillCrosses = (nearSide < 0 && farSide > 0) || (nearSide > 0 && farSide < 0);
        if (stillCrosses) waiting.emplace_back(near, far);
        touched.insert(touched.end(),
                       {{near, far}, {near, edge.first}, {edge.first, far}, {far, edge.second}, {edge.second, near}});
    }
    fix(way);
    restore(std::move(touched));
}

/// Flips edges until the triangles around the given ones are Delaunay's again.
void Triangulation::restore(std::vector<Edge> edges) {
    while (!edges.empty()) {
        const auto [a, b] = edges.back();
        edges.pop_back();
        const auto [number, corner] = triangleAt(a, b);
        if (number == none || !triangles_[number].isReal() || !mustFlip(number, corner)) continue;
        const uint32_t point = triangles_[number].vertices[corner], far = across(number, corner);
        flip(number, corner);
        for (const Edge& around : {Edge{point, a}, {a, far}, {far, b}, {b, point}})
            edges.push_back(around);
    }
}

GridPoint Triangulation::crossingOf(const Edge& a, const Edge& b) const {
    const GridPoint start = points_[a.first], end = points_[a.second];
    const Wide along = side(b.first, b.second, a.first), all = along - side(b.first, b.second, a.second);
    return {static_cast<int64_t>(start.x + roundedQuotient((end.x - start.x) * along, all)),
            static_cast<int64_t>(start.y + roundedQuotient((end.y - start.y) * along, all))};
}

void Triangulation::connect(uint32_t from, uint32_t to, uint8_t marks, double closest) {
    // Each step ends a way or splits it into shorter ones.
    ways_.assign({{{from, to}, marks, {from, to}}});
    std::vector<Edge> unsettled;
    const auto split = [&](const Way& way, uint32_t vertex) {
        ways_.push_back({{vertex, way.ends.second}, way.marks, way.whole});
        ways_.push_back({{way.ends.first, vertex}, way.marks, way.whole});
    };
    while (!ways_.empty()) {
        const Way way = ways_.back();
        ways_.pop_back();
        if (way.ends.first == way.ends.second) continue;
        const auto [via, obstacle, crossing] = trace(way);
        if (via != none) {
            split(way, via);
            continue;
        }
        if (obstacle.first == none) {
            make(way, crossing);
            continue;
        }
        const Way earlier = wayOf(obstacle);
        const uint32_t middle = meetingOf(earlier, way, closest);
        split(way, middle);
        if (middle == obstacle.first || middle == obstacle.second) continue;
        for (const uint32_t vertex : neighboursOf(middle))
            unsettled.emplace_back(middle, vertex);
        if (!release(obstacle)) continue; // the vertex lies right on it
        // The obstacle gives way to an edge through the new vertex. That edge comes first, so that nothing changes
        // sides there.
        split(earlier, middle);
        unsettled.push_back(obstacle);
    }
    restore(std::move(unsettled));
}

/// Finds where two edges that cross meet: in a vertex that is beside both, else in a new one.
uint32_t Triangulation::meetingOf(const Way& earlier, const Way& later, double closest) {
    const auto [start, end] = later.ends;
    const auto [number, corner] = triangleAt(earlier.ends.first, earlier.ends.second);
    const uint32_t left = triangles_[number].vertices[corner], right = across(number, corner);
    const auto isOn = [&](const Way& way, uint32_t vertex) {
        return vertex == way.ends.first || vertex == way.ends.second || isBeside(way, vertex, closest);
    };
    for (const uint32_t vertex : {start, end, earlier.ends.first, earlier.ends.second, left, right})
        if (isOn(earlier, vertex) && isOn(later, vertex)) return vertex;
    const auto sideOf = [&](uint32_t vertex) { return side(earlier.whole.first, earlier.whole.second, vertex); };
    if (sideOf(later.whole.first) != sideOf(later.whole.second)) {
        const GridPoint place = crossingOf(earlier.whole, later.whole);
        if (isBetween(earlier.ends, place) && isBetween(later.ends, place)) {
            const size_t count = points_.size();
            last_ = triangleOf_[earlier.ends.first];
            const uint32_t vertex = insert(place);
            if (points_.size() > count) crossings_.push_back({vertex, earlier.ends});
            return vertex;
        }
    }
    // Only rounding makes the two edges cross: they run along each other, and part at the end that is nearest to the
    // other edge.
    uint32_t nearest = none;
    double least = std::numeric_limits<double>::max();
    const auto look = [&](uint32_t vertex, const Edge& other) {
        const GridPoint a = points_[other.first], b = points_[other.second];
        const double distance =
            static_cast<double>(absolute(side(other.first, other.second, vertex))) / std::hypot(b.x - a.x, b.y - a.y);
        if (!isBetween(other, points_[vertex]) || distance >= least) return;
        nearest = vertex;
        least = distance;
    };
    look(start, earlier.ends);
    look(end, earlier.ends);
    look(earlier.ends.first, later.ends);
    look(earlier.ends.second, later.ends);
    return nearest;
}

std::vector<uint32_t> Triangulation::neighboursOf(uint32_t vertex) const {
    std::vector<uint32_t> neighbours;
    uint32_t number = triangleOf_[vertex];
    do {
        const size_t corner = indexOf(triangles_[number].vertices, vertex);
        if (const uint32_t neighbour = triangles_[number].vertices[next(corner)]; neighbour != none)
            neighbours.push_back(neighbour);
        number = triangles_[number].neighbours[next(corner)];
    } while (number != triangleOf_[vertex]);
    return neighbours;
}
