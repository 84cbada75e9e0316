/*
 * Text is taken by attributes with either of two text ids, while a distance attribute answers with
 * status 1000002 and keeps its 2.5.
 */
#include "roadway/common/attribute_text.h"

#include <gtest/gtest.h>

TEST(AttributeText, OnlyTextAttributesTakeIt) {
    for (const uint32_t textId : {0x04000001u, 0x18000001u}) {
        RvcAttribute text(textId, "old");
        EXPECT_EQ(setAttributeString(text, "new"), Crvx::eOk);
        EXPECT_EQ(text.get<std::string>(), "new");
    }
    RvcAttribute distance(0x02000001, 2.5);
    EXPECT_EQ(setAttributeString(distance, "new"), 1000002);
    EXPECT_EQ(distance.get<double>(), 2.5);
}
