#pragma once

#include "platform/host/db/database.h"
#include "roadway/corridor/model/corridor.h"
#include "sample/corridor.h"
#include "sample/host_program.h"

#include <gtest/gtest.h>

/// The sample road in a drawing of its own, not yet built.
class SampleDrawing {
    const struct Folder {
        Folder() { useProgramFolder(); }
    } folder_;
    const LoadedModule module_;

public:
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};
    const SampleCorridor sample = addSampleCorridor(drawing);

    void build() const { EXPECT_EQ(open<RvcDbCorridor>(sample.corridor, Access::write)->rebuildAll(false), Crvx::eOk); }
};
