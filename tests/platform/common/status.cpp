/*
 * A status with a name gives that name, one without gives its number.
 */
#include "platform/common/status.h"

#include <gtest/gtest.h>

TEST(ErrorStatus, TextNamesTheStatusOrItsNumber) {
    EXPECT_STREQ(Crvx::errorStatusText(Crvx::eWrongClass), "eWrongClass");
    EXPECT_STREQ(Crvx::errorStatusText(static_cast<Crvx::ErrorStatus>(77)), "status 77");
}
