/*
 * Registers small classes by name and checks parents, repeated registration and inherited
 * extensions. The records live in a registry that outlasts a test, so the pointers it returns and
 * the order of registering matter.
 */
#include "platform/host/rx/object.h"

#include "platform/common/command_line.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

struct Vehicle : CxRxObject {};
struct Lorry : Vehicle {};
struct Paint : CxRxObject {};

} // namespace

TEST(RuntimeClass, ParentsMayComeLaterAndModulesMayReturn) {
    EXPECT_EQ(desc<Lorry>(), nullptr);
    const ClassRecord record{"Lorry", "Vehicle", {}, 25, 0, make<Lorry>};
    CxRxClass* lorry = registerClass(record);
    // A child may name a parent that is still unknown; the link is made when the parent arrives,
    // without registering the child again.
    EXPECT_FALSE(lorry->derivesFrom(descriptorOf<Vehicle>())) << "nobody registered the parent yet";
    CxRxClass* vehicle = registerClass({"Vehicle", "CxRxObject"});
    EXPECT_TRUE(lorry->derivesFrom(vehicle));
    EXPECT_EQ(lorry->create()->isA(), lorry);
    EXPECT_EQ(registerClass(record), lorry);

    unregisterClass(lorry);
    // Unregistering hides the class from lookups by name and by type but keeps its record, which
    // the same registration revives at the same address.
    EXPECT_EQ(cxrxFindCxRxClass("Lorry"), nullptr);
    EXPECT_EQ(Lorry().isA(), nullptr);
    EXPECT_EQ(registerClass(record), lorry) << "pointers that were kept stay good";
    EXPECT_EQ(desc<Lorry>(), lorry);
}

TEST(RuntimeClass, ANameBelongsToOneRecord) {
    // Turns the abort into an exception, which lets the test go on and catch it.
    setAbortHandler([](const std::string& text) { throw std::logic_error(text); });
    registerClass({"Lorry", "CxRxObject", {}, 25, 0, make<Lorry>});
    // Differs from the first record in its maker alone, which is enough to refuse the name.
    EXPECT_THROW(registerClass({"Lorry", "CxRxObject", {}, 25, 0, make<Vehicle>}), std::logic_error);
}

TEST(RuntimeClass, ExtensionsAreInheritedFromTheNearestParent) {
    CxRxClass* vehicle = registerClass({"Vehicle", "CxRxObject"});
    CxRxClass* lorry = registerClass({"Lorry", "Vehicle"});
    CxRxClass* protocol = registerClass({"Paint", "CxRxObject"});
    auto red = std::make_unique<Paint>(), blue = std::make_unique<Paint>();
    const CxRxObject *first = red.get(), *second = blue.get();
    vehicle->addX(protocol, std::move(red));
    // A second extension for the same protocol does not replace the first, as the next check
    // shows.
    vehicle->addX(protocol, std::make_unique<Paint>());
    EXPECT_EQ(lorry->extension(protocol), first);
    lorry->addX(protocol, std::move(blue));
    EXPECT_EQ(lorry->extension(protocol), second);
    EXPECT_EQ(lorry->delX(protocol).get(), second);
    // With its own extension gone, the class finds its parent's again.
    EXPECT_EQ(lorry->extension(protocol), first);
}
