/*
 * Logs the changes to a drawing's objects and plays them back in reverse. What is recorded goes to
 * the log behind `target_`: usually the undo log, during playback the opposite one, in an
 * unrecorded scope one that is thrown away. Whole and state entries record their counterpart
 * before they are applied, which is how undo fills redo and the reverse. The epoch tells whether
 * an object's filed content still counts, so it moves on wherever recording changes its place or
 * meaning. Transactions remember a serial number and roll back through the same playback.
 */
#include "platform/host/db/undo.h"

#include "platform/common/contain.h"
#include "platform/common/scope.h"
#include "platform/host/db/object_keeper.h"
#include "platform/host/db/undo_epoch.h"

#include <algorithm>
#include <exception>
#include <ranges>
#include <set>

UndoEntry ObjectKeeper::wholeEntry(const CxDbObject& object) {
    UndoEntry entry{UndoEntry::Kind::whole};
    entry.object = object.id_;
    FieldList file(entry.content);
    object.dwgOutFields(file);
    return entry;
}

UndoEntry ObjectKeeper::stateEntry(const CxDbObject& object) {
    return {UndoEntry::Kind::state, object.erased_, object.returnsWithOthers_, object.id_};
}

void ObjectKeeper::setState(CxDbObject& object, const UndoEntry& state) {
    setErased(object, state.erased);
    object.returnsWithOthers_ = state.returnsWithOthers;
}

// Erases an object that outlived its owner, then descends to what it owns. A live object ends the
// descent, since what it owns still has an owner. The state is recorded first so that playing the
// step the other way brings the object back.
void ObjectKeeper::eraseOrphans(CxDbObject& object, CxDbObjectIdArray& erased) {
    if (!object.erased_ && object.owner_.isErased()) {
        undoOf(object).record(stateEntry(object));
        setErased(object, true);
        object.returnsWithOthers_ = true;
        erased.push_back(object.id_);
    }
    if (!object.erased_) return;
    for (CxDbObject* each : object.owned_)
        if (!each->erased_) eraseOrphans(*each, erased);
}

void ObjectKeeper::fileForUndo(CxDbObject& object) {
    UndoStack& stack = undoOf(object);
    if (!stack.isRecording()) return;
    const uint64_t epoch = stack.epoch();
    // One copy of the content per epoch is enough: played back last, it also covers the later
    // changes.
    if (object.filedEpoch_ == epoch) return;
    stack.record(wholeEntry(object));
    // Set after recording, so that an object whose entry failed with an exception does not count
    // as filed.
    object.filedEpoch_ = epoch;
}

uint64_t ObjectKeeper::undoEpoch(const CxDbObject& object) {
    UndoStack& stack = undoOf(object);
    // Asking may itself open a new step. Epochs start at 1, so 0 is free to mean that there is
    // none.
    return stack.isRecording() && !stack.isPlaying() ? stack.epoch() : 0;
}
uint64_t undoEpoch(const CxDbObject& object) {
    return object.objectId().isNull() ? 0 : ObjectKeeper::undoEpoch(object);
}

uint64_t UndoStack::epoch() {
    const bool isNextCommand = runningCommand() > namelessCommand && runningCommand() != command_;
    if (isStepOpen() && (undo_.steps.empty() || isNextCommand)) {
        // A step is just the position of its first entry: with 5 entries in the log, the new step
        // holds those from 5 on.
        undo_.steps.push_back(undo_.entries.size());
        command_ = runningCommand();
        ++epoch_;
    }
    return epoch_;
}

/// Brings the content into the form in which it may stay for a whole day of work.
void UndoStack::keepSmall(UndoEntry& entry) {
    constexpr size_t many = 4096;
    std::string& bytes = entry.content.bytes;
    // The exchange leaves the bytes empty; playback recognises such an entry by its pieces and
    // joins them again.
    if (bytes.size() >= many) entry.pieces = repeated_.keep(std::exchange(bytes, {}));
    bytes.shrink_to_fit();
    entry.content.shared.shrink_to_fit();
}

void UndoStack::record(UndoEntry entry) {
    if (!isRecording()) return;
    // Must come before the entry is appended, because a step that opens here begins at the present
    // end of the log.
    epoch();
    // A new change makes the redo obsolete. Playback and unrecorded scopes have another target and
    // so keep it.
    if (isStepOpen()) redo_ = {};
    // The numbers run through all logs, so entries from two of them can be put back in order.
    entry.serial = nextSerial_++;
    keepSmall(entry);
    target_->entries.push_back(std::move(entry));
}

void UndoStack::clear() {
    undo_ = redo_ = {};
    repeated_ = {};
    command_ = 0;
    // Objects filed before have lost their entries and must be filed again.
    ++epoch_;
}

bool UndoStack::canBringBack(CxDbObjectId erased) const {
    return std::ranges::any_of(undo_.entries, [&](const UndoEntry& entry) {
        return entry.object == erased && entry.kind == UndoEntry::Kind::state && !entry.erased;
    });
}

Crvx::ErrorStatus UndoStack::undo() { return playStep(undo_, redo_); }
Crvx::ErrorStatus UndoStack::redo() { return playStep(redo_, undo_); }

Crvx::ErrorStatus UndoStack::playStep(Log& from, Log& to) {
    if (playing_ || transactions_ != 0) return Crvx::eNotImplemented; // it would take away what they still need
    if (from.steps.empty()) return Crvx::eNotFound;
    const auto entries = takeFrom(from, from.steps.back());
    to.steps.push_back(to.entries.size());
    // A change that the running command makes after this begins a step of its own instead of
    // growing an older one.
    command_ = 0;
    const ValueScope outsideCommands(runningCommand(), uint64_t{0}); // nothing is put off to the end of one
    // Catches what listeners change when they hear the news; the playback itself redirects
    // recording to `to` further inside.
    const Unrecorded reactions(drawing_);
    const auto status = playBack(entries, to);
    tellChangeEnded();
    return status;
}

// Moves out the entries from `first` on, in recorded order, with the steps that begin there. With
// steps at 0 and 4 and `first` 4, the step at 0 stays.
std::vector<UndoEntry> UndoStack::takeFrom(Log& log, size_t first) {
    const auto begin = log.entries.begin() + first;
    std::vector<UndoEntry> taken(std::make_move_iterator(begin), std::make_move_iterator(log.entries.end()));
    log.entries.erase(begin, log.entries.end());
    while (!log.steps.empty() && log.steps.back() >= first)
        log.steps.pop_back();
    return taken;
}

namespace {

/// An object of which entries were played.
struct Touched {
    CxDbObjectId object;
    bool wasErased;
};

/// Tells that an object has changed, or that it is back or gone.
void tellOf(const Touched& touched) {
    CxDbObject* object = objectBehind(touched.object);
    if (!object) return;
    // Compared with the state before playback, so an object that was erased and brought back
    // within the step counts as merely changed.
    if (object->isErased() == touched.wasErased) return ObjectKeeper::tellUndone(*object);
    ObjectKeeper::forgetChange(*object); // that it is back, or gone, says all
    ObjectKeeper::tellErased(*object);
}

} // namespace

// Works in phases: play the entries, erase orphans, then tell the news. Both of the first two
// record into `to`; the news comes when that target is gone and the objects are in their final
// state.
Crvx::ErrorStatus UndoStack::playBack(const std::vector<UndoEntry>& entries, Log& to) {
    Crvx::ErrorStatus result = Crvx::eOk;
    {
        const PartialChange change;
        const ValueScope playing(playing_, true);
        std::vector<Touched> touched;
        std::set<CxDbObjectId> known;
        {
            const ValueScope target(target_, &to);
            ++epoch_;
            for (const UndoEntry& entry : entries | std::views::reverse) {
                // The erased flag has to be read before the first entry of the object is played.
                if (known.insert(entry.object).second) touched.push_back({entry.object, entry.object.isErased()});
                // Stays the answer when an exception cuts the playing short.
                auto status = Crvx::eOutOfMemory;
                contain([&] { status = play(entry); });
                if (!result) result = status;
            }
            CxDbObjectIdArray orphans;
            for (const Touched& each : touched)
                if (CxDbObject* object = objectBehind(each.object)) ObjectKeeper::eraseOrphans(*object, orphans);
            for (const CxDbObjectId id : orphans)
                if (known.insert(id).second) touched.push_back({id, false});
        }
        ++epoch_;
        std::ranges::for_each(touched, tellOf);
    }
    ++epoch_;
    // Outside the block, because clearing waits until `playing_` is reset.
    clearWhenIdle();
    return result;
}

Crvx::ErrorStatus UndoStack::play(const UndoEntry& entry) {
    CxDbObject* object = objectBehind(entry.object);
    if (entry.kind == UndoEntry::Kind::forgotten) return Crvx::eOk;
    if (!object) return Crvx::eNoDrawing;
    ObjectKeeper::countChange(*object);
    if (entry.kind == UndoEntry::Kind::state) {
        record(ObjectKeeper::stateEntry(*object));
        ObjectKeeper::setState(*object, entry);
        return Crvx::eOk;
    }
    const ObjectKeeper::Hold open(*object);
    UndoContent content = entry.content;
    if (!entry.pieces.empty()) content.bytes = RepeatedBytes::join(entry.pieces);
    // The const content makes this list read; the one in `wholeEntry` gets a mutable content and
    // writes.
    FieldList file(std::as_const(content));
    if (entry.kind == UndoEntry::Kind::whole) {
        record(ObjectKeeper::wholeEntry(*object));
        return object->dwgInFields(file);
    }
    // Nothing is recorded here for the opposite direction, unlike for the other kinds.
    const auto status = object->applyPartialUndo(file, entry.addressee);
    return status ? status : file.status();
}

/// Takes the entries that a transaction has recorded.
std::vector<UndoEntry> UndoStack::takeSince(Log& log, uint64_t mark) {
    const auto first = std::ranges::lower_bound(log.entries, mark, {}, &UndoEntry::serial);
    const size_t steps = log.steps.size();
    auto entries = takeFrom(log, first - log.entries.begin());
    // Whoever hears of the rollback may change something: that belongs to the step in which the transaction ran.
    if (!entries.empty() && log.steps.size() < steps) log.steps.push_back(log.entries.size());
    return entries;
}

void UndoStack::rollBack(uint64_t mark) {
    auto entries = takeSince(*target_, mark); // while undo plays, what the transaction changed stands in the redo
    if (listeners_) {
        const auto middle = static_cast<ptrdiff_t>(entries.size());
        std::ranges::move(takeSince(*listeners_, mark), std::back_inserter(entries));
        // Both parts are sorted, but their changes may interleave: 5, 8 and 6, 7 become 5, 6, 7,
        // 8, to be played from 8 down.
        std::ranges::inplace_merge(entries, entries.begin() + middle, {}, &UndoEntry::serial);
    }
    if (entries.empty()) return;
    // Receives the counterparts and is dropped, which is why a rollback leaves no redo.
    Log forgotten;
    playBack(entries, forgotten);
    dropEmptySteps();
    if (!PartialChange::isRunning()) tellChangeEnded();
}

void UndoStack::forget(CxDbObject& object, uint64_t mark) {
    Log& log = *target_;
    Log forgotten;
    {
        const ValueScope playing(playing_, true);
        // Keeps playing from appending to the log that the loop is walking through.
        const ValueScope target(target_, &forgotten);
        for (UndoEntry& entry : log.entries | std::views::reverse) {
            if (entry.serial < mark) break;
            if (entry.object != object.objectId()) continue;
            play(entry);
            // The entry stays in place as a blank, since steps refer to entries by position.
            entry.kind = UndoEntry::Kind::forgotten;
            entry.content = {};
            entry.pieces = {};
        }
    }
    ++epoch_;
    dropEmptySteps();
}

void UndoStack::dropEmptySteps() {
    if (!isStepOpen()) return; // the step that is being recorded may still fill
    Log& log = undo_;
    while (!log.entries.empty() && log.entries.back().kind == UndoEntry::Kind::forgotten)
        log.entries.pop_back();
    // With 3 entries left, a step that begins at 3 is empty and goes. Resetting the command lets
    // its next change open a step again.
    while (!log.steps.empty() && log.steps.back() >= log.entries.size()) {
        log.steps.pop_back();
        command_ = 0;
    }
}

void UndoStack::clearWhenIdle() {
    // Clearing is put off while a transaction may still need its entries to roll back.
    if (mustClear_ && pauses_ == 0 && transactions_ == 0 && !playing_) {
        mustClear_ = false;
        clear();
    }
}

UndoRecord::UndoRecord(CxDbObject& object, CxRxClass* addressee)
    : object_(object),
      addressee_(addressee),
      stack_(nullptr),
      exceptions_(std::uncaught_exceptions()),
      file_(content_) {
    if (object.objectId().isNull()) return;
    if (UndoStack& stack = ObjectKeeper::undoOf(object); stack.isRecording()) stack_ = &stack;
}

UndoRecord::~UndoRecord() noexcept(false) {
    // Counted rather than tested for any exception, so a record made during unwinding is still
    // kept if no further exception has come up.
    if (!stack_ || std::uncaught_exceptions() > exceptions_) return; // what was not written whole is of no use
    stack_->record({UndoEntry::Kind::coded, false, false, object_.objectId(), addressee_, std::move(content_)});
    // A later whole change must file the object anew, so that undo restores the content this
    // record was made on before playing it.
    ObjectKeeper::forgetFiling(object_);
}

UndoPause::UndoPause(CxDbDatabase& drawing) : stack_(drawing.undo()) { ++stack_.pauses_; }

UndoPause::~UndoPause() {
    --stack_.pauses_;
    // The older entries do not know of the changes made meanwhile and no longer fit the objects.
    stack_.mustClear_ = true;
    stack_.clearWhenIdle();
}

Unrecorded::Unrecorded(CxDbDatabase& drawing)
    : stack_(drawing.undo()),
      target_(stack_.target_, &log_),
      listeners_(stack_.listeners_, nullptr) {
    ++stack_.epoch_; // what changes later is filed by itself
}

UnrecordedRemaking::UnrecordedRemaking(CxDbDatabase& drawing)
    : others_(drawing.undo().listeners_ ? drawing.undo().listeners_ : drawing.undo().target_),
      remaking_(drawing),
      listeners_(drawing.undo().listeners_, others_) {}

Transaction::Transaction(CxDbDatabase& drawing) : stack_(drawing.undo()), mark_(stack_.mark()), epoch_(stack_.epoch_) {
    ++stack_.transactions_;
    ++stack_.epoch_; // what changes from here on is filed anew
}

Transaction::~Transaction() {
    if (!committed_) contain([&] { stack_.rollBack(mark_); });
    // A transaction without a change leaves valid what the command has filed before. Otherwise code that runs at each
    // station of a long road would have the road filed as often.
    if (stack_.mark() == mark_ && stack_.epoch_ == epoch_ + 1) stack_.epoch_ = epoch_;
    // Lowered after the rollback: until then the count keeps recording on and the stack from being
    // cleared.
    --stack_.transactions_;
    stack_.clearWhenIdle();
}
