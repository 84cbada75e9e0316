#pragma once

#include "platform/host/db/database.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <memory>

/// The same drawing after saving and opening it again.
inline std::unique_ptr<CxDbDatabase> reopened(CxDbDatabase& drawing) {
    const ScratchFolder folder;
    const std::string file = folder.path() / "test.drawing";
    EXPECT_EQ(drawing.save(file), Crvx::eOk);
    auto read = std::make_unique<CxDbDatabase>();
    EXPECT_EQ(read->read(file), Crvx::eOk);
    return read;
}
