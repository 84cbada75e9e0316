// Derived data: whatever can be made again from other objects of the drawing.
//
// A derived object notes what it was made from and compares that with what is there now. It is not undone: for undo it
// files only what users set on it.
//
// One pass goes through all derived objects that have changed themselves or depend on what has changed, sources first.
// Who depends on a layer takes part when an entity on it changes.
// It comes when a change is over: a command, undo or redo, or what was changed outside of these. How it makes objects
// again is not recorded; what others change when they hear of that is, except after undo and redo. Objects that are
// made from each other in a circle come as often as there are objects in the pass.
#pragma once

#include "platform/host/db/object_id.h"

#include <optional>

class DerivedObject {
public:
    virtual ~DerivedObject() = default;
    /// Compares what the object was made from with what is there now, and makes it again where that differs. It is open
    /// for read.
    virtual void followSources() = 0;
    /// A number that stands for what others build on: the same for the same content, also in a drawing that was opened
    /// again. 0: nothing is built on the object, or it is not derived now.
    virtual uint64_t contentSignature() const { return 0; }
};

/// The signature of an object's content, 0 while it is erased; none: the object is not derived.
std::optional<uint64_t> contentSignatureOf(CxDbObjectId object);

/// Lets an object take part in the next pass, if it is derived. Those whose sources have changed do so by themselves.
void followLater(CxDbObjectId object);
/// Lets all objects that name this one take part in the next pass, as far as they are derived.
void letDependentsFollow(CxDbObjectId object);
/// Has everything that is built from an object, directly or not, drawn anew and take part in the next pass.
void followUndone(CxDbObjectId object);
/// Lets the derived data of a drawing follow now, for those who build on it before the change is over. That of others
/// waits: what some of it shows depends on the drawing that the user works on.
void followChanges(const CxDbDatabase& drawing);
