#pragma once

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

#include <span>
#include <string>
#include <type_traits>

/// The bytes of all that undo has to bring back of an object.
inline std::string undoBytes(const CxDbObject& object) {
    std::string bytes;
    FieldList file(bytes, FilerKind::undo);
    object.dwgOutFields(file);
    return bytes;
}
inline std::string undoBytes(CxDbObjectId id) { return undoBytes(*open<CxDbObject>(id, Access::read)); }

/// Expects that undo and redo go exactly through these `undoBytes`, from each of which a command led to the next.
inline void expectStates(CxDbObjectId id, std::span<const std::string> states) {
    UndoStack& undo = id.database()->undo();
    for (int round = 0; round < 2; ++round) {
        for (size_t state = states.size() - 1; state-- > 0;) {
            EXPECT_EQ(undo.undo(), Crvx::eOk);
            EXPECT_TRUE(undoBytes(id) == states[state]) << "undone to state " << state;
        }
        for (size_t state = 1; state < states.size(); ++state) {
            EXPECT_EQ(undo.redo(), Crvx::eOk);
            EXPECT_TRUE(undoBytes(id) == states[state]) << "redone to state " << state;
        }
    }
}

/// Makes a change of the object, which is open for write, in one command: undo takes it back exactly, redo makes it
/// again. It is undone in the end. A change that says whether it succeeds has to.
template <class Change> void expectUndone(CxDbObject& object, Change change) {
    std::string states[]{undoBytes(object), {}};
    {
        const CommandScope command(*object.database(), "EDIT");
        if constexpr (std::is_void_v<decltype(change())>)
            change();
        else
            EXPECT_TRUE(change());
    }
    states[1] = undoBytes(object);
    EXPECT_TRUE(states[0] != states[1]);
    expectStates(object.objectId(), states);
    EXPECT_EQ(object.database()->undo().undo(), Crvx::eOk);
}
