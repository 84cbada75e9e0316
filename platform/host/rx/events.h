// Who wants to hear of changes in drawings derives from CxRxEventReactor and adds itself to the host's CxRxEvent.
#pragma once

#include "platform/host/contain.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class CxDbDatabase;
class CxDbObject;
class IdMap;

/// Changes are told when they are complete. A reactor may open and change any object, the one that it hears of too;
/// what it changes is told after it has returned.
class CxRxEventReactor : public CxRxObject {
public:
    virtual void drawingRead(CxDbDatabase&) {}
    /// The drawing is the working one while this runs.
    virtual void drawingClosing(CxDbDatabase&) {}
    /// Before the file is written: what is stored now gets into it.
    virtual void drawingSaving(CxDbDatabase&, const std::string& /*path*/) {}
    virtual void drawingSaved(CxDbDatabase&, const std::string& /*path*/) {}
    virtual void objectsInserted(CxDbDatabase& /*into*/, const IdMap&, CxDbDatabase& /*from*/) {}
    /// When its maker has closed it.
    virtual void objectAdded(CxDbObject&) {}
    /// Once for each time that an object closes modified.
    virtual void objectModified(CxDbObject&) {}
    /// Inside `erase`; erasing is false when the object comes back.
    virtual void objectErased(CxDbObject&, bool /*erasing*/) {}
    /// When all that are cloned together have their ids, before the first of them is told as added.
    virtual void objectCopied(CxDbObject& /*source*/, CxDbObject& /*copy*/) {}
    /// Nothing that was added or modified is left to be told.
    virtual void allTold() {}
    virtual void viewDropped(CxDbDatabase&, int64_t /*viewKey*/) {}
    /// The outermost command, before its queue is worked off.
    virtual void commandEnding(CxDbDatabase&) {}
};

/// The host's list of reactors: `CxRxEvent::host()`, or "CxRxEvent" in the system registry.
class CxRxEvent : public CxRxObject {
public:
    static CxRxEvent& host();

    void add(CxRxEventReactor* reactor);
    void remove(CxRxEventReactor* reactor);
    /// Calls all in the order of their adding. One that is removed meanwhile is not called any more, one that is added
    /// meanwhile hears from the next event on. An exception of one keeps the event from nobody else.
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
