// What the database code does with objects behind their backs. Nobody else includes this.
#pragma once

#include "platform/host/db/database.h"
#include "platform/host/db/latest_changes.h"

/// Does what needs the notes that a drawing keeps in its objects; nothing else touches them.
class ObjectKeeper {
public:
    static CxDbDatabase* drawing(uint32_t number) {
        return drawings_ && number < drawings_->size() ? (*drawings_)[number] : nullptr;
    }
    static uint32_t enlist(CxDbDatabase& drawing);
    static void strike(uint32_t number);

    static CxDbObject* find(CxDbObjectId id) {
        CxDbDatabase* owner = drawing(id.drawing());
        return owner ? owner->objects_.at(id.handle().value) : nullptr;
    }
    static CxRxClass* classOf(const CxDbObject& object) { return object.class_; }

    static OpenedObject open(CxDbObjectId id, Access access, const CxRxClass* wanted, const OpenOptions& options);
    static void close(CxDbObject& object, Access access);
    static void revert(CxDbObject& object, uint64_t undoMark);
    /// Lets nobody be told of what was changed in an object up to now.
    static void forgetChange(CxDbObject& object) { object.modified_ = false; }
    static void noteChange(CxDbObject& object) {
        object.lastChange_ = LatestChanges::note(object.id_, object.lastChange_);
    }
    static void countChange(CxDbObject& object) {
        noteChange(object);
        ++object.class_->changeCount_;
    }
    static void setErased(CxDbObject& object, bool erased) {
        object.erased_ = erased;
        countChange(object);
    }
    /// Gives write access to an object that is open, and answers the status of `WriteAccess`.
    static Crvx::ErrorStatus raise(CxDbObject& object);
    static void lower(CxDbObject& object);

    /// Holds an object open without the consequences of a close.
    class Hold {
    public:
        explicit Hold(CxDbObject& object, bool write = true) : object_(object), write_(write) {
            ++object_.readers_;
            object_.writers_ += write_;
        }
        ~Hold() {
            --object_.readers_;
            object_.writers_ -= write_;
        }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;

    private:
        CxDbObject& object_;
        bool write_;
    };

    /// Lives while others are told of a change. What they do is recorded, also where the change itself is not.
    class Telling {
    public:
        explicit Telling(const CxDbObject& changed)
            : stack_(undoOf(changed)),
              isApart_(stack_.listeners_ != nullptr),
              target_(stack_.target_, isApart_ ? stack_.listeners_ : stack_.target_),
              listeners_(stack_.listeners_, nullptr) {
            stack_.epoch_ += isApart_;
        }
        ~Telling() { stack_.epoch_ += isApart_; }
        Telling(const Telling&) = delete;
        Telling& operator=(const Telling&) = delete;

    private:
        UndoStack& stack_;
        bool isApart_;
        ValueScope<UndoStack::Log*> target_, listeners_;
    };

    /// Lives while one object is read, which is open for write meanwhile; nothing that it does counts as a change.
    /// False when it is being read already.
    class ReadingScope {
    public:
        explicit ReadingScope(CxDbObject& object)
            : object_(object),
              first_(object.reading_ == CxDbObject::Reading::waiting),
              open_(object) {
            object_.reading_ = CxDbObject::Reading::running;
        }
        ~ReadingScope() {
            if (!first_) return;
            object_.reading_ = CxDbObject::Reading::done;
            object_.modified_ = false;
        }
        ReadingScope(const ReadingScope&) = delete;
        ReadingScope& operator=(const ReadingScope&) = delete;
        explicit operator bool() const { return first_; }

    private:
        CxDbObject& object_;
        bool first_;
        Hold open_;
    };
    static void markUnread(CxDbObject& object) { object.reading_ = CxDbObject::Reading::waiting; }
    static bool isUnread(const CxDbObject& object) { return object.reading_ == CxDbObject::Reading::waiting; }
    static CxDbObjectId idIn(const CxDbDatabase& drawing, uint64_t handle) {
        return {drawing.number_, CxDbHandle{handle}};
    }

    /// Queues the news that the object was added or modified, and tells all news unless that is going on already.
    static void tell(CxDbObject& object);
    /// Tells the news of the object without waiting for its turn while others are told.
    static void tellAtOnce(CxDbObject& object);
    // Tells all news that waits, in its order (`tellWaiting`), or that of one object, whoever waits.
    static void tellWaiting();
    static void tellNow(CxDbObject& object);
    static void tellErased(CxDbObject& object);
    /// Tells that undo has changed the object. While it is open, or other news of it waits, that comes later, with it.
    static void tellUndone(CxDbObject& object);

    /// Gives the object its place in the drawing.
    static CxDbObject& settle(CxDbDatabase& drawing, std::unique_ptr<CxDbObject> object, CxRxClass* type,
                              uint64_t handle, CxDbObject* owner);
    static void replace(CxDbObject& old, std::unique_ptr<CxDbObject> made);
    /// Adds an object that its maker still works on: it is open for write, and undone by erasing it.
    static OpenedObject add(CxDbDatabase& drawing, std::unique_ptr<CxDbObject> object, CxDbObjectId owner,
                            bool isClone);

    static void fileForUndo(CxDbObject& object);
    static uint64_t undoEpoch(const CxDbObject& object);
    /// Makes the object be filed whole again at its next change.
    static void forgetFiling(CxDbObject& object) { object.filedEpoch_ = 0; }
    static UndoEntry wholeEntry(const CxDbObject& object);
    static UndoEntry stateEntry(const CxDbObject& object);
    static void setState(CxDbObject& object, const UndoEntry& state);
    /// Erases an object that undo has left without its owner, or else what it has left of an erased one: nobody has
    /// recorded that these came or went. Appends them.
    static void eraseOrphans(CxDbObject& object, CxDbObjectIdArray& erased);
    static Crvx::ErrorStatus erase(CxDbObject& object, bool erasing, bool isWithSource);
    static Crvx::ErrorStatus eraseNow(CxDbObject& object, bool erasing, bool isWithSource);
    static void eraseRest(CxDbObject& object, bool erasing);

    static CxDbDatabase& drawingOf(const CxDbObject& object) { return *drawing(object.id_.drawing()); }
    static UndoStack& undoOf(const CxDbObject& object) { return drawingOf(object).undo_; }
    static bool isOpen(const CxDbObject& object) { return object.readers_ != 0; }
    static CxDbObjectIdArray objectsOf(const CxDbDatabase& drawing, const CxRxClass& type);
    /// Keeps the work of a deferred object that has been erased until it comes back.
    static void keepWork(CxDbObjectId id) {
        if (CxDbObject* object = find(id)) object->workWaits_ = object->erased_;
    }
    static int& idsInFlux(CxDbDatabase& drawing) { return drawing.idsInFlux_; }
    static bool isInFlux(const CxDbDatabase& drawing) { return drawing.idsInFlux_ != 0; }

private:
    /// All drawings by number, null where one has closed. Number 0 is no drawing. The list is made with the first one,
    /// and outlives the last.
    static inline std::vector<CxDbDatabase*>* drawings_ = nullptr;
};

/// Number of the command that runs, never used again; `namelessCommand` for updates of no command, 0 while none runs.
uint64_t& runningCommand();
constexpr uint64_t namelessCommand = 1;
/// Calls the object at the end of the next command in its drawing, as one that has been deferred.
void postpone(CxDbObjectId object);
/// Lets the command that runs work on a copy too, see CommandScope::worksOn.
void workOnCopy(CxDbObjectId copy);

/// Lives while an object is erased, or steps or transactions are played back: what others hear meanwhile is a part of
/// the change.
class PartialChange {
public:
    PartialChange() { ++count(); }
    ~PartialChange() { --count(); }
    PartialChange(const PartialChange&) = delete;
    PartialChange& operator=(const PartialChange&) = delete;

    /// Whether one lives, or a command runs, which tells by itself when the change is over.
    static bool isRunning() { return count() > 0 || runningCommand() != 0; }

private:
    static int& count();
};

/// Tells that a change is over.
void tellChangeEnded();
