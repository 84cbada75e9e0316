/*
 * Tests the conversion between units and the writing of numbers as text. A number is left alone
 * when its two units do not measure the same; a format decides on scale, rounding, sign and
 * station delimiter.
 */
#include "platform/settings/units.h"

#include <gtest/gtest.h>

#include <limits>

TEST(Units, ConvertOnlyWhatMeasuresTheSame) {
    EXPECT_DOUBLE_EQ(convertUnits(200, unit::foot, unit::metre), 60.96);
    EXPECT_DOUBLE_EQ(convertUnits(1, unit::acre, unit::squareYard), 4840);
    EXPECT_DOUBLE_EQ(convertUnits(27, unit::cubicFoot, unit::cubicYard), 1);
    // A length cannot become an area, so the 5 comes back unchanged, as it does for the unit 0.
    EXPECT_EQ(convertUnits(5, unit::foot, unit::squareMetre), 5);
    EXPECT_EQ(convertUnits(5, unit::foot, 0), 5);
}

TEST(Units, FormatsByKindAndSettings) {
    using enum ValueKind;
    using F = ValueFormat;
    // Several rows pin down the order of steps. Rounding comes before a station is split, so
    // 999.999 becomes 1000.00 and then 1+000.00. The sign is decided after rounding, so -0.0004
    // has none. As a double 0.29 * 100 is slightly below 29, yet must not be cut to 0.28. A slope
    // is multiplied by 100 for its percent sign, whereas withPercentSign just appends one. The
    // minimum width of 7 counts the delimiter, as in 000+012.
    const struct {
        double value;
        ValueFormat format;
        const char* text;
    } cases[] = {
        {3.6, {}, "3.600"},
        {-0.0004, {}, "0.000"},
        {1.005, {.precision = 2}, "1.01"}, // below the half as a double
        {104.9125 - 2e-11, {}, "104.913"}, // the same, computed from far coordinates
        {0.29, {.precision = 2, .rounding = F::towardsZero}, "0.29"},
        {-1.001, {.precision = 2, .rounding = F::awayFromZero}, "-1.01"},
        {-2, {.precision = 0, .sign = F::brackets}, "(2)"},
        {2, {.precision = 0, .sign = F::alwaysSigned}, "+2"},
        {1, {.scale = 1 / 0.3048, .precision = 2}, "3.28"},
        {-0.02, {.kind = slope, .precision = 2}, "-2.00%"},
        {2.5, {.kind = percentSlope, .precision = 1}, "2.5%"},
        {0.02, {.kind = slope, .number = F::plain}, "0.020"},
        {0.3, {.kind = slope, .precision = 1, .number = F::withPercentSign}, "0.3%"},
        {6, {.kind = ratio}, "6:1"},
        {2.5, {.kind = ratio}, "2.5:1"},
        {10, {.kind = ratio, .precision = 0}, "10:1"},
        {1234.567, {.kind = station, .precision = 2}, "1+234.57"},
        {999.999, {.kind = station, .precision = 2}, "1+000.00"},
        {-12.5, {.kind = station, .precision = 2}, "-0+012.50"},
        {1234,
         {.kind = station, .precision = 2, .delimiterPosition = F::twoDigits, .dropDecimals = F::dropped},
         "12+34"},
        {-1234, {.kind = station, .precision = 0, .delimiter = F::automatic}, "1-234"},
        {1234, {.kind = station, .precision = 1, .stationFormat = F::decimalStation}, "1234.0"},
        {12, {.kind = station, .precision = 0, .minimumWidth = 7}, "000+012"},
        {std::numeric_limits<double>::max(), {.precision = 0}, nullptr},
    };
    for (const auto& each : cases) {
        const std::string text = formatValue(each.value, each.format);
        // Without an expected text just the length counts: the largest double, about 1.8e308, has
        // 309 digits.
        if (each.text)
            EXPECT_EQ(text, each.text);
        else
            EXPECT_EQ(text.size(), 309u);
    }
}
