#pragma once

#include "platform/host/db/database.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/module/host_program.h"
#include "sample/corridor.h"

#include <gtest/gtest.h>

/// A drawing in a program that has the module and the stock subassemblies.
class HostedDrawing {
    const struct Folder {
        Folder() { useProductFolder(); }
    } folder_;
    const LoadedModule module_;

public:
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};
};

/// The sample road in a drawing of its own, not yet built.
struct SampleDrawing : HostedDrawing {
    const SampleCorridor sample = addSampleCorridor(drawing);

    void build() const { EXPECT_EQ(open<RvcDbCorridor>(sample.corridor, Access::write)->rebuildAll(false), Crvx::eOk); }
};
