// Counters of what a rebuild did, for tests and timing only: nothing may depend on them.
#pragma once

#include <cstdint>

enum class UsageGroup { rebuild, baselines, changes, sections, paths };

/// Adds to a counter. Counters are numbered from 0 to 127; other numbers are not counted.
void countUsage(UsageGroup group, int counter, int64_t amount = 1);
/// What a counter has counted since the start of the process.
int64_t usageOf(UsageGroup group, int counter);
