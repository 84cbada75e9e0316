/*
 * Keeps a table of counters for the whole process, one row a group, all starting at 0. Adding and
 * reading find their place through the same helper, which answers null for a number outside the
 * row.
 */
#include "platform/common/usage.h"

#include <array>

static int64_t* counterAt(UsageGroup group, int counter) {
    static std::array<std::array<int64_t, 128>, 5> counters{};
    // `at` throws for a group beyond the five rows.
    auto& row = counters.at(static_cast<size_t>(group));
    return counter >= 0 && static_cast<size_t>(counter) < row.size() ? &row[static_cast<size_t>(counter)] : nullptr;
}

void countUsage(UsageGroup group, int counter, int64_t amount) {
    if (int64_t* count = counterAt(group, counter)) *count += amount;
}

int64_t usageOf(UsageGroup group, int counter) {
    const int64_t* count = counterAt(group, counter);
    return count ? *count : 0;
}
