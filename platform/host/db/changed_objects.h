// For those who keep something about each object of a class.
#pragma once

#include "platform/host/db/object_id.h"

class CxDbDatabase;
class CxRxClass;

/// Tells which objects of a class have changed in a drawing since the last question. The answer costs what has changed,
/// however many objects there are.
class ChangedObjects {
public:
    ChangedObjects(const CxRxClass* type, CxDbDatabase& drawing) : type_(type), drawing_(drawing) {}

    /// The objects that are new, have changed, were erased or came back; at first all. One that was open for write
    /// comes once more when it has closed, for it may have gone on changing.
    CxDbObjectIdArray take();

private:
    const CxRxClass* type_;
    CxDbDatabase& drawing_;
    uint64_t lastLook_ = 0; // 0: nobody has asked
};
