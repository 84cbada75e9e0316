/*
 * Offers two extensions of one class for one protocol and checks when the class has one. Both
 * managers belong to the same application, so its announcement brings the extension and its
 * withdrawal takes it away.
 */
#include "platform/base/application.h"

#include <gtest/gtest.h>

namespace {

struct Door : CxRxObject {};
struct Opening : CxRxObject {};
struct OpensWide : Opening {};
struct OpensABit : Opening {};

TEST(BaseApplication, ExtensionsComeAndGoWithTheirApplication) {
    const RvcProtocolExtensionManagerT<Opening, OpensWide, Door> first("Doors");
    const RvcProtocolExtensionManagerT<Opening, OpensABit, Door> second("Doors");
    announceApplication("Doors"); // nothing to extend yet
    CxRxClass* door = registerClass({"Door", "CxRxObject"});
    const CxRxClass* protocol = registerClass({"Opening", "CxRxObject"});
    announceApplication("Windows");
    EXPECT_EQ(door->extension(protocol), nullptr);
    announceApplication("Doors");
    announceApplication("Doors");
    // Both want the same place: the one made first has it, and the repeated announcement changes
    // nothing.
    EXPECT_TRUE(dynamic_cast<OpensWide*>(door->extension(protocol)));
    withdrawApplication("Doors");
    withdrawApplication("Doors");
    EXPECT_EQ(door->extension(protocol), nullptr);
}

} // namespace
