#include "roadway/intersection/quadrants.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

constexpr double degree = std::numbers::pi / 180;
using enum IntersectionType;

PlanVector towards(double degrees) { return {std::cos(degrees * degree), std::sin(degrees * degree)}; }

const CxDbObjectId mainRoad(1, CxDbHandle{1}), sideRoad(1, CxDbHandle{2});

/// Adds a road that leaves in one direction and, unless it ends here, in the opposite one.
void addRoad(std::vector<RvcRoadArm>& arms, CxDbObjectId id, double degrees, bool isForward = true, bool ends = false) {
    arms.push_back({id, towards(degrees), isForward});
    if (!ends) arms.push_back({id, towards(degrees + 180), !isForward});
}

std::vector<int32_t> positionsOf(const std::vector<JunctionCorner>& corners) {
    std::vector<int32_t> positions;
    for (const JunctionCorner& corner : corners)
        positions.push_back(corner.position);
    return positions;
}

} // namespace

TEST(Quadrants, GoClockwiseFromTheNorthEast) {
    std::vector<RvcRoadArm> arms;
    addRoad(arms, mainRoad, 0);
    addRoad(arms, sideRoad, 90);
    EXPECT_EQ(positionsOf(cornersBetween(arms, trafficOnTheRight)), (std::vector<int32_t>{2, 4, 3, 1}));
    EXPECT_EQ(positionsOf(cornersBetween(arms, trafficOnTheLeft)), (std::vector<int32_t>{242, 244, 243, 241}));

    std::vector<RvcRoadArm> tee;
    addRoad(tee, mainRoad, 0);
    addRoad(tee, sideRoad, -90, false, true);
    const auto corners = cornersBetween(tee, trafficOnTheRight);
    EXPECT_EQ(positionsOf(corners), (std::vector<int32_t>{4, 3}));
    // In the south-east the curb return comes from the side road.
    EXPECT_EQ(tee[corners[0].incoming].alignmentId, sideRoad);
    EXPECT_EQ(tee[corners[0].outgoing].alignmentId, mainRoad);
    EXPECT_TRUE(tee[corners[0].outgoing].isForward);

    std::vector<RvcRoadArm> straight;
    addRoad(straight, mainRoad, 20);
    EXPECT_TRUE(cornersBetween(straight, trafficOnTheRight).empty());
}

/// Whatever the angle, the curb return of a corner joins the edges on the inside of that corner.
TEST(Quadrants, CurbReturnsJoinTheEdgesInTheirCorner) {
    for (const auto type : {trafficOnTheRight, trafficOnTheLeft})
        for (int main = 0; main < 360; main += 5)
            for (int crossing = 30; crossing <= 150; crossing += 5)
                for (const bool isForward : {true, false}) {
                    std::vector<RvcRoadArm> arms;
                    addRoad(arms, mainRoad, main);
                    addRoad(arms, sideRoad, main + crossing, isForward);
                    const auto corners = cornersBetween(arms, type);
                    ASSERT_EQ(corners.size(), 4u);
                    for (const JunctionCorner& corner : corners) {
                        const RvcRoadArm &in = arms[corner.incoming], &out = arms[corner.outgoing];
                        const auto liesRight = [](const RvcRoadArm& arm, const RvcRoadArm& other) {
                            const PlanVector ahead = arm.direction * (arm.isForward ? 1.0 : -1.0);
                            return ahead.cross(other.direction) < 0;
                        };
                        ASSERT_EQ(joinsRightEdge(type, true, in.isForward), liesRight(in, out))
                            << main << " " << crossing;
                        ASSERT_EQ(joinsRightEdge(type, false, out.isForward), liesRight(out, in));
                        ASSERT_NEAR(std::min(corner.angle, std::numbers::pi - corner.angle) / degree,
                                    std::min(crossing, 180 - crossing), 1e-9);
                        // The code names the corner that the axes of the quadrant agree with.
                        const auto orientation =
                            orientationOf(corner.position, in.direction * (in.isForward ? 1.0 : -1.0),
                                          out.direction * (out.isForward ? 1.0 : -1.0));
                        ASSERT_EQ(orientation.joinsRightIncoming, liesRight(in, out))
                            << main << " " << crossing << " " << corner.position;
                        ASSERT_EQ(orientation.joinsRightOutgoing, liesRight(out, in))
                            << main << " " << crossing << " " << corner.position;
                    }
                }
}
