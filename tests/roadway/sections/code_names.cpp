/*
 * Tests the reading of a comma-separated table that pairs working code names with stored ones, in
 * both directions and from several text encodings.
 */
#include "roadway/sections/code_names.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

TEST(CodeNameTable, TakesTheLinesThatNameACode) {
    const CodeNameTable table = CodeNameTable::parse("number,working,stored\r\n"
                                                     "1,Crown,KRONE\r\n"
                                                     " 2 , Lane ,SPUR,first,second\r\n"
                                                     "3,,Ditch,,GRABEN\r\n"
                                                     "4\n5,\n6,Curb\n,,\n" // no stored name: these wipe nothing
                                                     "7,Axis,KRONE\n");
    const std::unordered_map<std::string, std::string> stored{
        {"Crown", "KRONE"}, {" Lane ", "SPUR"}, {"Ditch", "GRABEN"}, {"Axis", "KRONE"}};
    EXPECT_EQ(table.stored, stored);
    // Crown and Axis share KRONE; the way back keeps the first.
    EXPECT_EQ(table.working.at("KRONE"), "Crown");
}

TEST(CodeNameTable, ReadsEachEncodingByItsMark) {
    // Without a mark the bytes are single-byte text; then follow UTF-8 and both orders of UTF-16.
    // The literals are split so that the digit 1 does not join the escape before it, and sv keeps
    // the zero bytes.
    const std::string_view files[] = {
        "1,Bord\xFCr,B"sv,
        "\xEF\xBB\xBF"
        "1,Bord\xC3\xBCr,B"sv,
        "\xFF\xFE"
        "1\0,\0B\0o\0r\0d\0\xFC\0r\0,\0B\0"sv,
        "\xFE\xFF"
        "\0"
        "1\0,\0B\0o\0r\0d\0\xFC\0r\0,\0B"sv,
    };
    for (const std::string_view file : files)
        EXPECT_EQ(CodeNameTable::parse(file).working.at("B"), "Bord\xC3\xBCr");
    // UTF-32 is not read and gives an empty table.
    EXPECT_TRUE(CodeNameTable::parse("\0\0\xFE\xFF\0\0\0"
                                     "1"sv)
                    .stored.empty());
}
