#pragma once

#include "platform/host/db/database.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

/// Saves a drawing and opens it again.
inline std::unique_ptr<CxDbDatabase> reopened(CxDbDatabase& drawing) {
    const ScratchFolder folder;
    const std::string file = folder.path() / "test.drawing";
    EXPECT_EQ(drawing.save(file), Crvx::eOk);
    auto read = std::make_unique<CxDbDatabase>();
    EXPECT_EQ(read->read(file), Crvx::eOk);
    return read;
}

/// The bytes that a file has of an object, with ids as handles.
inline std::string filedBytes(CxDbObjectId id) {
    std::string bytes;
    std::vector<ObjectReference> references;
    FieldList file(bytes, FilerKind::file, &references);
    EXPECT_EQ(open<CxDbObject>(id, Access::read)->dwgOutFields(file), Crvx::eOk);
    for (const ObjectReference& each : references)
        bytes += " " + each.id.handle().getIntoAsciiBuffer();
    return bytes;
}
