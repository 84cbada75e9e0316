/*
 * Checks that the cache takes values only while a scope is open and drops them when the outermost
 * one ends.
 */
#include "platform/common/cache.h"

#include <gtest/gtest.h>

#include <string>

TEST(Cache, KeepsValuesUntilTheLastScopeEnds) {
    GenericRvcCache<double, std::string> cache;
    EXPECT_FALSE(cache.set(1.5, "outside"));
    EXPECT_FALSE(cache.contains(1.5));
    {
        const GenericRvcCache<double, std::string>::Scope rebuild(cache);
        {
            const GenericRvcCache<double, std::string>::Scope nested(cache);
            EXPECT_TRUE(cache.set(1.5, "first"));
            EXPECT_TRUE(cache.set(1.5, "second"));
        }
        // The inner scope has ended, but rebuild still keeps the values; the later one has
        // replaced the first.
        EXPECT_EQ(cache.at(1.5), "second");
        EXPECT_THROW(cache.at(1.5000001), std::out_of_range);
    }
    EXPECT_FALSE(cache.isActive());
    EXPECT_FALSE(cache.contains(1.5));
}
