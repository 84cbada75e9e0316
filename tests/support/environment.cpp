#include "platform/common/reset.h"

#include <gtest/gtest.h>

namespace {

/// Resets the platform after each test: every test finds it as the program started it.
class ResetAfterEachTest : public testing::EmptyTestEventListener {
    void OnTestProgramStart(const testing::UnitTest&) override { resetPlatform(); }
    void OnTestEnd(const testing::TestInfo&) override { resetPlatform(); }
};

[[maybe_unused]] const bool listening =
    (testing::UnitTest::GetInstance()->listeners().Append(new ResetAfterEachTest), true);

} // namespace
