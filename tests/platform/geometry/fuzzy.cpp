#include "platform/geometry/fuzzy.h"

#include <gtest/gtest.h>

using namespace RvcGeUtils;

TEST(Fuzzy, ExactlyOneOfLessEqualAndGreaterHolds) {
    constexpr double most = std::numeric_limits<double>::max(), endless = std::numeric_limits<double>::infinity();
    const struct {
        double a, b, tolerance;
        int order;
    } cases[] = {{100.00009, 100, 0.0001, 0}, {100.00011, 100, 0.0001, 1}, {99.99989, 100, 0.0001, -1},
                 {0.3, 0.1 + 0.2, 0, -1},     {0.25, 0.5, 0.25, 0},        {-most, most, 0.0001, -1},
                 {most, most, 0.0001, 0},     {endless, endless, 1, 0},    {4e6, 4e6 + 1e-9, 1e-10, -1}};
    for (const auto& [a, b, tolerance, order] : cases) {
        SCOPED_TRACE(testing::Message() << a << " and " << b);
        EXPECT_EQ(fuzzyEqual(a, b, tolerance), order == 0);
        EXPECT_EQ(fuzzyLessThan(a, b, tolerance), order < 0);
        EXPECT_EQ(fuzzyGreaterThan(a, b, tolerance), order > 0);
        EXPECT_EQ(fuzzyLessThanEq(a, b, tolerance), order <= 0);
        EXPECT_EQ(fuzzyGreaterThanEq(a, b, tolerance), order >= 0);
    }
    EXPECT_FALSE(fuzzyEqual(std::nan(""), std::nan(""), 1));
}

TEST(Fuzzy, AnglesStayBelowAFullTurn) {
    constexpr double turn = 2 * std::numbers::pi;
    EXPECT_NEAR(normalizeAngle(-1), turn - 1, 1e-15);
    EXPECT_NEAR(normalizeAngle(3 * turn + 1), 1, 1e-14);
    EXPECT_EQ(normalizeAngle(-1e-20), 0);
    EXPECT_EQ(normalizeAngle(turn), 0);
}
