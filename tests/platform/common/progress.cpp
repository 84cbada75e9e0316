/*
 * Records what the display is told while tasks nest: a task shows itself at its start and,
 * complete, at its end.
 */
#include "platform/common/progress.h"

#include <gtest/gtest.h>

TEST(Progress, StatusGoesToTheTaskBegunLast) {
    std::string shown;
    RvcProgress::setDisplay([&](const std::string& title, size_t k, size_t count) {
        shown += title + std::to_string(k) + "/" + std::to_string(count) + " ";
    });
    RvcProgress::setProgressStatus(1);
    {
        const RvcProgress outer("a", 2);
        RvcProgress::setProgressStatus(1);
        { const RvcProgress inner("b", 1); }
        RvcProgress::setProgressStatus(2);
    }
    RvcProgress::setProgressStatus(1);
    // The display refers to shown, so it must go before shown does.
    RvcProgress::setDisplay(nullptr);
    EXPECT_EQ(shown, "a0/2 a1/2 b0/1 b1/1 a2/2 a2/2 ");
}
