/*
 * Folds values, ids and last changes into one number by combinedRevision, so the order of the
 * calls counts too.
 */
#include "roadway/common/content_state.h"

#include "platform/host/db/object.h"
#include "platform/host/db/object_table.h"
#include "roadway/common/revision.h"

void ContentState::add(uint64_t value) { number_ = combinedRevision(number_, value); }

void ContentState::add(CxDbObjectId id) {
    const CxDbObject* object = objectBehind(id);
    // One object open for writing unsettles the state for good.
    isSettled_ &= !object || !object->isOpenForWrite();
    add(id.value());
    add(object ? object->lastChange() : 0);
}
