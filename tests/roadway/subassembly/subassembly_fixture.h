// A drawing for tests of subassemblies.
#pragma once

#include "platform/host/db/database.h"
#include "roadway/module/host_program.h"
#include "roadway/subassembly/subassembly.h"

#include <gtest/gtest.h>

// The order of the members matters: the module is loaded before the drawing is made and, as
// members go in reverse, is unloaded after it.
struct SubassemblyTest : testing::Test {
    const LoadedModule module;
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};

    /// A lane without code: four points, a closed ring of links, one shape.
    Opened<RvcDbSubassembly> addLane(std::string_view name = "Lane", const CxGePoint3d& location = {}) {
        auto lane = drawing.add(std::make_unique<RvcDbSubassembly>());
        lane->setDatabaseDefaults(&drawing);
        // Comes before the move of the origin, which is refused for a lane with dotNet code.
        lane->setCodeKind(SubassemblyCodeKind::none);
        lane->setSubassemblyName(name);
        lane->moveLayoutOrigin(location);
        // Any geometry from before would shift the indices that the links and tests rely on.
        lane->clearLayoutGeometry();
        lane->addPoint(0, 0, "Crown");
        lane->addPoint(3.5, -0.07, "ETW");
        lane->addPoint(3.5, -0.3);
        lane->addPoint(0, -0.23);
        lane->addLinkWithCodes(0, 1, "Top");
        // The links 1 to 3 lead on from point to point; for i = 3, (3 + 1) % 4 = 0 closes the
        // ring.
        for (uint32_t i = 1; i < 4; ++i)
            lane->addLink(i, (i + 1) % 4);
        lane->addShape(0, "Pave1");
        for (uint32_t i = 1; i < 4; ++i)
            lane->addLinkToShape(0, i);
        return lane;
    }

    // Two states of the drawing are equal when these bytes are.
    std::string content() const {
        std::string bytes;
        EXPECT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
        return bytes;
    }
};
