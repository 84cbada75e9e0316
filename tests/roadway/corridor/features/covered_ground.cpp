#include "roadway/corridor/features/covered_ground.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// Adds a road of 10 m width that runs 100 m from a place, turning evenly all the way.
void addRoad(CoveredGround& ground, CxGePoint2d from, double angle, double turn) {
    for (int i = 0; i <= 10; ++i, angle += turn / 10) {
        const PlanVector ahead{std::cos(angle), std::sin(angle)}, right{ahead.y, -ahead.x};
        for (const double offset : {-2.5, 2.5})
            ground.addPlace(from + right * offset);
        ground.endSection(from - right * 5, from + right * 5);
        from = from + ahead * 10;
    }
    ground.endRoad();
}

} // namespace

TEST(CoveredGround, IsCoveredTwiceWhereRoadsCrossAndNotWhereTheyMeet) {
    struct Case {
        CxGePoint2d start;
        double angle;
        bool crosses;
    };
    for (const auto& [start, angle, crosses] : {Case{{50, -50}, 1.5, true},    // across the other road
                                                Case{{50, 5.5}, 1.5, false},   // from its edge on
                                                Case{{0, 10.1}, 0, false},     // beside it
                                                Case{{0, 7}, 0, true},         // and too near
                                                Case{{100.1, 0}, 0, false}}) { // behind it
        CoveredGround ground;
        addRoad(ground, {0, 0}, 0, 0);
        ASSERT_FALSE(ground.isAnyTwice());
        addRoad(ground, start, angle, 0);
        EXPECT_EQ(ground.isAnyTwice(), crosses) << start.x << ", " << start.y;
    }
    CoveredGround loop;
    addRoad(loop, {0, 0}, 0, 3);
    EXPECT_FALSE(loop.isAnyTwice());
    addRoad(loop, {200, 0}, 0, 8);
    EXPECT_TRUE(loop.isAnyTwice()) << "it comes back over itself";
}
