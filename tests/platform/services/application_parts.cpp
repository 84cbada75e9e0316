/*
 * Exercises parts that take effect only while their application or module is active. The extension
 * managers are constructed before their classes are registered, and take hold once their
 * application is announced after that. Drag scopes reach a module's reactor between the start and
 * stop messages given to its dispatch.
 */
#include "platform/services/application_parts.h"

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
    // Both managers offer an Opening for Door, and the one constructed first wins.
    EXPECT_TRUE(dynamic_cast<OpensWide*>(door->extension(protocol)));
    withdrawApplication("Doors");
    withdrawApplication("Doors");
    EXPECT_EQ(door->extension(protocol), nullptr);
}

struct DragCounter : RvcEdInputContextReactor {
    int begun = 0, ended = 0;
    void beginDragSequence() override { ++begun; }
    void endDragSequence() override { ++ended; }
};
struct Dragged : RvcAppDbx {
    Dragged() : RvcAppDbx("RvcDragged130", "RvcDragged") {}
    // Mutable because the const accessor hands out a pointer through which the counts change.
    mutable DragCounter drags;
    RvcEdInputContextReactor* inputContextReactor() const override { return &drags; }
};

TEST(BaseApplication, ModulesHearOfDragsWhileTheirServicesRun) {
    Dragged module;
    { const DragScope unheard; }
    module.dispatch(HostMessage::startServices, nullptr);
    {
        // Overlapping scopes count as one drag: it begins with the first and ends when both are
        // gone.
        const DragScope drag, sameDrag;
        EXPECT_EQ(module.drags.begun, 1);
        EXPECT_EQ(module.drags.ended, 0);
    }
    module.dispatch(HostMessage::stopServices, nullptr);
    { const DragScope unheard; }
    EXPECT_EQ(module.drags.begun, 1);
    EXPECT_EQ(module.drags.ended, 1);
}

} // namespace
