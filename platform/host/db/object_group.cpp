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

/// Lets a sorted list have an object, or not.
static void setAmong(CxDbObjectId id, bool isOne, CxDbObjectIdArray& all) {
    if (isAmong(id, all) == isOne) return;
    const auto place = std::ranges::lower_bound(all, id);
    isOne ? all.insert(place, id) : all.erase(place);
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

void ObjectGroup::replace(CxDbObjectIdArray all, const CxDbObjectIdArray& added) {
    ids_ = std::move(all);
    isSorted_ = true;
    if (lastLook_ == 0) return;
    for (CxDbObjectIdArray* some : {&erased_, &open_})
        std::erase_if(*some, [this](CxDbObjectId id) { return !contains(id); });
    std::ranges::for_each(added, [this](CxDbObjectId id) { lookAt(id); });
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

/// Looks at the objects that have changed since the last look.
void ObjectGroup::look() const {
    const CxDbObjectIdArray& all = ids();
    const uint64_t before = std::exchange(lastLook_, LatestChanges::look());
    if (before == lastLook_ && open_.empty()) return;
    CxDbObjectIdArray changed = open_;
    const auto takeOwn = [&](CxDbObjectId id) {
        if (isAmong(id, all)) changed.push_back(id);
    };
    const bool areAllKnown = before != 0 && LatestChanges::forEachSince(before, takeOwn);
    if (!areAllKnown) {
        erased_.clear();
        open_.clear();
        content_ = 1;
    }
    for (const CxDbObjectId id : areAllKnown ? changed : all)
        lookAt(id);
}

void ObjectGroup::lookAt(CxDbObjectId id) const {
    const CxDbObject* object = objectBehind(id);
    if (!object) return;
    setAmong(id, object->isErased(), erased_);
    setAmong(id, object->isOpenForWrite(), open_);
    content_ = std::max(content_, object->lastChange() + 1);
}
