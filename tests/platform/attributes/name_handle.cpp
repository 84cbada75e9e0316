/*
 * Checks that a text and its handle lead to each other, with letter case counting.
 */
#include "platform/attributes/name_handle.h"

#include <gtest/gtest.h>

TEST(Names, EqualTextsHaveOneHandle) {
    const NameHandle road = nameHandle("Main Road");
    EXPECT_EQ(nameHandle(std::string("Main ") + "Road"), road);
    EXPECT_NE(nameHandle("main road"), road);
    // A reference, not a copy: it must outlast the thousand names added next.
    const std::string& text = nameText(road);
    for (int i = 0; i < 1000; ++i)
        nameHandle("Road " + std::to_string(i));
    EXPECT_EQ(text, "Main Road");
    EXPECT_FALSE(isFixedName(nameHandle("30")));
    EXPECT_EQ(nameText(nameHandle("")), "");
    EXPECT_EQ(nameText(30), "Standard") << "a fixed name";
    EXPECT_EQ(nameText(0xFFFFFFFF), "");
}
