#include "platform/attributes/attribute_ids.h"
#include "platform/settings/name_templates.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"

using SubassemblyNames = SubassemblyTest;

TEST_F(SubassemblyNames, AreNumberedWhileTheyAreTaken) {
    for (const char* name : {"Lane", "Lane (2)", "Curb (0)", "Ditch ()", "Wall)", "Berm (2147483647)"})
        addLane(name);
    const std::pair<const char*, const char*> cases[] = {
        {"Shoulder", "Shoulder"},
        {"Lane", "Lane (3)"},
        {"Lane (2)", "Lane (3)"},
        {"Curb (0)", "Curb (2)"},
        {"Ditch ()", "Ditch () (2)"},
        {"Wall)", "Wall) (2)"},
        {"Berm (2147483647)", "Berm (2147483648)"},
        {"lane", "lane"}, // letter case counts
        {"?Lane?", "Lane (3)"},
        {"Kerb (?\?\?) - (1)", "Kerb - (1)"}, // it has no side
    };
    for (const auto& [wanted, given] : cases) {
        auto lane = addLane();
        EXPECT_TRUE(lane->setSubassemblyName(wanted));
        EXPECT_EQ(lane->subassemblyName(), given) << wanted;
        lane->erase();
    }
}

TEST_F(SubassemblyNames, KeepTheOldOneWhenTheNewOneIsNotValid) {
    auto lane = addLane("Lane");
    EXPECT_FALSE(lane->setSubassemblyName("???"));
    EXPECT_EQ(lane->subassemblyName(), "Lane");
    EXPECT_EQ(addLane("")->subassemblyName(), "Subassembly");
}

TEST_F(SubassemblyNames, AreWhatEverybodyCallsTheSubassembly) {
    const CxDbObjectId id = addLane("Lane")->objectId();
    EXPECT_EQ(nameOf(id), "Lane");
    EXPECT_EQ(RvcDbSubassembly::findSubassemblyByName("Lane"), id);
    auto lane = open<RvcDbSubassembly>(id, Access::write);
    lane->setName("Kerb");
    EXPECT_EQ(lane->subassemblyName(), "Kerb");
    EXPECT_EQ(RvcDbSubassembly::findSubassemblyByName("Lane"), CxDbObjectId());
}
