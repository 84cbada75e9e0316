#include "roadway/measures/distances.h"

#include "platform/host/db/polyline.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

struct Distances : RebuildTest {
    CxDbObjectId line(CxGePoint3dArray points) {
        return drawing.add(std::make_unique<CxDb3dPolyline>(std::move(points)))->objectId();
    }
    CxDbObjectId point(const CxGePoint3d& place) { return drawing.add(std::make_unique<CxDbPoint>(place))->objectId(); }
    CxDbObjectId arc(const CxGePoint2d& from, const CxGePoint2d& to, double bulge) {
        auto drawn = std::make_unique<CxDbPolyline>();
        drawn->vertices = {{from, bulge}, {to}};
        return drawing.add(std::move(drawn))->objectId();
    }
    static RvcMinDistance between(CxDbObjectId a, CxDbObjectId b) {
        return computeMinDistance(RvcMeasuredObject(a), RvcMeasuredObject(b));
    }
};

TEST_F(Distances, AreMeasuredInPlan) {
    using enum RvcMinDistance::Verdict;
    const CxDbObjectId origin = point({}), beside = point({3, 0, 4}), above = point({0, 0, 9});
    const CxDbObjectId east = line({{0, 0, 0}, {10, 0, 5}}), pole = line({{3, 4, 0}, {3, 4, 9}});
    const auto inGrid = [](double angle, double way) { // coordinates as real roads have them
        return CxGePoint3d(3512345.678 + way * std::cos(angle), 5412345.678 + way * std::sin(angle), 0);
    };
    const auto bend = [&](double from, double to) {
        return arc(inGrid(from, 50).inPlan(), inGrid(to, 50).inPlan(), std::tan((to - from) / 4));
    };
    const struct {
        CxDbObjectId first, second;
        RvcMinDistance::Verdict verdict;
        double distance;
    } cases[] = {
        {origin, beside, apart, 3},
        {origin, above, touching, 0},
        {pole, east, apart, 4},
        {pole, origin, apart, 5},
        {east, line({{5, -5, 9}, {5, 5, 9}}), touching, 0},
        {east, line({{4, 0, 0}, {14, 0, 0}}), overlapping, 0},
        {east, line({{10, 0, 0}, {20, 0, 0}}), touching, 0},
        {arc({5, 0}, {-5, 0}, 1), arc({8, 0}, {-8, 0}, 1), apart, 3},
        {arc({5, 0}, {-5, 0}, 1), arc({-5, 0}, {5, 0}, 1), touching, 0},
        {arc({5, 0}, {-5, 0}, 1), arc({5, 0}, {-5, 0}, 1), overlapping, 0},
        {line({inGrid(0.3, 0), inGrid(0.3, 100)}), line({inGrid(0.3, 40), inGrid(0.3, 140)}), overlapping, 0},
        {bend(0.1, 1.3), bend(0.7, 2.1), overlapping, 0},
        {bend(0.1, 1.3), bend(1.3, 2.1), touching, 0},
        {road.alignment, point({50, 7, 0}), apart, 7},
        {drawing.currentLayer(), east, nowhere, 0},
    };
    int number = 0;
    for (const auto& [first, second, verdict, distance] : cases) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, "case " + std::to_string(number++));
        for (const RvcMinDistance& found : {between(first, second), between(second, first)}) {
            EXPECT_EQ(found.verdict, verdict);
            EXPECT_NEAR(found.distance, distance, 1e-6);
        }
    }
    const RvcMinDistance found = between(pole, east);
    EXPECT_NEAR(found.onFirst.y, 4, 1e-9);
    EXPECT_NEAR(found.onSecond.x, 3, 1e-9);
}

TEST_F(Distances, StandUprightAtTheCrossingNextToThePick) {
    using Distance = RvcVerticalDistance;
    const RvcMeasuredObject zigzag(line({{10, -5, 1}, {10, 5, 1}, {40, 5, 2}, {40, -5, 2}}));
    const RvcMeasuredObject alignment(road.alignment, road.profile);
    const Distance found = computeVerticalDistance(zigzag, alignment, {35, 3, 0});
    EXPECT_EQ(found.verdict, Distance::found);
    EXPECT_NEAR(found.onFirst.x, 40, 1e-9);
    EXPECT_NEAR(found.onFirst.z, 2, 1e-9);
    EXPECT_NEAR(found.onSecond.z, 10 + 0.03 * 40, 1e-6);

    const RvcMeasuredObject bare(road.alignment);
    EXPECT_EQ(computeVerticalDistance(bare, zigzag, {}).verdict, Distance::firstHasNoElevation);
    EXPECT_EQ(computeVerticalDistance(zigzag, bare, {}).verdict, Distance::secondHasNoElevation);
    EXPECT_EQ(computeVerticalDistance(zigzag, RvcMeasuredObject(point({500, 0, 0})), {}).verdict, Distance::noCrossing);
}

TEST_F(Distances, ReachThePickedPieceOfAFeatureLine) {
    addRoad({addAssembly()});
    corridor->rebuildAll(false);
    const FeatureLineAddress edge{.owner = corridor->getFeatureLineOwners(0).at(0), .code = "Edge"};
    const int64_t marker = corridor->addMarker(1, false, {CorridorMarker::Line{edge}}),
                  other = corridor->addMarker(1, false, {CorridorMarker::Line{edge}});
    const RvcMeasuredObject picked(*corridor, marker, {5, -4, 0});
    EXPECT_TRUE(picked.isSameAs(RvcMeasuredObject(*corridor, marker, {15, -4, 0})));
    EXPECT_FALSE(picked.isSameAs(RvcMeasuredObject(*corridor, other, {5, -4, 0})));
    EXPECT_FALSE(picked.isSameAs(RvcMeasuredObject(id)));
    EXPECT_TRUE(RvcMeasuredObject(road.alignment).isSameAs(RvcMeasuredObject(road.alignment, road.profile)));
    EXPECT_FALSE(RvcMeasuredObject(road.alignment).isSameAs(RvcMeasuredObject(road.profile)));
    EXPECT_NEAR(computeMinDistance(picked, RvcMeasuredObject(point({10, 6, 0}))).distance, 10, 1e-6);
    EXPECT_EQ(computeMinDistance(RvcMeasuredObject(*corridor, 77, {}), picked).verdict, RvcMinDistance::nowhere);
}

} // namespace
