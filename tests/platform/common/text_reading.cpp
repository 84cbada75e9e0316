/*
 * Checks the text helpers: name order, splitting, number parsing and the four text encodings. Each
 * test calls the functions directly with literal input and shares no state. Most of the inputs are
 * malformed or borderline, so the expected values spell out what happens to bad quotes, overflow
 * and damaged bytes.
 */
#include "platform/common/text_reading.h"

#include <gtest/gtest.h>

using namespace RvcWin32Utils;
using Fields = std::vector<std::string>;

TEST(Text, FileNamesSortLogically) {
    // Digits compare as numbers, so 2 stands before 10. Case and ß against ss make no difference,
    // but leading zeros do: 007 goes before 8 and also before a plain 7.
    const Fields sorted{"road 2.xml", "Road 10.xml", "road 10a.xml", "Road a.xml",
                        "Straße 007", "Straße 7",    "Straße 8"};
    for (size_t i = 0; i + 1 < sorted.size(); ++i) {
        EXPECT_TRUE(logicalLess(sorted[i], sorted[i + 1])) << sorted[i];
        EXPECT_FALSE(logicalLess(sorted[i + 1], sorted[i])) << sorted[i];
    }
    EXPECT_FALSE(logicalLess("Road", "Road"));
}

TEST(Text, SplitsLines) {
    // split drops empty pieces, while splitCsv below keeps them, because there an empty field
    // still holds a column.
    EXPECT_EQ(split("%A%\\b%%", '%'), (Fields{"A", "\\b"}));
    EXPECT_EQ(splitCsv("a,,b\r"), (Fields{"a", "", "b"}));
    EXPECT_EQ(splitCsv(""), (Fields{""}));
    EXPECT_EQ(splitCsv("a,"), (Fields{"a", ""}));
    // Inside a quoted field, a quote that no comma, line end or second quote follows is plain
    // text, so "5" wide" keeps its inch mark.
    EXPECT_EQ(splitCsv(R"("a,b","say ""hi""","5" wide",""x")"), (Fields{"a,b", "say \"hi\"", "5\" wide", "\"x"}));
    EXPECT_EQ(splitCsv(R"("so """,","",1","")"), (Fields{"so \"", ",\",1", ""}));
    EXPECT_EQ(splitCsv(R"("5"")"), (Fields{"5\""}));
    EXPECT_EQ(splitCsv(R"(a,"open)"), std::nullopt);
    std::string pairs;
    // Each field ends like "5"" above, where the pair could also be an escaped quote. The last
    // comma leaves an empty field, hence 200,001.
    for (int i = 0; i < 200'000; ++i)
        pairs += R"("a"",)";
    EXPECT_EQ(splitCsv(pairs)->size(), 200'001u) << "takes no longer for each field than for the first";
    EXPECT_EQ(normalised(" \" Version\t  1.0 ' "), "Version 1.0");
}

TEST(Text, ReadsNumbers) {
    EXPECT_EQ(toInteger("0042"), 42);
    for (const char* text : {"", "-1", "+1", " 1", "1a", "4294967296"})
        EXPECT_FALSE(toInteger(text)) << text;
    EXPECT_EQ(leadingInteger("  -12.7 m"), -12);
    EXPECT_EQ(leadingInteger("99999999999"), 2147483647);
    EXPECT_EQ(leadingInteger("x1"), 0);
    EXPECT_EQ(leadingNumber(" +1.5e1 m"), 15);
    EXPECT_EQ(leadingNumber("nan"), 0);
}

TEST(Text, EncodingsReadBack) {
    const std::string text = "Höhe 5 € 😀\n";
    for (const auto encoding : {TextEncoding::ansi, TextEncoding::utf8, TextEncoding::utf16le, TextEncoding::utf16be})
        EXPECT_EQ(decode(encode(text, encoding, true), encoding, true), text);
    // The third argument writes what the code page lacks as \U+ escapes instead of a question
    // mark; the fourth turns \n into \r\n.
    EXPECT_EQ(encode("ö€Д\n", TextEncoding::ansi, true, true), "\xF6\x80\\U+0414\r\n");
    EXPECT_EQ(encode("ö€Д", TextEncoding::ansi), "\xF6\x80?");
    EXPECT_EQ(encode("A\n", TextEncoding::utf16be, false, true), std::string("\0A\0\r\0\n", 6));
    EXPECT_EQ(encode(text, TextEncoding(5)) + decode("a", TextEncoding(6)), "");
}

TEST(Text, DamagedBytesBecomeReplacementCharacters) {
    EXPECT_EQ(decode("a\xC3(\xED\xA0\x80", TextEncoding::utf8), "a\uFFFD(\uFFFD\uFFFD\uFFFD");
    // The first two bytes are the high surrogate D83D without its partner, the third is half a
    // code unit. Each gives one replacement character.
    EXPECT_EQ(decode(std::string_view("\x3D\xD8x", 3), TextEncoding::utf16le), "\uFFFD\uFFFD");
    EXPECT_EQ(decode("\\u+0041\\U+00G1\\M+12345\\U+00", TextEncoding::ansi, true), "A\\U+00G1\\M+12345\\U+00");
}
