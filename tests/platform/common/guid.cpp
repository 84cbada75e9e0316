/*
 * Checks how a GUID goes between its text and its 16 bytes, and which texts are refused.
 */
#include "platform/common/guid.h"

#include <gtest/gtest.h>

TEST(Guid, TextShowsTheFirstGroupsLittleEndian) {
    const auto guid = Guid::parse("{00112233-4455-6677-8899-aabbCCDDEEFF}");
    ASSERT_TRUE(guid);
    // The first three groups are numbers stored lowest byte first: 00112233 becomes 33 22 11 00.
    // The last two keep their order.
    EXPECT_EQ(guid->bytes, (std::array<uint8_t, 16>{0x33, 0x22, 0x11, 0x00, 0x55, 0x44, 0x77, 0x66, 0x88, 0x99, 0xAA,
                                                    0xBB, 0xCC, 0xDD, 0xEE, 0xFF}));
    EXPECT_EQ(guid->text(), "{00112233-4455-6677-8899-AABBCCDDEEFF}");
    EXPECT_EQ(guid->plainText(), "00112233-4455-6677-8899-aabbccddeeff");
}

TEST(Guid, ParsesOnlyTheFormInBraces) {
    // In order: nothing, no braces, a digit short, a G, a wrong separator, a blank in front.
    for (const char* text : {"", "00112233-4455-6677-8899-AABBCCDDEEFF", "{00112233-4455-6677-8899-AABBCCDDEEF}",
                             "{00112233-4455-6677-8899-AABBCCDDEEFG}", "{00112233+4455-6677-8899-AABBCCDDEEFF}",
                             " {00112233-4455-6677-8899-AABBCCDDEEFF}"})
        EXPECT_FALSE(Guid::parse(text)) << text;
}

TEST(Guid, CreatedOnesDiffer) {
    const Guid a = Guid::create(), b = Guid::create();
    EXPECT_NE(a, b);
    EXPECT_FALSE(a.isNull());
    EXPECT_EQ(Guid::parse(a.text()), a);
}
