#include "roadway/module/event_reactor.h"

#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/run_code.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/scratch_folder.h"

using SavedDrawing = SubassemblyTest;

TEST_F(SavedDrawing, FindsTheCodeThatHasMovedWithIt) {
    const ScratchFolder folder;
    auto lane = addLane();
    const CxDbHandle handle = lane->objectId().handle();
    lane->setCodeKind(SubassemblyCodeKind::dotNet);
    const RvcFilename code = (folder.path() / "JOBS/Lane.pkt").string(); // as a user has typed it
    folder.write("jobs/Lane.pkt", "code");
    lane->setAssemblyAndClassName({code, "Lane"});
    lane.close();
    const size_t edits = drawing.undo().undoCount();
    ASSERT_EQ(drawing.save(folder.path() / "jobs/Road.dwg"), Crvx::eOk);
    EXPECT_EQ(drawing.undo().undoCount(), edits);

    EXPECT_EQ(resolveCodeFile(*open<RvcDbSubassembly>(drawing.getCxDbObjectId(handle), Access::read)), code);

    std::filesystem::rename(folder.path() / "jobs", folder.path() / "moved");
    const std::string moved = folder.path() / "moved/Road.dwg";
    for (int round = 0; round < 2; ++round) { // the note stays while the old place is missing
        CxDbDatabase read;
        ASSERT_EQ(read.read(moved), Crvx::eOk);
        const auto found = open<RvcDbSubassembly>(read.getCxDbObjectId(handle), Access::read);
        EXPECT_EQ(resolveCodeFile(*found).local(), folder.path() / "moved/Lane.pkt")
            << valueOf(*found, attr::subassemblyCodePaths, "");
        ASSERT_EQ(read.save(moved), Crvx::eOk);
    }
}
