#include "roadway/roadwaystate/roadway_state_data.h"

#include <gtest/gtest.h>

namespace {

/// A lane on each side of the baseline, and a slope to a surface beyond each.
struct TargetQueries : testing::Test {
    const CxDbObjectId leftSlope{1}, leftLane{2}, rightLane{3}, rightSlope{4}, ground{10}, rock{11};
    RvcRoadwayStateData result;

    TargetQueries() {
        add(leftSlope, {{-4, 0}, {-9, 2}}, ground);
        add(leftLane, {{-4, -0.1}, {0, 0}});
        add(rightLane, {{0, 0}, {3.5, -0.1}});
        add(rightSlope, {{3.5, 0}, {12, -3}}, rock);
    }
    void add(CxDbObjectId id, std::initializer_list<CxGePoint2d> points, CxDbObjectId surface = {}) {
        RvcSubassemblyData& record = result.provideSubassemblyData(id);
        for (const CxGePoint2d& point : points)
            record.addPoint(point.x, point.y);
        if (!surface.isNull()) record.setRunParam("Ground", ParamKind::surface, false)->set(surface);
    }
};

} // namespace

TEST_F(TargetQueries, FindTheSurfacesOfBothSides) {
    EXPECT_EQ(result.firstSurfaceTarget(), ground);
    EXPECT_EQ(result.outermostSurfaceTarget(true), ground);
    EXPECT_EQ(result.outermostSurfaceTarget(false), rock);
    result.getSubassemblyData(rightSlope)->setRunParam("Second", ParamKind::surface, false)->set(ground);
    EXPECT_TRUE(result.outermostSurfaceTarget(false).isNull()) << "two are no single target";
    EXPECT_TRUE(result.hasTargetsOnSide(false));
    result.getSubassemblyData(leftSlope)->clearParams(false);
    EXPECT_FALSE(result.hasTargetsOnSide(true));
}

TEST_F(TargetQueries, TellHowFarTheRoadReachesBetweenItsSlopes) {
    const auto inner = result.innerPointExtents();
    ASSERT_TRUE(inner);
    EXPECT_EQ(inner->left, (CxGePoint2d{-4, -0.1}));
    EXPECT_EQ(inner->right, (CxGePoint2d{3.5, -0.1}));
    EXPECT_FALSE(RvcRoadwayStateData().innerPointExtents());
    EXPECT_EQ(result.subassemblyIdsByExtents(), (CxDbObjectIdArray{leftSlope, leftLane, rightLane, rightSlope}));
}
