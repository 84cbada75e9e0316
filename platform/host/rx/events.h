// Who wants to hear of changes in drawings derives from CxRxEventReactor and adds itself to the host's CxRxEvent.
#pragma once

#include "platform/common/contain.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class CxDbDatabase;
class CxDbObject;
class IdMap;

/// Hears of changes in drawings when they are complete. A reactor may open and change any object, the one that it hears
/// of too; what it changes is told after it has returned.
class CxRxEventReactor : public CxRxObject {
public:
    virtual void drawingRead(CxDbDatabase&) {}
    /// A drawing closes; it is the working one while this runs.
    virtual void drawingClosing(CxDbDatabase&) {}
    /// A drawing is saved, and its file not yet written: what is stored now gets into it.
    virtual void drawingSaving(CxDbDatabase&, const std::string& /*path*/) {}
    virtual void drawingSaved(CxDbDatabase&, const std::string& /*path*/) {}
    /// An object was added, and its maker has closed it.
    virtual void objectAdded(CxDbObject&) {}
    /// An object was modified; comes once for each time that it closes so.
    virtual void objectModified(CxDbObject&) {}
    /// An object is erased, and `erase` not over yet; erasing is false when the object comes back.
    virtual void objectErased(CxDbObject&, bool /*erasing*/) {}
    /// An object was cloned. All that are cloned together have their ids, and none of them was told as added.
    virtual void objectCopied(CxDbObject& /*source*/, CxDbObject& /*copy*/) {}
    /// Objects were cloned together, and all clones are closed.
    virtual void objectsCloned(const IdMap&) {}
    /// A change is over, and everybody has heard of it: a command with its queue, undo or redo, or what was changed
    /// outside of these. Whatever is derived follows now. Comes again when a command has more to do after that.
    virtual void changeEnded() {}
    virtual void viewDropped(CxDbDatabase&, int64_t /*viewKey*/) {}
    /// The outermost command ends; its queue is not worked off yet.
    virtual void commandEnding(CxDbDatabase&) {}
};

/// The host's list of reactors: `CxRxEvent::host()`, or "CxRxEvent" in the system registry.
class CxRxEvent : public CxRxObject {
public:
    static CxRxEvent& host();

    void add(CxRxEventReactor* reactor);
    void remove(CxRxEventReactor* reactor);
    /// Calls all reactors in the order of their adding. One that is removed meanwhile is not called any more, one that
    /// is added meanwhile hears from the next event on. An exception of one keeps the event from nobody else.
    template <class Event> void tell(Event&& event) {
        ++telling_;
        for (size_t i = 0, known = reactors_.size(); i < known; ++i)
            if (CxRxEventReactor* reactor = reactors_[i]) contain([&] { event(*reactor); });
        if (--telling_ == 0) std::erase(reactors_, nullptr);
    }

private:
    std::vector<CxRxEventReactor*> reactors_; // null: removed while events were told
    int telling_ = 0;
};
