#include "platform/geometry/box_clip.h"

#include "platform/geometry/polygon.h"

#include <gtest/gtest.h>

constexpr PlanBox window{{-5, 0}, {5, 4}};

TEST(BoxClip, LeavesThePartOfASegmentThatIsSeen) {
    using Ends = std::pair<CxGePoint3d, CxGePoint3d>;
    const struct {
        Ends segment;
        std::optional<Ends> seen;
    } cases[] = {{{{-10, 1, 0}, {10, 3, 20}}, Ends{{-5, 1.5, 5}, {5, 2.5, 15}}},
                 {{{1, 1, 0}, {2, 2, 0}}, Ends{{1, 1, 0}, {2, 2, 0}}},
                 {{{3, -2, 0}, {3, 9, 0}}, Ends{{3, 0, 0}, {3, 4, 0}}},
                 {{{5, 4, 0}, {9, 4, 0}}, Ends{{5, 4, 0}, {5, 4, 0}}},
                 {{{6, 1, 0}, {6, 3, 0}}, {}},
                 {{{4, 6, 0}, {8, 2, 0}}, {}}}; // passes a corner
    for (const auto& [segment, seen] : cases) {
        const auto clipped = RvcGeUtils::clipSegment(window, segment.first, segment.second);
        ASSERT_EQ(clipped.has_value(), seen.has_value()) << segment.first.x;
        if (!seen) continue;
        EXPECT_LT(clipped->first.distanceTo(seen->first), 1e-9) << segment.first.x;
        EXPECT_LT(clipped->second.distanceTo(seen->second), 1e-9) << segment.first.x;
    }
}

TEST(BoxClip, KeepsTheCornersOfTheBoxInAreas) {
    const auto areaOf = [](const CxGePoint3dArray& polygon) {
        return RvcGeUtils::polygonArea(RvcGeUtils::clipArea(window, polygon), true);
    };
    EXPECT_NEAR(areaOf({{0, 2, 0}, {8, 2, 0}, {8, 6, 0}, {0, 6, 0}}), 10, 1e-9);
    EXPECT_NEAR(areaOf({{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}}), 40, 1e-9);
    // Two teeth that hang together below the box
    EXPECT_NEAR(
        areaOf({{-4, 2, 0}, {-4, -1, 0}, {4, -1, 0}, {4, 2, 0}, {3, 2, 0}, {3, -0.5, 0}, {-3, -0.5, 0}, {-3, 2, 0}}), 4,
        1e-9);
    EXPECT_TRUE(RvcGeUtils::clipArea(window, CxGePoint3dArray{{6, 1, 0}, {8, 1, 0}, {8, 3, 0}}).empty());
}
