#pragma once

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

#include <string>

/// Everything of an object that undo has to bring back.
inline std::string undoBytes(const CxDbObject& object) {
    std::string bytes;
    FieldList file(bytes, FilerKind::undo);
    object.dwgOutFields(file);
    return bytes;
}

/// Makes a change of the object, which is open for write, in one command: undo takes it back exactly, redo makes it
/// again. It is undone in the end.
template <class Change> void expectUndone(CxDbObject& object, Change change) {
    UndoStack& undo = object.database()->undo();
    const std::string before = undoBytes(object);
    {
        const CommandScope command(*object.database(), "EDIT");
        EXPECT_TRUE(change());
    }
    const std::string after = undoBytes(object);
    EXPECT_TRUE(after != before);
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(undo.undo(), Crvx::eOk);
        EXPECT_TRUE(undoBytes(object) == before) << "undo " << round;
        ASSERT_EQ(undo.redo(), Crvx::eOk);
        EXPECT_TRUE(undoBytes(object) == after) << "redo " << round;
    }
    ASSERT_EQ(undo.undo(), Crvx::eOk);
}
