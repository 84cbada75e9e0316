/*
 * Checks that equal stretches of bytes are kept once, even when an insertion shifts them.
 */
#include "platform/common/repeated_bytes.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

TEST(RepeatedBytes, StandInMemoryOnceBehindAnInsertionToo) {
    std::mt19937 random;
    std::string run(100000, 0);
    for (char& byte : run)
        byte = static_cast<char>(random());
    RepeatedBytes kept;
    const BytePieces before = kept.keep(run);
    run.insert(50000, "new");
    const BytePieces after = kept.keep(run);
    EXPECT_EQ(RepeatedBytes::join(after), run);

    // The pieces are pointers, so shared ones count once in this set.
    std::set all(before.begin(), before.end());
    all.insert(after.begin(), after.end());
    EXPECT_GT(before.size(), 50u);
    EXPECT_LE(all.size(), before.size() + 3);
    // The zeros give 781 whole pieces of 128 bytes, all of them the same one, which has one more
    // owner.
    EXPECT_EQ(kept.keep(std::string(100000, 0)).front().use_count(), 100000 / 128 + 1) << "in one run as well";
}
