/*
 * Finds what changed since the previous call by comparing change numbers. The first call gives all
 * objects of the class; later ones ask the latest changes and, where these cannot answer, compare
 * the number of each object.
 */
#include "platform/host/db/changed_objects.h"

#include "platform/host/db/database.h"
#include "platform/host/db/latest_changes.h"
#include "platform/host/db/object.h"
#include "platform/host/db/object_table.h"

#include <algorithm>
#include <utility>

CxDbObjectIdArray ChangedObjects::take() {
    // The new look is stored before collecting starts, and the old one serves as the limit.
    const uint64_t before = std::exchange(lastLook_, LatestChanges::look());
    CxDbObjectIdArray changed;
    const auto takeOwn = [&](CxDbObjectId id) {
        const CxRxClass* type = id.runtimeClass();
        if (type && type->derivesFrom(type_) && id.database() == &drawing_) changed.push_back(id);
    };
    if (before == 0)
        changed = everyObjectOf(type_, &drawing_);
    else if (before != lastLook_ && !LatestChanges::forEachSince(before, takeOwn))
        for (const CxDbObjectId id : everyObjectOf(type_, &drawing_))
            if (objectBehind(id)->lastChange() > before) changed.push_back(id);
    // Sorting brings repeated ids together, since unique drops only neighbours.
    std::ranges::sort(changed);
    changed.erase(std::ranges::unique(changed).begin(), changed.end());
    return changed;
}
