#include "platform/geometry/matrix.h"

#include "platform/geometry/extents.h"
#include "platform/geometry/plane.h"

#include <gtest/gtest.h>

#include <numbers>

constexpr double quarter = std::numbers::pi / 2;

TEST(Matrix3d, ProductsDoTheSecondFactorFirst) {
    const auto turnThenMove = CxGeMatrix3d::translation({10, 0, 0}) * CxGeMatrix3d::rotation(quarter, {0, 0, 1});
    EXPECT_TRUE((turnThenMove * CxGePoint3d{1, 0, 5}).isEqualTo({10, 1, 5}));
    EXPECT_TRUE((CxGePoint3d{} + turnThenMove * CxGeVector3d{1, 0, 0}).isEqualTo({0, 1, 0}));
}

TEST(Matrix3d, InverseUndoesAndIsMissingForASingularMatrix) {
    const auto any = CxGeMatrix3d::rotation(0.3, {1, 2, 3}, {4, 5, 6}) * CxGeMatrix3d::scaling(2.5, {1, 1, 0});
    EXPECT_TRUE((*any.inverse() * any).isEqualTo({}, 1e-12));
    EXPECT_TRUE(any.isUniformOrthogonal());
    auto flat = any;
    for (int column = 0; column < 4; ++column)
        flat(2, column) = 0;
    EXPECT_FALSE(flat.inverse());
    EXPECT_FALSE(flat.isUniformOrthogonal());
}

TEST(Matrix3d, MirroringKeepsThePlane) {
    const auto mirror = CxGeMatrix3d::mirroring({{0, 5, 0}, {0, 2, 0}});
    EXPECT_TRUE((mirror * CxGePoint3d{1, 7, 3}).isEqualTo({1, 3, 3}));
}

TEST(Vector3d, SidesAndAngles) {
    EXPECT_EQ((CxGeVector3d{3, 4, 9}.perpVector()), (CxGeVector3d{-4, 3, 0}));
    EXPECT_EQ((CxGeVector3d{0, 0, 1}.perpVector()), (CxGeVector3d{1, 0, 0}));
    EXPECT_NEAR((CxGeVector3d{0, 1, 0}.angleTo({1, 0, 0}, {0, 0, 1})), 3 * quarter, 1e-15);
    EXPECT_EQ(CxGeVector3d{}.normalized(), CxGeVector3d{});
    EXPECT_FALSE(CxGeVector3d{}.hasDirectionOf({1, 0, 0}));
}

TEST(Extents, AnEmptyBoxStaysEmpty) {
    CxDbExtents box;
    box.expandBy({1, 1, 1});
    box.addExt({});
    EXPECT_TRUE(box.isEmpty());
    EXPECT_EQ(box.centre(), CxGePoint3d{});
    box.addPoint({2, 4, 6});
    box.expandBy({1, 1, 0});
    EXPECT_EQ(box.minPoint(), (CxGePoint3d{1, 3, 6}));
    EXPECT_EQ(box.maxPoint(), (CxGePoint3d{3, 5, 6}));
}
