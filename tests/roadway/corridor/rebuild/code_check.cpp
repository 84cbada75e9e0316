#include "roadway/assembly/assembly.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"

using AssemblyCodeCheck = CorridorTest;

TEST_F(AssemblyCodeCheck, EveryRegionCounts) {
    EXPECT_TRUE(corridor->checkAssemblyCode(false));
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    const auto lane = drawing.add(std::make_unique<RvcDbSubassembly>());
    lane->setCodeKind(SubassemblyCodeKind::none);
    assembly->addGroup("Right");
    ASSERT_TRUE(assembly->addSubassembly(lane->objectId(), "Right"));
    const uint32_t baseline = addBaseline({{0, 100}, {100, 200}});
    model.editRegion(baseline, 1)->assemblyId = assembly->objectId();
    EXPECT_TRUE(corridor->checkAssemblyCode(false));

    lane->setCodeKind(SubassemblyCodeKind::dotNet);
    lane->setAssemblyAndClassName({"/nowhere/Lane.dll", "Lane"});
    EXPECT_FALSE(corridor->checkAssemblyCode(false));
}
