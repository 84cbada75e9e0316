/*
 * Checks entities whose data lies in a separate implementation object. Undo must restore both
 * parts byte for byte, a clone must get its own implementation, and a class bridged over another
 * must still have just one. Changes are recorded by the entity's setters, not by reaching the
 * implementation.
 */
#include "platform/framework/entity.h"

#include "tests/support/note.h"
#include "tests/support/undone.h"

#include <gtest/gtest.h>

namespace {

struct EntityTest : testing::Test {
    EntityTest() { Note::registerClass(); }

    CxDbDatabase drawing;
};

TEST_F(EntityTest, UndoRestoresTheExactBytesOfEntityAndImplementation) {
    const CxDbObjectId id = drawing.add(std::make_unique<Note>())->objectId();
    // Starts with the state before any change, so three steps give four states.
    std::vector<std::string> states{undoBytes(id)};
    const auto step = [&](auto&& change) {
        // Each step is a command of its own and so can be undone on its own.
        const CommandScope command(drawing, "EDIT");
        change(*open<Note>(id, Access::write));
        states.push_back(undoBytes(id));
    };
    step([](Note& note) { note.setText("first"); });
    // Mixes changes of the implementation and of the entity, and sets the text twice, so restoring
    // them has to respect their order.
    step([&](Note& note) {
        note.follow(id);
        note.setText("second");
        note.setColor(CxCmColor::index(3));
        note.setText("third");
    });
    step([&](Note& note) { note.follow(id); });

    expectStates(id, states);
}

TEST_F(EntityTest, ReachingTheImplementationRecordsNothing) {
    const CxDbObjectId id = drawing.add(std::make_unique<Note>())->objectId();
    // Adding the note is itself recorded, so the list is emptied to count only what follows.
    drawing.undo().clear();
    {
        auto note = open<Note>(id, Access::write);
        // Writing straight into the implementation marks nothing as modified and cannot be undone;
        // changes that should be undone need a setter.
        note->imp().text = note->imp().text + "!";
        EXPECT_FALSE(note->isModified());
    }
    EXPECT_EQ(drawing.undo().undoCount(), 0u);
}

TEST_F(EntityTest, ACloneHasAnImplementationOfItsOwn) {
    auto note = drawing.add(std::make_unique<Note>());
    note->setText("original");
    const auto copy = note->clone();
    note->setText("changed");
    EXPECT_EQ(static_cast<Note&>(*copy).text(), "original");
    // The implementation points back to its entity, and in a copy that must be the copy, not the
    // original.
    EXPECT_EQ(static_cast<Note&>(*copy).imp().entity(), copy.get());
}

/// A note over which another class is bridged.
struct ImpSignedNote : ImpNote {
    std::string signature = "none";
};
struct SignedNote : RvcDbBridgeImpl<Note, ImpSignedNote> {};

TEST_F(EntityTest, ABridgeOverABridgeReplacesTheImplementation) {
    SignedNote note;
    EXPECT_EQ(note.imp().signature, "none");
    // Both imp() functions reach the same object, seen as ImpNote here and as ImpSignedNote below.
    // It must therefore derive from ImpNote.
    note.Note::imp().text = "seen by both";
    EXPECT_EQ(note.imp().text, "seen by both");
    EXPECT_EQ(note.imp().entity(), &note);
}

} // namespace
