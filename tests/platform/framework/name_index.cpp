/*
 * Checks lookup by name: case is ignored and the first entry wins, but "ß" and "SS" remain
 * different, so "strasse" finds the second entry.
 */
#include "platform/framework/name_index.h"

#include <gtest/gtest.h>

TEST(NameIndex, FindsTheFirstOfEqualNamesWhateverTheCase) {
    NameIndex names;
    names.add("Straße", CxDbObjectId(1));
    names.add("STRASSE", CxDbObjectId(2));
    names.add("Main Road", CxDbObjectId(3));
    names.add("main road", CxDbObjectId(4));
    EXPECT_EQ(names.find("MAIN ROAD"), CxDbObjectId(3));
    EXPECT_EQ(names.find("strasse"), CxDbObjectId(2));
    EXPECT_TRUE(names.find("Side Road").isNull());
}
