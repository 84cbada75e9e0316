/*
 * Creates a crowned lane from the stock library's file, as a drawing would, and checks that its
 * inputs have reached the geometry. The file is looked for in the library folder, which is also
 * set as INSTALL_DIR beforehand.
 */
#include "platform/files/environment.h"
#include "platform/files/library_folder.h"
#include "platform/settings/units.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"

using StockLibrary = SubassemblyTest;

TEST_F(StockLibrary, RunsFromItsFile) {
    RvcWin32Utils::setEnvironment("INSTALL_DIR", libraryFolder().string());
    const std::string library = (libraryFolder() / "VTRStockSubassemblies.dll").string();
    const CxDbObjectId id = RvcDbSubassembly::createInDatabase("Subassembly.CrownedLane", library, "", "", &drawing);
    const auto lane = open<RvcDbSubassembly>(id, Access::read);
    ASSERT_TRUE(lane);
    EXPECT_EQ(lane->getPointOffset(1), -3.5);
    EXPECT_EQ(lane->getDoubleParam("LeftLaneWidth"), 3.5);
    const auto* width = lane->subassemblyData().findParam("LeftLaneWidth", ParamKind::real).value;
    EXPECT_EQ(width->description().displayName, "Left Lane Width");

    // The unit must be set before the lane is created. Its width in feet is a round 12, not 3.5
    // converted, which would be 11.48.
    setLinearUnit(drawing, unit::foot);
    const CxDbObjectId other = RvcDbSubassembly::createInDatabase("Subassembly.CrownedLane", library, "", "", &drawing);
    EXPECT_EQ(open<RvcDbSubassembly>(other, Access::read)->getPointOffset(1), -12);
}
