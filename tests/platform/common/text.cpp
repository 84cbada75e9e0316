/*
 * Checks the filling of patterns, which must not depend on the host's language, and the comparing,
 * changing and listing of texts.
 */
#include "platform/common/text.h"

#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <unistd.h>

TEST(FormatText, FillsPatterns) {
    EXPECT_EQ(formatText("%s has %d of %ld", std::string("Road"), 3, int64_t{1} << 40), "Road has 3 of 1099511627776");
    // 1.005 is held as slightly less, hence 1.00.
    EXPECT_EQ(formatText("%.2f|%8.3lf|%g", 1.005, 2.5, 7), "1.00|   2.500|7");
    // Numbered conversions do not count: the plain one still takes the first argument.
    EXPECT_EQ(formatText("%3$s %1$s %s", "a", "b", "c"), "c a a");
    EXPECT_EQ(formatText("%08x %x %u", int32_t(0x80040005), int16_t{-1}, uint8_t{200}), "80040005 ffff 200");
    // Widths count letters, not bytes: ä has two bytes and still gets three blanks.
    EXPECT_EQ(formatText("%-4s|%4s|%.1s", "ä", "ö", "üß"), "ä   |   ö|ü");
    EXPECT_EQ(formatText("%s %d", 1.5, "text"), "1.5 text");
}

TEST(FormatText, ArgumentsAreNoPatternsAndMissingOnesLeaveTheConversion) {
    // What was filled in is not read as a pattern again. With two arguments for three conversions,
    // %d stays.
    EXPECT_EQ(formatText("%s %s %d%%", "100%s", "%n"), "100%s %n %d%");
    EXPECT_EQ(formatText("%n 5% %", 1), "%n 5% %");
    EXPECT_EQ(formatText("%999999999d %9$s", 1), "%999999999d %9$s");
}

TEST(FormatText, NumbersHaveAPointInEveryLanguageOfTheHost) {
    const ScratchFolder folder;
    const std::string rules = "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n";
    const std::string source = folder.write("rules", rules).text(), language = folder.path() / "comma";
    std::system(("localedef -c -i " + source + " " + language + " 2>/dev/null").c_str());
    const auto writeNumbers = [&] { // in a process of its own, as the language stays
        setenv("LOCPATH", folder.path().c_str(), 1);
        // The child answers on stderr, which is what EXPECT_EXIT matches. If the language cannot
        // be set, it writes nothing and the test fails.
        std::fputs(std::setlocale(LC_NUMERIC, "comma") ? formatText("%.3f %g", 3.889, 0.5).c_str() : "", stderr);
        _exit(0);
    };
    EXPECT_EXIT(writeNumbers(), testing::ExitedWithCode(0), "3\\.889 0\\.5");
}

TEST(Texts, LetterCaseWorksInEveryAlphabet) {
    // The final ς and Σ count as the same letter.
    EXPECT_TRUE(sameText("Straße ÄÖÜ Дорога Οδός", "STRAßE äöü дОРОГА ΟΔΌΣ"));
    EXPECT_FALSE(sameText("Road", "Roads"));
    EXPECT_FALSE(sameText("Lane", "Land"));
    EXPECT_EQ(lowerCase("ÄB Д"), "äb д");
    EXPECT_EQ(upperCase("äb д"), "ÄB Д");
}

TEST(Texts, ListsOfNames) {
    std::vector<std::string> codes;
    EXPECT_TRUE(addOnce(codes, "Top"));
    // Letter case counts here, unlike in sameText().
    EXPECT_TRUE(addOnce(codes, "top"));
    EXPECT_FALSE(addOnce(codes, "Top"));
    EXPECT_EQ(join(codes), "Top, top");
    EXPECT_EQ(textAt(codes, 1), "top");
    EXPECT_THROW(textAt(codes, 2), std::invalid_argument);
}
