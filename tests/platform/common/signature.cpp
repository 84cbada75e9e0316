/*
 * Compares an empty signature and one of mixed values with fixed numbers, so that a change in how
 * these are mixed in shows up.
 */
#include "platform/common/signature.h"

#include <gtest/gtest.h>

#include <array>

// Drawings hold such numbers: these may never change.
TEST(Signature, StaysTheSameForever) {
    EXPECT_EQ(RvcSignature().value(), 0xa8c7f832281a39c5);

    RvcSignature signature(RvcSignature::forSurfaces);
    signature.add("Köß");
    signature.add(-7);
    signature.add(0.1);
    signature.add(std::array<CxGePoint3d, 2>{{{1, 2, 3}, {4, 5, -0.0}}});
    EXPECT_EQ(signature.value(), 0x39db5a2119b6187d);
}
