#include "platform/host/db/object_group.h"

#include "platform/host/db/latest_changes.h"
#include "platform/host/db/object.h"
#include "platform/host/db/object_table.h"

#include <algorithm>
#include <utility>

/// Whether an object is in a sorted list. New objects come behind all others: most answers take one look.
static bool isAmong(CxDbObjectId id, const CxDbObjectIdArray& all) {
    return !all.empty() && id <= all.back() && std::ranges::binary_search(all, id);
}

void ObjectGroup::add(const CxDbObjectIdArray& ids) {
    // Those who gather objects from many places meet the same ones several times in a row.
    const CxDbObjectIdArray& known = *ids_;
    if (known.size() >= ids.size() && std::equal(ids.begin(), ids.end(), known.end() - std::ssize(ids))) return;
    CxDbObjectIdArray& all = ids_.write();
    all.insert(all.end(), ids.begin(), ids.end());
    isSorted_ = false;
    lastLook_ = 0;
}

void ObjectGroup::sort() const {
    CxDbObjectIdArray& all = ids_.write();
    std::ranges::sort(all);
    all.erase(std::ranges::unique(all).begin(), all.end());
    if (!all.empty() && all.front().isNull()) all.erase(all.begin());
    isSorted_ = true;
}

std::shared_ptr<const CxDbObjectIdArray> ObjectGroup::sharedIds() const {
    ids();
    return std::static_pointer_cast<const CxDbObjectIdArray>(ids_.held());
}

bool ObjectGroup::contains(CxDbObjectId id) const { return isAmong(id, ids()); }

/// Looks at all objects, unless none of them has changed since the last look.
void ObjectGroup::look() const {
    const CxDbObjectIdArray& all = ids();
    const uint64_t now = LatestChanges::look(), before = std::exchange(lastLook_, now);
    if (before == now && now != 0) return;
    const auto isOne = [&](CxDbObjectId id) { return isAmong(id, all); };
    if (before != 0 && !LatestChanges::mayInclude(before, isOne)) return;
    erased_.clear();
    content_ = 1;
    bool isSettled = true;
    for (const CxDbObjectId id : all) {
        const CxDbObject* object = objectBehind(id);
        if (!object) continue;
        if (object->isErased()) erased_.push_back(id);
        content_ = std::max(content_, object->lastChange() + 1);
        isSettled &= !object->isOpenForWrite();
    }
    if (!isSettled) content_ = lastLook_ = 0;
}
