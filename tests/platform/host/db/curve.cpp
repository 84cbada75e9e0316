#include "platform/host/db/curve.h"

#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// A polyline with a straight, a half circle to the left and a way back.
struct Hairpin : CxDbPolyline {
    Hairpin() {
        vertices = {{{0, 0}}, {{10, 0}, 1}, {{10, 4}}, {{0, 4}}};
        elevation = 3;
    }
};

bool areEqual(const CxGePoint3dArray& a, const CxGePoint3dArray& b) {
    return std::ranges::equal(a, b, [](auto& p, auto& q) { return p.isEqualTo(q, 1e-9); });
}

} // namespace

TEST(Curve, ParametersCountPieces) {
    const Hairpin line;
    EXPECT_EQ(line.endParameter(), 3);
    EXPECT_TRUE(line.pointAtParameter(1.5)->isEqualTo({12, 2, 3}));
    EXPECT_TRUE(line.pointAtParameter(3)->isEqualTo({0, 4, 3}));
    EXPECT_TRUE(line.tangentAtParameter(1.5)->hasDirectionOf({0, 1, 0}));
    EXPECT_FALSE(line.pointAtParameter(3.1) || line.pointAtParameter(-0.1));
    EXPECT_NEAR(line.distanceAtPoint({10, 4, 3}).value(), 10 + 2 * std::numbers::pi, 1e-12);
    EXPECT_FALSE(line.distanceAtPoint({10, 4, 0}));
    EXPECT_TRUE(line.closestPointTo({20, 2, 3})->isEqualTo({12, 2, 3}));
    EXPECT_FALSE(line.isClosed() || CxDbPolyline().closestPointTo({}));
}

TEST(Curve, RaysReachOnFromTheirBase) {
    const Hairpin line;
    const CxDbRay ray({5, -50, 0}, {0, 2, 0}), away({5, -50, 0}, {0, -1, 0});
    EXPECT_TRUE(areEqual(line.intersectWith(ray, Extend::none, Plane{}).points, {{5, 0, 3}, {5, 4, 3}}));
    EXPECT_TRUE(line.intersectWith(ray).points.empty()) << "it passes below";
    EXPECT_TRUE(line.intersectWith(away, Extend::none, Plane{}).points.empty());
    EXPECT_TRUE(areEqual(line.intersectWith(away, Extend::argument, Plane{}).points, {{5, 4, 3}, {5, 0, 3}}));
    EXPECT_EQ(ray.getGeomExtents(), std::nullopt);
    EXPECT_EQ(line.intersectWith(CxDbPoint({5, 0, 3})).status, Crvx::eInvalidInput);
}

TEST(Curve, SnapsToThePieceThatIsPicked) {
    const Hairpin line;
    const struct {
        int mode;
        CxGePoint3d pick, last;
        CxGePoint3dArray expected;
    } cases[] = {
        {SnapRequest::end, {}, {}, {{0, 0, 3}, {10, 0, 3}, {10, 4, 3}, {0, 4, 3}}},
        {SnapRequest::middle, {13, 2, 0}, {}, {{12, 2, 3}}},
        {SnapRequest::centre, {13, 2, 0}, {}, {{10, 2, 3}}},
        {SnapRequest::centre, {5, 0, 0}, {}, {}},
        {SnapRequest::nearest, {4, -1, 0}, {}, {{4, 0, 3}}},
        {SnapRequest::perpendicular, {4, -1, 0}, {7, 9, 3}, {{7, 0, 3}}},
        {SnapRequest::perpendicular, {4, -1, 0}, {11, 9, 3}, {}},
        {99, {4, -1, 0}, {}, {}},
    };
    for (const auto& [mode, pick, last, expected] : cases) {
        CxGePoint3dArray points;
        EXPECT_EQ(line.subGetOsnapPoints({.mode = mode, .pick = pick, .last = last}, points), Crvx::eOk);
        EXPECT_TRUE(areEqual(points, expected)) << "mode " << mode;
    }
}

TEST(Polyline, MovesWithItsPlaneArcsAndWidths) {
    const CurvePath before = Hairpin().geometry();
    const struct {
        const char* name;
        CxGeMatrix3d transform;
    } cases[] = {
        {"turned in space", CxGeMatrix3d::rotation(1, {1, 2, 3}, {4, 5, 6})},
        {"mirrored", CxGeMatrix3d::mirroring({{1, 0, 0}, {1, 0, 0}})},
        {"upside down and larger", CxGeMatrix3d::scaling(2) * CxGeMatrix3d::mirroring({{0, 0, 1}, {0, 0, 1}})},
    };
    for (const auto& [name, transform] : cases) {
        SCOPED_TRACE(name);
        Hairpin line;
        line.constantWidth = 1;
        ASSERT_EQ(line.subTransformBy(transform), Crvx::eOk);
        EXPECT_NEAR(line.constantWidth, (transform * CxGeVector3d{0, 1, 0}).length(), 1e-12);
        for (const double parameter : {0.0, 0.5, 1.25, 1.5, 3.0}) {
            const size_t piece = std::min<size_t>(size_t(parameter), 2);
            const CxGePoint3d expected = transform * pointAt(before[piece], parameter - double(piece));
            EXPECT_TRUE(line.pointAtParameter(parameter)->isEqualTo(expected, 1e-9)) << parameter;
        }
    }
    CxGeMatrix3d wide;
    wide(0, 0) = 2;
    EXPECT_EQ(Hairpin().subTransformBy(wide), Crvx::eNotUniform);

    CxDb2dPolyline level;
    level.vertices = Hairpin().vertices;
    level.elevation = 3;
    ASSERT_EQ(level.subTransformBy(CxGeMatrix3d::rotation(std::numbers::pi, {1, 0, 0})), Crvx::eOk);
    EXPECT_TRUE(level.pointAtParameter(1.5)->isEqualTo({12, -2, -3}, 1e-9));
    EXPECT_EQ(level.subTransformBy(CxGeMatrix3d::rotation(1, {1, 0, 0})), Crvx::eNotUniform);
}

TEST(Polyline, AreaInItsOwnPlane) {
    CxDb3dPolyline slope({{0, 0, 0}, {4, 0, 0}, {4, 3, 4}, {0, 3, 4}});
    EXPECT_DOUBLE_EQ(slope.area().value(), 20);
    slope.points.resize(2);
    EXPECT_FALSE(slope.area());
}

TEST(Polyline, AllEntitiesAreStored) {
    CxDbDatabase drawing;
    auto line = std::make_unique<CxDbPolyline>();
    line->vertices = Hairpin().vertices;
    line->vertices[0].startWidth = 0.5;
    line->closed = true;
    const auto added = drawing.add(std::move(line));
    const auto copy = added->clone();
    const auto& same = dynamic_cast<CxDbPolyline&>(*copy);
    EXPECT_EQ(same.vertices.size(), 4u);
    EXPECT_EQ(same.vertices[0].startWidth, 0.5);
    EXPECT_EQ(same.vertices[1].bulge, 1);
    EXPECT_TRUE(same.closed);
    EXPECT_EQ(drawing.extents().maxPoint(), (CxGePoint3d{12, 4, 0}));
}
