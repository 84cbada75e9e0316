#include "platform/geometry/triangulation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numbers>
#include <random>
#include <set>

namespace {

Triangulation::Wide side(const GridPoint& a, const GridPoint& b, const GridPoint& c) {
    return Triangulation::Wide{b.x - a.x} * (c.y - a.y) - Triangulation::Wide{b.y - a.y} * (c.x - a.x);
}

/// Whether a point lies in the circle through three others: the test in another form, in 64 bits, for small numbers.
bool isInCircle(GridPoint a, GridPoint b, GridPoint c, GridPoint p) {
    const auto square = [&](GridPoint q) {
        return int64_t{q.x - p.x} * (q.x - p.x) + int64_t{q.y - p.y} * (q.y - p.y);
    };
    return square(a) * side(p, b, c) - square(b) * side(p, a, c) + square(c) * side(p, a, b) > 0;
}

/// Expects triangles that fill the hull without overlap, with their neighbours beside them, and Delaunay's free edges.
void expectSound(const Triangulation& mesh) {
    const auto& points = mesh.points();
    int64_t area = 0, hull = 0;
    for (uint32_t number = 0; number < mesh.triangles().size(); ++number) {
        const auto& triangle = mesh.triangles()[number];
        for (size_t i = 0; i < 3; ++i) {
            const auto& neighbour = mesh.triangles()[triangle.neighbours[i]];
            const uint32_t a = triangle.vertices[(i + 1) % 3], b = triangle.vertices[(i + 2) % 3];
            uint32_t opposite = Triangulation::none - 1;
            for (size_t j = 0; j < 3; ++j)
                if (neighbour.vertices[(j + 1) % 3] == b && neighbour.vertices[(j + 2) % 3] == a) {
                    ASSERT_EQ(neighbour.neighbours[j], number);
                    opposite = neighbour.vertices[j];
                }
            ASSERT_NE(opposite, Triangulation::none - 1);
            if (!triangle.isReal()) continue;
            const auto& corners = triangle.vertices;
            if (opposite == Triangulation::none) {
                hull += int64_t{points[a].x} * points[b].y - int64_t{points[a].y} * points[b].x;
            } else if (mesh.marksOf(a, b) == 0) {
                ASSERT_FALSE(isInCircle(points[corners[0]], points[corners[1]], points[corners[2]], points[opposite]));
            }
        }
        if (!triangle.isReal()) continue;
        const int64_t size =
            side(points[triangle.vertices[0]], points[triangle.vertices[1]], points[triangle.vertices[2]]);
        ASSERT_GT(size, 0);
        area += size;
    }
    EXPECT_EQ(area, hull);
}

std::vector<GridPoint> scattered(size_t count, int32_t size, uint32_t seed) {
    std::mt19937 random(seed);
    std::uniform_int_distribution<int32_t> place(0, size);
    std::set<std::pair<int32_t, int32_t>> known;
    std::vector<GridPoint> points;
    while (points.size() < count) {
        const GridPoint point{place(random), place(random)};
        if (known.emplace(point.x, point.y).second) points.push_back(point);
    }
    return points;
}

} // namespace

TEST(Triangulation, IsDelaunaysForAnyPoints) {
    for (uint32_t seed = 0; seed < 200; ++seed) {
        const Triangulation mesh(scattered(3 + seed, seed % 3 == 0 ? 20 : 2000, seed));
        expectSound(mesh);
    }
}

TEST(Triangulation, FoldsSquaresAlikeWhereverTheGridBegins) {
    std::set<std::set<uint32_t>> first;
    for (int64_t start = 0; start < 20; ++start) {
        std::vector<GridPoint> points;
        for (int64_t i = 0; i < 100; ++i)
            points.push_back({(i % 10 - start) * 5000, (i / 10 - start / 3) * 5000});
        const Triangulation mesh(points);
        std::set<std::set<uint32_t>> triangles;
        for (const auto& triangle : mesh.triangles())
            if (triangle.isReal()) triangles.emplace(triangle.vertices.begin(), triangle.vertices.end());
        if (start == 0) first = triangles;
        EXPECT_EQ(triangles, first) << start;
    }
}

/// The four corners between two cross-sections of an even bend lie on one circle: which of them are joined must not
/// depend on the last digits, in which two drawings of one road differ.
TEST(Triangulation, FoldsBendsAlikeInEveryUnitAndPlace) {
    std::set<std::set<uint32_t>> first;
    for (const auto& [unit, start] : {std::pair(1.0, 0.0), {1.0, 0.123}, {1 / 0.3048, 0.0}, {1 / 0.3048, 77.7}}) {
        std::vector<GridPoint> points;
        for (int section = 0; section < 100; ++section) // a whole ring: no line of points is on its border
            for (const double offset : {-9.35, -3.5, 0.0, 3.5, 3.6, 12.0}) {
                const double turn = section * std::numbers::pi / 50, radius = 60 - offset;
                const auto at = [&](double place) { return std::llround((place * radius + start) * unit * 1e7); };
                points.push_back({at(std::cos(turn)), at(std::sin(turn))});
            }
        Triangulation mesh(points);
        mesh.foldCirclesAlike();
        std::set<std::set<uint32_t>> triangles;
        for (const auto& triangle : mesh.triangles())
            if (triangle.isReal()) triangles.emplace(triangle.vertices.begin(), triangle.vertices.end());
        if (first.empty()) first = triangles;
        EXPECT_EQ(triangles, first) << unit << " " << start;
    }
}

TEST(Triangulation, PointsOnALineHaveNoTriangles) {
    EXPECT_TRUE(Triangulation({{0, 0}, {5, 5}, {9, 9}}).triangles().empty());
    EXPECT_TRUE(Triangulation({{1, 1}}).triangles().empty());
    EXPECT_TRUE(Triangulation({}).triangles().empty());
    std::vector<GridPoint> comb{{50, 7}};
    for (int32_t x = 0; x < 100; ++x)
        comb.push_back({x, 0});
    expectSound(Triangulation(comb));
}

TEST(Triangulation, EdgesStandWhateverIsInTheirWay) {
    for (uint32_t seed = 0; seed < 300; ++seed) {
        // A small grid makes edges touch points, run along each other and cross nearly at points.
        const int32_t size = seed % 2 == 0 ? 40 : 3000;
        Triangulation mesh(scattered(60, size, seed));
        std::mt19937 random(seed);
        for (int i = 0; i < 25; ++i) {
            const auto from = static_cast<uint32_t>(random() % 60), to = static_cast<uint32_t>(random() % 60);
            mesh.connect(from, to, 1, seed % 3 * 5);
            expectSound(mesh);
            if (testing::Test::HasFatalFailure()) FAIL() << seed << " " << i;
        }
    }
}

// Long edges that begin within a few steps of each other and end in one of two places.
TEST(Triangulation, EdgesThatAllButTouchStayOnTheirWay) {
    std::mt19937 random(1);
    const auto near = [&](double x, double y) {
        const auto steps = [&] { return static_cast<int32_t>(random() % 6); };
        return GridPoint{static_cast<int32_t>(x) + steps(), static_cast<int32_t>(y) + steps()};
    };
    for (int round = 0; round < 500; ++round) {
        const double length = 1000 * (1 + random() % 100), direction = random() % 1000, bend = random() % 200 / 800.0;
        Triangulation mesh({{-200000, -200000}, {-200000, 200000}, {200000, -200000}, {200000, 200000}});
        std::array<uint32_t, 2> ends;
        for (const double turn : {0.0, bend})
            ends[turn > 0] =
                mesh.insert(near(length * std::cos(direction + turn), length * std::sin(direction + turn)));
        std::array<Triangulation::Edge, 6> edges;
        for (size_t i = 0; i < edges.size(); ++i) {
            edges[i] = {mesh.insert(near(0, 0)), ends[random() % 2]};
            mesh.connect(edges[i].first, edges[i].second, 1 << i);
            ASSERT_LT(mesh.points().size(), 40) << round;
        }
        for (const auto& triangle : mesh.triangles())
            for (size_t i = 0; triangle.isReal() && i < edges.size(); ++i) {
                const GridPoint from = mesh.points()[edges[i].first], to = mesh.points()[edges[i].second];
                const double distance =
                    std::abs(static_cast<double>(side(from, to, mesh.points()[triangle.vertices[0]]))) /
                    std::hypot(to.x - from.x, to.y - from.y);
                const int marks = mesh.marksOf(triangle.vertices[0], triangle.vertices[1]);
                ASSERT_TRUE(distance < 3 || !(marks >> i & 1)) << round;
            }
    }
}

TEST(Triangulation, AFixedEdgeRunsFromEndToEnd) {
    Triangulation mesh(scattered(500, 5000, 3));
    mesh.connect(0, 1, 1);
    mesh.connect(2, 3, 2);
    for (const auto& [from, to, mark] : {std::tuple{0u, 1u, 1}, {2u, 3u, 2}}) {
        uint32_t place = from, before = from;
        while (place != to) {
            uint32_t following = Triangulation::none;
            for (uint32_t i = 0; i < mesh.points().size(); ++i)
                if (i != before && i != place && mesh.marksOf(place, i) & mark) following = i;
            ASSERT_NE(following, Triangulation::none);
            before = std::exchange(place, following);
        }
    }
}

TEST(Triangulation, CrossingEdgesMeetInAVertexOfTheEarlierOne) {
    Triangulation mesh({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    mesh.connect(0, 2, 1);
    mesh.connect(1, 3, 1);
    ASSERT_EQ(mesh.points().size(), 5);
    EXPECT_EQ(mesh.points()[4], (GridPoint{5, 5}));
    ASSERT_EQ(mesh.crossings().size(), 1);
    EXPECT_EQ(std::minmax(mesh.crossings()[0].earlier.first, mesh.crossings()[0].earlier.second), std::minmax(0u, 2u));
    EXPECT_TRUE(mesh.marksOf(0, 4) && mesh.marksOf(4, 2) && mesh.marksOf(1, 4) && mesh.marksOf(4, 3));
}

TEST(Triangulation, StaysExactOnTheWholeGrid) {
    constexpr int64_t far = GridPoint::limit;
    Triangulation mesh(
        {{-far, -far}, {far, -far}, {far, far}, {-far, far}, {0, 0}, {1, 0}, {0, 1}, {1, 1}, {-far + 1, 0}});
    for (const auto& triangle : mesh.triangles()) {
        if (!triangle.isReal()) continue;
        const auto [a, b, c] = triangle.vertices;
        EXPECT_GT(side(mesh.points()[a], mesh.points()[b], mesh.points()[c]), 0);
    }
    mesh.connect(0, 2, 1);
    EXPECT_NE(mesh.marksOf(0, 4), 0);
    EXPECT_NE(mesh.marksOf(7, 2), 0);
}

TEST(Triangulation, FindsTheTriangleOfAPoint) {
    Triangulation mesh(scattered(2000, 100000, 9));
    for (const auto& point : scattered(500, 100000, 10)) {
        const auto& triangle = mesh.triangles()[mesh.locate(point)];
        for (size_t i = 0; i < 3 && triangle.isReal(); ++i)
            EXPECT_GE(side(mesh.points()[triangle.vertices[i]], mesh.points()[triangle.vertices[(i + 1) % 3]], point),
                      0);
    }
}
