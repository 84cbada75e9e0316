// Whether objects are still as they were when something was found out about them.
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>

/// A number that stands for the present content of some objects, and for some values: it is another one as soon as one
/// of them changes. Nothing is opened for it.
class ContentState {
public:
    void add(uint64_t value);
    /// Adds an object with its content.
    void add(CxDbObjectId object);
    /// 0: an object is in the middle of a change, and nothing lasts that is found out now.
    uint64_t number() const { return isSettled_ ? number_ : 0; }

private:
    uint64_t number_ = 1;
    bool isSettled_ = true;
};
