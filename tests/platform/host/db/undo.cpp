/*
 * Drives the undo of a drawing through signs that are added, changed and erased, and compares
 * texts or whole states after stepping back and forth. The fixture owns the drawing; changes are
 * grouped into steps by command scopes, or gather in one step when no command runs. Reactors
 * registered with the host's events write on a second sign while the first one changes, which
 * shows whether such reactions are recorded, taken back or left alone. Many tests clear the undo
 * after their setup, so that the counts and undo calls that follow concern just the change under
 * test.
 */
#include "platform/host/db/undo.h"

#include "platform/host/db/tables.h"
#include "platform/host/rx/events.h"
#include "tests/platform/host/db/sign.h"
#include "tests/support/undone.h"

#include <gtest/gtest.h>

#include <map>

/// A sign that counts how often it is filed.
struct CountedSign : TestSign {
    int filings = 0;
    // Counts after the base has listed its fields, so a filing that throws there is not counted.
    void fields(FieldList& file) override {
        TestSign::fields(file);
        ++filings;
    }
};

namespace {

class Undo : public testing::Test {
protected:
    CxDbObjectId addSign(std::string text) {
        auto sign = drawing.add(std::make_unique<TestSign>());
        sign->text = std::move(text);
        // Gives each sign the same known numbers, which tests compare after an undo or a revert,
        // such as 1 at index 0 and 3 at index 2.
        sign->numbers = {1, 2, 3};
        return sign->objectId();
    }
    void setText(CxDbObjectId id, std::string text) { open<TestSign>(id, Access::write)->setText(std::move(text)); }
    // Accepts erased signs, so a test can still read the text of a sign that a step has taken
    // away.
    std::string textOf(CxDbObjectId id) { return open<TestSign>(id, Access::read, {.acceptErased = true})->text; }

    /// Exact content and state of everything in the drawing.
    std::map<CxDbObjectId, std::string> everything() {
        std::map<CxDbObjectId, std::string> all;
        // Looks at the handles 1 to 99 and skips what is erased or was never there. A test that
        // makes so many objects that handles reach 100 would have to raise this limit, or changes
        // to the later ones would go unnoticed.
        for (uint64_t handle = 1; handle < 100; ++handle)
            if (const auto id = drawing.getCxDbObjectId({handle}); id.isAlive()) all[id] = undoBytes(id);
        return all;
    }

    // Stands before the drawing because members are initialised in this order: the class is
    // registered by the time the drawing is made.
    const CxRxClass* registered = TestSign::registerIt();
    CxDbDatabase drawing;
};

/// Hears what happens to a sign, and writes on another one.
struct SignReactor : CxRxEventReactor {
    CxDbObjectId watched, follower;
    SignReactor(CxDbObjectId watched, CxDbObjectId follower) : watched(watched), follower(follower) {
        // The host keeps the address of this reactor until the destructor removes it, so a reactor
        // must stay where it was built, and its scope decides which changes it hears.
        CxRxEvent::host().add(this);
    }
    ~SignReactor() override { CxRxEvent::host().remove(this); }
};
/// Writes that it has heard of each change.
struct Listener : SignReactor {
    using SignReactor::SignReactor;
    void objectModified(CxDbObject& object) override {
        // The comparison also ends the chain: writing on the follower is a change too, but of
        // another object, so it causes no further write.
        if (object.objectId() == watched) open<TestSign>(follower, Access::write)->setText("heard of it");
    }
};

} // namespace

TEST_F(Undo, StepsBackAndForthRestoreEveryByte) {
    CxDbObjectId first, second, block;
    // Each entry becomes one undo step. They build on each other through the ids captured by
    // reference, so their order matters: the second needs the signs of the first, and the last two
    // need the block of the fifth.
    const std::vector<std::function<void()>> steps{
        [&] {
            first = addSign("first");
            second = addSign("second");
        },
        [&] {
            setText(first, "changed");
            auto sign = open<TestSign>(first, Access::write);
            sign->setNumber(1, 20);
            sign->setText("again, after a coded record");
            sign->numbers.insert(sign->numbers.begin(), 7); // shifts what the next record names
            // Index 1 meant the number 2 before the insertion and now means the 20 set above. Undo
            // has to take the records back from last to first, or it would put a number into the
            // wrong place.
            sign->setNumber(1, 30);
        },
        [&] { open<TestSign>(second, Access::write)->erase(); },
        [&] {
            auto layers = open<ObjectDictionary>(drawing.layers(), Access::write);
            auto layer = layers->set("Signs", std::make_unique<LayerRecord>());
            layer->off = true;
            open<TestSign>(first, Access::write)->setLayer(layer->objectId());
        },
        [&] {
            auto blocks = open<ObjectDictionary>(drawing.blocks(), Access::write);
            block = blocks->set("Gantry", std::make_unique<CxDbBlockTableRecord>())->objectId();
            // The inner call puts a sign into the block, the outer one a sign below that sign.
            // Erasing the block in the next step thus has to deal with two levels of owned
            // objects.
            drawing.add(std::make_unique<TestSign>(), drawing.add(std::make_unique<TestSign>(), block)->objectId());
        },
        [&] { open<CxDbBlockTableRecord>(block, Access::write)->erase(); },
        [&] { open<CxDbBlockTableRecord>(block, Access::write, {.acceptErased = true})->erase(false); },
    };

    // Holds one state more than there are steps: states[i] is the drawing before step i and
    // states[i + 1] the drawing after it.
    std::vector states{everything()};
    for (const auto& step : steps) {
        const CommandScope command(drawing, "step");
        step();
        states.push_back(everything());
    }
    ASSERT_EQ(drawing.undo().undoCount(), steps.size());
    // The second round shows that a redo leaves records from which the same steps can be undone
    // again.
    for (int round = 0; round < 2; ++round) {
        // The decrement sits in the condition because the index is unsigned: the body sees size -
        // 1 down to 0, and the loop ends without comparing a wrapped value.
        for (size_t i = steps.size(); i-- > 0;) {
            EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
            EXPECT_EQ(everything(), states[i]) << "undo of step " << i;
        }
        EXPECT_EQ(drawing.undo().undo(), Crvx::eNotFound);
        for (size_t i = 0; i < steps.size(); ++i) {
            EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
            EXPECT_EQ(everything(), states[i + 1]) << "redo of step " << i;
        }
    }
}

TEST_F(Undo, AnOrdinaryChangeEmptiesTheRedo) {
    const auto sign = addSign("a");
    setText(sign, "b");
    EXPECT_EQ(drawing.undo().undoCount(), 1u) << "no command ran: one step";
    drawing.undo().undo();
    EXPECT_EQ(drawing.undo().redoCount(), 1u);
    // A new change makes the undone step unreachable, since redoing it would start from a state
    // that no longer exists.
    addSign("c");
    EXPECT_EQ(drawing.undo().redoCount(), 0u);
}

TEST_F(Undo, TakesBackWhatFollowedFromAChangeOutsideOfCommands) {
    const auto watched = addSign("watched"), follower = addSign("follower");
    drawing.undo().clear();
    setText(watched, "changed");
    {
        // The scope has no name and opens no step of its own. Its change joins that of the watched
        // sign, so the single undo below takes back both.
        const CommandScope updates(drawing);
        setText(follower, "follows");
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(textOf(watched), "watched");
    EXPECT_EQ(textOf(follower), "follower");
}

TEST_F(Undo, AnUncommittedTransactionLeavesNoTrace) {
    const auto sign = addSign("before");
    // Belongs to the same step as the addition. The rollback further down must stop at this text
    // and not run on to the start of the step.
    setText(sign, "changed earlier in the same step");
    const auto state = everything();
    CxDbObjectId added;
    {
        const Transaction outer(drawing);
        setText(sign, "outer");
        EXPECT_EQ(drawing.undo().undo(), Crvx::eNotImplemented) << "it still needs what the step has recorded";
        {
            Transaction inner(drawing);
            added = addSign("new");
            setText(sign, "inner");
            // Committing the inner transaction hands its changes to the outer one. That one ends
            // without a commit, so the inner text and the added sign go as well.
            inner.commit();
        }
        EXPECT_EQ(textOf(sign), "inner");
    }
    EXPECT_EQ(everything(), state);
    EXPECT_TRUE(added.isErased());
    EXPECT_EQ(drawing.undo().redoCount(), 0u);
    // The one step left is the earlier addition and change; the rolled back work adds none and
    // offers nothing to redo.
    EXPECT_EQ(drawing.undo().undoCount(), 1u);
}

TEST_F(Undo, ReactionsToARolledBackTransactionBelongToItsStep) {
    const auto watched = addSign("watched"), follower = addSign("follower");
    const Listener reactor(watched, follower);
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "edit");
        setText(watched, "before");
        {
            const Transaction rolledBack(drawing);
            // The listener writes on the follower in answer to this. The watched text goes back to
            // \"before\" at the end of the block, yet the reaction must stay within the step of
            // the command, so that one undo empties the list.
            setText(watched, "gone");
        }
        setText(watched, "after");
    }
    EXPECT_EQ(drawing.undo().undoCount(), 1u);
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(textOf(watched), "watched");
    EXPECT_EQ(drawing.undo().undoCount(), 0u);
}

TEST_F(Undo, LeavesUndoneWhatOthersDoWhenTheyHearOfIt) {
    const auto watched = addSign("watched"), follower = addSign("follower");
    const struct Follower : SignReactor {
        using SignReactor::SignReactor;
        void changeEnded() override {
            EXPECT_FALSE(open<TestSign>(watched, Access::read)->isUndoing()) << "it follows like after a command";
            const std::string wanted = "as " + open<TestSign>(watched, Access::read)->text;
            // Stops when the follower is up to date, so the write below does not lead to another
            // one if its end is reported here in turn.
            if (open<TestSign>(follower, Access::read)->text == wanted) return;
            // Keeps the derived text out of the undo. If it were recorded, following an undo would
            // count as a new change and empty the redo.
            const Unrecorded derived(*watched.database());
            open<TestSign>(follower, Access::write)->setText(wanted);
        }
    } reactor(watched, follower);
    drawing.undo().clear();
    for (const char* text : {"first", "second"}) {
        const CommandScope command(drawing, "edit");
        setText(watched, text);
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(textOf(follower), "as first");
    EXPECT_EQ(drawing.undo().redoCount(), 1u);
    {
        // The undo runs inside a command of its own here. That command must not become a step, or
        // the two redos below would not both find something.
        const CommandScope command(drawing, "UNDO");
        EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    }
    EXPECT_EQ(textOf(follower), "as watched");
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(textOf(follower), "as second");
}

TEST_F(Undo, TakesBackWhatOthersDoWhenDerivedDataIsMadeAgain) {
    const auto derived = addSign("derived"), other = addSign("other");
    const Listener reactor(derived, other);
    drawing.undo().clear();
    const auto remake = [&](const char* text, bool isKept) {
        const CommandScope command(drawing, "edit");
        const UnrecordedRemaking unrecorded(drawing);
        // Declared last, so it ends first: a rollback happens while remaking is still unrecorded
        // and the command is still open.
        Transaction whole(drawing);
        setText(derived, text);
        if (isKept) whole.commit();
    };
    remake("failed", false);
    EXPECT_EQ(textOf(derived) + textOf(other), "derivedheard of it") << "it heard of the rollback too";
    remake("made again", true);
    // Undoes whatever number of steps the two remakes have left. The derived sign keeps its new
    // text because its change was not recorded, while the reaction of the other sign was and is
    // taken back.
    while (drawing.undo().undoCount() > 0)
        EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(textOf(derived), "made again");
    EXPECT_EQ(textOf(other), "other");
}

TEST_F(Undo, LeavesNothingWithoutItsOwner) {
    drawing.undo().clear();
    const auto owner = addSign("owner");
    CxDbObjectId unrecorded;
    {
        const Unrecorded unseen(drawing);
        // The undo has no record of this sign, but knows its owner. Undoing the owner's addition
        // must erase the child too, and redo must bring it back with the owner.
        unrecorded = drawing.add(std::make_unique<TestSign>(), owner)->objectId();
    }
    std::string bytes;
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(unrecorded.isErased());
    EXPECT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_TRUE(unrecorded.isAlive());
}

TEST_F(Undo, TransactionsAreRolledBackWhileUndoPlays) {
    const auto watched = addSign("watched"), follower = addSign("follower");
    struct Follower : CxRxEventReactor {
        CxDbObjectId watched, follower;
        bool isOn = true;
        void objectModified(CxDbObject& object) override {
            // Ignores the follower's own changes as well as everything after isOn is cleared, so
            // the writes below do not call themselves again.
            if (object.objectId() != watched || !isOn) return;
            open<TestSign>(follower, Access::write)->setText("follows");
            // Ends without a commit when the method returns, after the opened sign declared below
            // it. That leaves the text at \"follows\" and the first number at 1, all while the
            // outer undo is still playing.
            const Transaction failing(*object.database());
            open<TestSign>(follower, Access::write)->setText("failed");
            auto reverted = open<TestSign>(follower, Access::write, {.revertible = true});
            reverted->setNumber(0, 5);
            reverted.revert();
        }
    } reactor;
    reactor.watched = watched;
    reactor.follower = follower;
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "edit");
        setText(watched, "changed");
    }
    // Added after the edit, so the reactor first hears of the change when the undo plays it back.
    CxRxEvent::host().add(&reactor);
    drawing.undo().undo();
    EXPECT_EQ(textOf(follower), "follows");
    EXPECT_EQ(open<TestSign>(follower, Access::read)->numbers[0], 1);
    reactor.isOn = false;
    drawing.undo().redo();
    EXPECT_EQ(textOf(watched), "changed");
    EXPECT_EQ(textOf(follower), "follows") << "nobody has recorded it";
    // This reactor does not remove itself, and it is a local: the host would keep a dangling
    // address without this call.
    CxRxEvent::host().remove(&reactor);
}

TEST_F(Undo, IdleTransactionsLetNothingBeFiledAgain) {
    registerClass({"CountedSign", "TestSign", "COUNTED", 25, 0, make<CountedSign>});
    const auto sign = drawing.add(std::make_unique<CountedSign>());
    const auto filingsFor = [&](const char* text) {
        const int before = sign->filings;
        sign->setText(text);
        return sign->filings - before;
    };
    { const Transaction idle(drawing); }
    EXPECT_EQ(filingsFor("after an idle one"), 0) << "the addition is undone as a whole";
    Transaction busy(drawing);
    // Inside a transaction the addition is no longer enough: a rollback needs the state from
    // before this change, so the sign is filed once.
    EXPECT_EQ(filingsFor("inside"), 1);
    busy.commit();
}

TEST_F(Undo, TransactionsWorkWhileUndoIsPaused) {
    const auto sign = addSign("before");
    {
        const UndoPause pause(drawing);
        setText(sign, "paused");
        // A rollback needs its records even while undo is paused. The transaction ends before the
        // pause and goes back to \"paused\", the text it started with.
        const Transaction transaction(drawing);
        setText(sign, "in the transaction");
    }
    EXPECT_EQ(textOf(sign), "paused");
    EXPECT_EQ(drawing.undo().undoCount(), 0u);
}

TEST_F(Undo, RevertTellsNobody) {
    struct Counter : CxRxEventReactor {
        int modified = 0;
        void objectModified(CxDbObject&) override { ++modified; }
    } counter;
    const CommandScope command(drawing, "edit");
    const auto sign = addSign("a");
    setText(sign, "b");
    // Added after the sign has its second text, so the counter hears just the changes made through
    // the revertible opening and their revert.
    CxRxEvent::host().add(&counter);
    auto opened = open<TestSign>(sign, Access::write, {.revertible = true});
    opened->setNumber(0, 5);
    opened->setText("c");
    opened.revert();
    CxRxEvent::host().remove(&counter);
    EXPECT_EQ(textOf(sign), "b");
    EXPECT_EQ(open<TestSign>(sign, Access::read)->numbers, (std::vector<int32_t>{1, 2, 3}));
    EXPECT_EQ(counter.modified, 0);
}

TEST_F(Undo, AFailingRecordDoesNotShiftTheNextOne) {
    const auto sign = addSign("a");
    drawing.undo().clear();
    {
        auto opened = open<TestSign>(sign, Access::write);
        opened->setText("b");
        {
            // Made for a class that the sign is not, so no one reads its value on undo. The value
            // must be skipped, and the records on both sides of it must still be played, although
            // undo reports the failure.
            UndoRecord wrong = opened->undoRecord(desc<LayerRecord>()); // nobody takes it
            wrong.file().value(1);
        }
        opened->setNumber(2, 9);
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eNotImplemented);
    EXPECT_EQ(textOf(sign), "a");
    EXPECT_EQ(open<TestSign>(sign, Access::read)->numbers[2], 3);
}

TEST_F(Undo, AChangeThatCannotBeRecordedLeavesNoRecord) {
    const auto sign = addSign("three numbers");
    drawing.undo().clear();
    // The sign has three numbers, so index 7 throws in the middle of the change. Whatever was
    // begun for the undo has to be dropped again.
    EXPECT_THROW(open<TestSign>(sign, Access::write)->setNumber(7, 0), std::out_of_range);
    EXPECT_EQ(drawing.undo().undoCount(), 0u);
}
