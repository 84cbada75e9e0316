/*
 * Opens and closes drawing objects by counting the scopes that hold them, and passes on the news
 * of their changes. An opening adds a reader, and one for write a writer too; when the last reader
 * leaves, `close` finishes the object and gives it to `tell` if it is new or modified. News goes
 * into one queue for the whole process, which the outermost `tellWaiting` empties, so objects that
 * close during a telling wait their turn. The free functions and `WriteAccess` are the way in from
 * outside.
 */
#include "platform/host/db/open.h"

#include "platform/common/contain.h"
#include "platform/common/scope.h"
#include "platform/host/db/drawing_file.h"
#include "platform/host/db/proxy.h"
#include "platform/host/rx/events.h"

#include <deque>

OpenedObject ObjectKeeper::open(CxDbObjectId id, Access access, const CxRxClass* wanted, const OpenOptions& options) {
    if (id.isNull()) return {nullptr, Crvx::eNullId};
    CxDbDatabase* drawing = ObjectKeeper::drawing(id.drawing());
    CxDbObject* object = drawing ? drawing->objects_.at(id.handle().value) : nullptr;
    if (!object) return {nullptr, Crvx::eNoDrawing};
    if (object->class_ != wanted && !object->class_->derivesFrom(wanted))
        return {nullptr, object->class_ == descriptorOf<ProxyObject>() ? Crvx::eProxy : options.otherClass};
    if (object->erased_ && !options.acceptErased) return {nullptr, Crvx::eErased};
    if (access == Access::write && drawing->isExternalReference()) return {nullptr, Crvx::eReadOnly};
    // Content is read at the first opening that gets this far; the tests above do without it. The
    // counts rise only after this, so a failed opening has nothing to give back.
    if (object->reading_ != CxDbObject::Reading::done) [[unlikely]]
        if (const auto status = drawing->reader_->readNow(*object)) return {nullptr, status};

    ++object->readers_;
    if (access == Access::read) return {object, Crvx::eOk};
    ++object->writers_;
    // Makes the next change file the object again, so that the mark returned below has a state to
    // go back to.
    if (options.revertible) object->filedEpoch_ = 0;
    return {object, Crvx::eOk, drawing->undo_.mark()};
}

void ObjectKeeper::close(CxDbObject& object, Access access) {
    object.closeWaits_ = object.readers_ > 1;
    // The count goes down only after this block. A scope that opens the object within `finished`
    // or `subClose` is thus not the last one and cannot start the closing again.
    if (!object.closeWaits_) { // the last scope
        if (std::exchange(object.unfinished_, false) && !object.erased_)
            contain([&] {
                Hold forWrite(object);
                object.finished();
            });
        contain([&] { object.subClose(); });
    }
    object.writers_ -= access == Access::write;
    if (--object.readers_ > 0 || !(object.modified_ || object.fresh_)) return;
    noteChange(object); // it may have gone on changing since it said so
    contain([&] { tell(object); });
}

Crvx::ErrorStatus ObjectKeeper::raise(CxDbObject& object) {
    // An object without an id is in no drawing and needs no access. This answer leaves the count
    // alone, and `WriteAccess` lowers it only after eOk.
    if (object.id_.isNull() || object.writers_) return Crvx::eAlreadyWritable;
    if (!object.readers_) return Crvx::eNotOpen;
    if (object.database()->isExternalReference()) return Crvx::eReadOnly;
    ++object.writers_;
    return Crvx::eOk;
}

void ObjectKeeper::lower(CxDbObject& object) { --object.writers_; }

void ObjectKeeper::revert(CxDbObject& object, uint64_t undoMark) {
    object.database()->undo_.forget(object, undoMark);
    // Must come before the closing, which would otherwise tell the change. While other scopes have
    // the object open the flags stay, since these may have changed it too.
    if (object.readers_ == 1) object.modified_ = object.fresh_ = false;
}

namespace {

/// Objects that were added or modified and have closed, in that order.
class News {
public:
    struct Item {
        CxDbObjectId object;
        int depth; // how many others have led to this one
    };
    std::deque<Item> waiting;
    bool isTold = false;
    int depth = 0; // of the news that is told now

    /// Whether others still hear of a change. Objects that answer each other in a circle, as in damaged drawings, would
    /// do so for ever: of what comes after many others only so much is passed on.
    bool isWorthTelling() {
        constexpr int usualDepth = 10, mostBeyond = 1000;
        if (!isTold) beyond_ = 0;
        // News at depths 0 to 9 passes without being counted. From depth 10 on, 1000 pass and the
        // next is refused, until a call comes while nothing is being told.
        return depth < usualDepth || ++beyond_ <= mostBeyond;
    }

private:
    int beyond_ = 0;
};

News& news() {
    // Never destroyed, so that objects closing while the program ends still find it.
    static auto& all = *new News;
    return all;
}

} // namespace

void ObjectKeeper::tell(CxDbObject& object) {
    News& all = news();
    // An object already in the queue skips the test and so uses up nothing of the limit.
    if (drawingOf(object).reader_ || (!object.newsWaits_ && !all.isWorthTelling())) {
        object.modified_ = false;
        return;
    }
    if (!object.newsWaits_) {
        // One entry stands for all changes until its turn. News caused by news of depth 3 gets
        // depth 4.
        all.waiting.push_back({object.id_, all.depth + 1});
        object.newsWaits_ = true;
    }
    tellWaiting();
}

void ObjectKeeper::tellAtOnce(CxDbObject& object) {
    // During a telling this goes past the queue and tells within the current call, one level
    // deeper; otherwise it is the same as `tell`.
    const bool isBetweenOthers = news().isTold && !drawingOf(object).reader_;
    if (!isBetweenOthers) return tell(object);
    if (!news().isWorthTelling()) return;
    const ValueScope depth(news().depth, news().depth + 1);
    tellNow(object);
}

void ObjectKeeper::tellWaiting() {
    News& all = news();
    // A loop further up the stack is emptying the queue and will reach the new entry.
    if (all.isTold) return; // there
    {
        const ValueScope telling(all.isTold, true);
        while (!all.waiting.empty()) {
            const auto [id, depth] = all.waiting.front();
            all.waiting.pop_front();
            const ValueScope depthNow(all.depth, int(depth));
            CxDbObject* object = find(id); // null: its drawing has closed
            // The flag is already clear when the object was told at once in the meantime; its
            // entry is then stale.
            if (object && object->newsWaits_) tellNow(*object);
        }
    }
    // The telling has ended with the block above, so changes made in answer to this can start one
    // of their own.
    if (!PartialChange::isRunning()) tellChangeEnded();
}

void ObjectKeeper::tellNow(CxDbObject& object) {
    // Cleared before anybody hears of it, so that what the listeners change shows up below. An
    // object both new and modified is told as added only.
    object.newsWaits_ = object.modified_ = false;
    const bool added = std::exchange(object.fresh_, false);
    if (object.erased_) return;
    // Keeps the scopes of the listeners from being the last. The closing they put off is made up
    // for below, where `close` takes this reader back itself.
    ++object.readers_;
    {
        const Telling others(object);
        CxRxEvent::host().tell(
            [&](CxRxEventReactor& reactor) { added ? reactor.objectAdded(object) : reactor.objectModified(object); });
    }
    if (object.modified_ || object.closeWaits_) // by those who heard of it
        close(object, Access::read);
    else
        --object.readers_;
}

void ObjectKeeper::tellErased(CxDbObject& object) {
    Hold whileTold(object, false);
    if (!object.erased_ && std::exchange(object.workWaits_, false)) postpone(object.id_);
    {
        const Telling others(object);
        // Goes out for erasing and for bringing back alike; the flag says which.
        CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.objectErased(object, object.erased_); });
    }
    if (object.readers_ == 1 && std::exchange(object.closeWaits_, false)) contain([&] { object.subClose(); });
}

void ObjectKeeper::tellUndone(CxDbObject& object) {
    // The news then comes with the closing or with the entry that waits, not twice.
    if (object.readers_ || object.newsWaits_)
        object.setModified();
    else
        tellNow(object);
}

OpenedObject openObject(CxDbObjectId id, Access access, const CxRxClass* wanted, const OpenOptions& options) {
    return ObjectKeeper::open(id, access, wanted, options);
}

void closeObject(CxDbObject& object, Access access) { ObjectKeeper::close(object, access); }

void revertObject(CxDbObject& object, uint64_t undoMark) { ObjectKeeper::revert(object, undoMark); }

WriteAccess::WriteAccess(const CxDbObject& object) : object_(const_cast<CxDbObject&>(object)) {
    status_ = ObjectKeeper::raise(object_);
}

WriteAccess::~WriteAccess() {
    if (status_ == Crvx::eOk) ObjectKeeper::lower(object_);
}
