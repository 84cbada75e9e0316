#include "platform/common/reset.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

/// Resets the platform after each test: every test finds it as the program started it. Settings of the user are kept
/// aside, where neither he nor tests that run at the same time find them.
class ResetAfterEachTest : public testing::EmptyTestEventListener {
    void OnTestProgramStart(const testing::UnitTest&) override {
        setenv("XDG_CONFIG_HOME", settings_.emplace().path().c_str(), 1);
        resetPlatform();
    }
    void OnTestEnd(const testing::TestInfo&) override { resetPlatform(); }
    void OnTestProgramEnd(const testing::UnitTest&) override { settings_.reset(); }

    std::optional<ScratchFolder> settings_;
};

[[maybe_unused]] const bool listening =
    (testing::UnitTest::GetInstance()->listeners().Append(new ResetAfterEachTest), true);

} // namespace
