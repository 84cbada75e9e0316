#include "platform/host/db/hatch.h"

#include "platform/host/gi/picture.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// The hatch of a square with a hole that leaves two units all around.
struct Frame : HatchEntity {
    Frame() {
        loops = {{true, {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}, {}},
                 {false, {{2, 2}, {8, 2}, {8, 8}, {2, 8}}, {}}};
        origin = {0, 5};
        spacing = 2;
        scale = 2;
    }
};

} // namespace

TEST(Hatch, LinesEndAtTheLoops) {
    Frame hatch;
    hatch.elevation = 7;
    ASSERT_EQ(hatch.evaluate(), Crvx::eOk);
    const Picture picture = drawOne(hatch);
    ASSERT_EQ(picture.size(), 4u); // the hole parts the one in the middle
    for (const auto& line : picture) {
        const double y = line.points[0].y, length = line.points[0].distanceTo(line.points[1]);
        EXPECT_EQ(line.points[0].z, 7);
        EXPECT_NEAR(length, y == 5 ? 2 : 10, 1e-12) << y;
    }
}

TEST(Hatch, SolidOnesFillTheirLoops) {
    Frame hatch;
    hatch.patternName = "Solid";
    ASSERT_EQ(hatch.evaluate(), Crvx::eOk);
    const Picture picture = drawOne(hatch);
    ASSERT_EQ(picture.size(), 1u);
    EXPECT_EQ(picture[0].kind, Primitive::Kind::fill);
    EXPECT_EQ(picture[0].faces, (std::vector<int32_t>{5, 5}));
}

TEST(Hatch, FailuresDrawNothing) {
    Frame hatch;
    ASSERT_EQ(hatch.evaluate(), Crvx::eOk);
    for (const double spacing : {0.0, -1.0, 1e-9, std::nan("")}) {
        hatch.spacing = spacing;
        EXPECT_EQ(hatch.evaluate(), Crvx::eHatchFailed) << spacing;
        EXPECT_TRUE(drawOne(hatch).empty());
    }
    hatch.loops = {{true, {{0, 0}, {1, 1}}, {}}};
    EXPECT_EQ(hatch.evaluate(), Crvx::eInvalidInput);
}
