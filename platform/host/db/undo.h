// Undo, commands and transactions.
//
// Every change goes onto the undo stack of its drawing: whole objects (the first `assertWriteEnabled` of a command),
// coded records, additions and erasures, in the order in which they were completed. What changes during a command is
// one step. What changes outside of any belongs to the step before, or begins one, and so do the updates that follow
// from it: a scope without a name begins no step. Undo plays a step back in exact reverse order, and what is recorded
// while it does is the redo. Nobody has to follow: what others changed on account of a change comes back with it, and
// derived data compares, see derived.h in platform/framework.
#pragma once

#include "platform/common/repeated_bytes.h"
#include "platform/common/scope.h"
#include "platform/host/db/field_list.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// What one change needs to be taken back.
struct UndoEntry {
    enum class Kind : uint8_t {
        whole,     // the content of the object, in `content`
        coded,     // a partial record that the addressee reads
        state,     // erased or not; undoing an addition erases the object
        forgotten, // reverted already
    };
    Kind kind = Kind::whole;
    bool erased = false, returnsWithOthers = false; // see CxDbObject
    CxDbObjectId object;
    CxRxClass* addressee = nullptr;
    UndoContent content;
    BytePieces pieces;   // of the bytes of the content, when they are many: these are empty then
    uint64_t serial = 0; // in the order of recording
};

class UndoStack {
public:
    explicit UndoStack(CxDbDatabase& drawing) : drawing_(drawing) {}

    /// Undoes one step. eNotFound: there is none. The news of all that it changed comes at its end, once an object.
    /// When records fail, the others are still played back and the first failure is the answer.
    Crvx::ErrorStatus undo();
    Crvx::ErrorStatus redo();
    size_t undoCount() const { return undo_.steps.size(); }
    size_t redoCount() const { return redo_.steps.size(); }
    /// Whether undo reaches back to a time at which an erased object was there. False for one whose making was undone.
    bool canBringBack(CxDbObjectId erased) const;
    void clear();

    /// Whether undo, redo or the end of a transaction is being played back, the news about it included.
    bool isPlaying() const { return playing_; }

private:
    friend class ObjectKeeper;
    friend class CxDbObject;
    friend class UndoRecord;
    friend class UndoPause;
    friend class Unrecorded;
    friend class UnrecordedRemaking;
    friend class Transaction;

    struct Log {
        std::vector<UndoEntry> entries;
        std::vector<size_t> steps; // each begins at this entry
        bool isKept = true;        // otherwise only transactions need its entries
    };

    bool isRecording() const { return (pauses_ == 0 && target_->isKept) || transactions_ != 0; }
    /// Whether what is recorded belongs to a step that can be undone, not to one that is played or to nobody.
    bool isStepOpen() const { return !playing_ && target_ == &undo_; }
    /// The current epoch: whole objects that were filed in another one are filed again at their next change.
    uint64_t epoch();
    void record(UndoEntry entry);
    void keepSmall(UndoEntry& entry);
    /// Where recording stands: entries from now on have this serial number or a higher one.
    uint64_t mark() const { return nextSerial_; }

    Crvx::ErrorStatus playStep(Log& from, Log& to);
    static std::vector<UndoEntry> takeFrom(Log& log, size_t first);
    /// Plays entries back in reverse order, then tells the news. What is recorded until then goes to `to`.
    Crvx::ErrorStatus playBack(const std::vector<UndoEntry>& entries, Log& to);
    Crvx::ErrorStatus play(const UndoEntry& entry);
    void rollBack(uint64_t mark);
    static std::vector<UndoEntry> takeSince(Log& log, uint64_t mark);
    void forget(CxDbObject& object, uint64_t mark);
    void dropEmptySteps();
    void clearWhenIdle();

    CxDbDatabase& drawing_;
    Log undo_, redo_;
    RepeatedBytes repeated_; // an edit of one part may file its whole road, which is nearly the same each time
    Log* target_ = &undo_;
    Log* listeners_ = nullptr; // where those record who are told of a change; null: where all do
    uint64_t epoch_ = 1, nextSerial_ = 1;
    uint64_t command_ = 0; // the one that the last step belongs to
    int pauses_ = 0, transactions_ = 0;
    bool playing_ = false, mustClear_ = false;
};

/// A coded partial record in the making; complete when it goes. Where memory is missing for it an exception leaves its
/// scope: the change must not be made then.
class UndoRecord {
public:
    UndoRecord(CxDbObject& object, CxRxClass* addressee);
    ~UndoRecord() noexcept(false);
    UndoRecord(const UndoRecord&) = delete;
    UndoRecord& operator=(const UndoRecord&) = delete;

    /// Whether the change is recorded. False: nothing is recorded now; the change goes on.
    explicit operator bool() const { return stack_ != nullptr; }
    FieldList& file() { return file_; }

private:
    CxDbObject& object_;
    CxRxClass* addressee_;
    UndoStack* stack_;
    int exceptions_; // that were on their way when the record began
    UndoContent content_;
    FieldList file_;
};

/// Records nothing while it lives; the undo stack is empty afterwards. A transaction inside still works.
class UndoPause {
public:
    explicit UndoPause(CxDbDatabase& drawing);
    ~UndoPause();
    UndoPause(const UndoPause&) = delete;
    UndoPause& operator=(const UndoPause&) = delete;

private:
    UndoStack& stack_;
};

/// Records nothing while it lives, and leaves undo and redo as they are. A transaction inside still works.
class Unrecorded {
public:
    explicit Unrecorded(CxDbDatabase& drawing);
    ~Unrecorded() { ++stack_.epoch_; }
    Unrecorded(const Unrecorded&) = delete;
    Unrecorded& operator=(const Unrecorded&) = delete;

private:
    UndoStack& stack_;
    UndoStack::Log log_{.entries = {}, .steps = {}, .isKept = false};
    ValueScope<UndoStack::Log*> target_, listeners_;
};

/// Records nothing of how derived data is made again, for that is done after undo and redo too. What others change when
/// they are told of it is recorded as if the scope were not there.
class UnrecordedRemaking {
public:
    explicit UnrecordedRemaking(CxDbDatabase& drawing);

private:
    UndoStack::Log* others_; // record there
    Unrecorded remaking_;
    ValueScope<UndoStack::Log*> listeners_;
};

/// Changes that all stay or all go: without `commit` everything since its beginning is undone at its end, without a
/// redo. Transactions nest; an inner commit belongs to the outer one. One without changes costs next to nothing.
class Transaction {
public:
    explicit Transaction(CxDbDatabase& drawing);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    void commit() { committed_ = true; }

private:
    UndoStack& stack_;
    uint64_t mark_, epoch_;
    bool committed_ = false;
};

/// Lives while a command of the host program runs; an inner scope belongs to the outer. At its end, also when the
/// command failed, the outermost calls `commandEnded` of deferred objects inside the command's undo step, until nobody
/// defers any more, also on account of derived data that has followed. Objects that build on each other in a circle
/// come as often as there are objects in the queue, then again after the next command in their drawing.
class CommandScope {
public:
    /// `objects` are what the command was given, or what a drag holds by its grips. No name: updates of no command,
    /// which belong to the undo step before them.
    explicit CommandScope(CxDbDatabase& drawing, std::string name = {}, CxDbObjectIdArray objects = {});
    ~CommandScope();
    CommandScope(const CommandScope&) = delete;
    CommandScope& operator=(const CommandScope&) = delete;

    /// The name of the outermost command, in upper case; empty when none runs.
    static std::string name();
    static bool isRunning();
    /// Whether the command that runs was given the object, or has made it as a copy of another one.
    static bool worksOn(CxDbObjectId object);
    /// Puts off work. True: one call of `commandEnded` will come for all until then. False: no command runs, do it now.
    static bool defer(CxDbObjectId object);

private:
    CxDbDatabase& drawing_;
};
