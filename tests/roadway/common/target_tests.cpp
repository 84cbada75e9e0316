#include "roadway/common/target_tests.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "roadway/module/host_program.h"
#include "tests/support/road_lines.h"

#include <gtest/gtest.h>

namespace {

/// Targets around a road to the east from the origin, 100 long.
struct TargetTests : testing::Test {
    const LoadedModule module;
    CxDbDatabase drawing;
    const CxDbObjectId road = alignment(0, 0, 100);

    /// Adds a straight alignment, which runs to the east unless a direction is given.
    CxDbObjectId alignment(double x, double y, double length, double direction = 0) {
        return addStraight(drawing, {x, y}, length, direction);
    }
};

} // namespace

TEST_F(TargetTests, KnowTheSideOfARoad) {
    const struct {
        CxDbObjectId target;
        AlignmentSide side;
    } cases[] = {
        {road, AlignmentSide::bothSides},
        {alignment(20, 5, 10), AlignmentSide::left},
        {alignment(20, -5, 10), AlignmentSide::right},
        {alignment(130, 3, 10), AlignmentSide::left},
        {alignment(50, -5, 10, 1.5707963267948966), AlignmentSide::bothSides},  // crosses it
        {alignment(130, -5, 10, 1.5707963267948966), AlignmentSide::bothSides}, // crosses its extension
    };
    for (const auto& [target, side] : cases)
        EXPECT_EQ(classifyTargetSides(std::vector{TesObjectReference(target)}, road).at(target), side);
    const CxDbObjectId line = drawing.add(std::make_unique<CxDb3dPolyline>())->objectId();
    EXPECT_TRUE(classifyTargetSides(std::vector{TesObjectReference(line)}, road).empty());
}

TEST_F(TargetTests, KnowWhatIsWithinReach) {
    const TesObjectReference beside(alignment(20, -6, 10));
    const std::vector<double> near{0, 25}, far{0, 50};
    EXPECT_TRUE(isTargetWithinReach(beside, road, near, 0, 6));
    EXPECT_FALSE(isTargetWithinReach(beside, road, near, 0, 5.9));
    EXPECT_TRUE(isTargetWithinReach(beside, road, near, 2, 4)) << "seen from 2 to the right";
    EXPECT_FALSE(isTargetWithinReach(beside, road, far, 0, 6));
    EXPECT_TRUE(isTargetWithinReach(TesObjectReference(alignment(60, -5, 10, 1.5707963267948966)), road, far, 0, 1));
    EXPECT_EQ(targetObjectKey(beside), "|Object-" + beside.id().handle().getIntoAsciiBuffer());
    EXPECT_EQ(targetObjectKey({}), "");
}
