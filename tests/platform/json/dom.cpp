/*
 * Checks the reading, writing and typed access of JSON values, where bad input gives null and a
 * wrong type gives the default, so callers can chain lookups without testing each one.
 */
#include "platform/json/dom.h"

#include <gtest/gtest.h>

TEST(Json, TextThatIsNoJsonIsNull) {
    // The cases include broken UTF-8, since \"(\" cannot follow the byte C3, and a million open
    // brackets, which must not exhaust the stack.
    for (const std::string& text : {std::string(), std::string("[1, 2"), std::string("{\"a\": 1} x"),
                                    std::string("{a: 1}"), std::string("\"\xC3(\""), std::string(1'000'000, '[')})
        EXPECT_TRUE(qjx::FromString(text).isNull()) << text.substr(0, 10);
    EXPECT_EQ(qjx::elements(qjx::FromString("[1]")).size(), 1u);
}

TEST(Json, WritesCompactAndPretty) {
    const qjx::Dom value{{"z", 2.0}, {"a", qjx::Array{1, "line\n"}}};
    // The keys keep the order in which they were given, and 2.0 keeps its decimal, so it stays
    // apart from an integer.
    EXPECT_EQ(qjx::ToJson(value, false), R"({"z":2.0,"a":[1,"line\n"]})");
    EXPECT_EQ(qjx::ToJson(value, true), "{\r\n\t\"z\": 2.0,\r\n\t\"a\": [\r\n\t\t1,\r\n\t\t\"line\\n\"\r\n\t]\r\n}");
    EXPECT_EQ(qjx::ToJson("a\xFF", false), "\"a\uFFFD\"");
}

TEST(Json, ReadersGiveTheDefaultForOtherTypes) {
    const qjx::Dom value = qjx::FromString(R"({"handle": 18446744073709551615, "half": 0.5, "text": "x", "on": true})");
    // The handle is 2^64 - 1, whose bits read as a signed 64-bit number give -1.
    EXPECT_EQ(qjx::asInt(qjx::member(value, "handle")), -1);
    EXPECT_EQ(qjx::asInt(qjx::member(value, "half"), 7), 7);
    EXPECT_EQ(qjx::asInt(qjx::member(value, "text"), 7), 7);
    EXPECT_EQ(qjx::asDouble(qjx::member(value, "half")), 0.5);
    EXPECT_EQ(qjx::asString(qjx::member(value, "half"), "none"), "none");
    EXPECT_TRUE(qjx::asBool(qjx::member(value, "on")));
    EXPECT_FALSE(qjx::asBool(qjx::member(value, "missing")));
    EXPECT_TRUE(qjx::member(qjx::member(value, "text"), "x").isNull());
}
