#include "platform/common/shared_list.h"

#include <gtest/gtest.h>

#include <string>

using Texts = SharedList<std::string>;

TEST(SharedList, CopiesShareTheEntriesThatNobodyHasChanged) {
    const Texts before{"first", "second", "third"};
    Texts after = before;
    EXPECT_EQ(&std::as_const(after)[1], &before[1]);
    after[1] = "other";
    after.eraseIf([](const std::string& text) { return text == "third"; });
    EXPECT_EQ(after, (Texts{"first", "other"}));
    EXPECT_EQ(before, (Texts{"first", "second", "third"}));
    EXPECT_EQ(&std::as_const(after)[0], &before[0]);

    after.replace(1, 2, before);
    EXPECT_EQ(after, (Texts{"first", "first", "second", "third"}));
    EXPECT_EQ(&std::as_const(after)[2], &before[1]);
}
