/*
 * Keeps objects in a tree that put grows on demand and after walks in handle order, passing over
 * absent branches and leaves whole.
 */
#include "platform/host/db/object_table.h"

#include "platform/host/db/object.h"

// Defined here because deleting the owned objects needs the complete CxDbObject.
ObjectTable::ObjectTable() = default;
ObjectTable::~ObjectTable() { clear(); }

CxDbObject& ObjectTable::put(uint64_t handle, std::unique_ptr<CxDbObject> object) {
    // Handle 262657 is 262144 + 512 + 1: branch 1, leaf 1, place 1.
    const size_t branch = handle >> (2 * levelBits);
    if (branch >= branches_.size()) branches_.resize(branch + 1);
    if (!branches_[branch]) branches_[branch] = std::make_unique<Branch>();
    auto& leaf = (*branches_[branch])[handle >> levelBits & levelMask];
    if (!leaf) leaf = std::make_unique<Leaf>();
    auto& place = (*leaf)[handle & levelMask];
    // Destroys any object that was here, so pointers to it dangle.
    place = std::move(object);
    return *place;
}

void ObjectTable::clear() { branches_.clear(); }

CxDbObject* ObjectTable::after(uint64_t handle) const {
    for (++handle; handle >> (2 * levelBits) < branches_.size();) {
        const auto& branch = branches_[handle >> (2 * levelBits)];
        if (!branch) {
            // From handle 5 in an absent branch 0 the walk goes on at 262144.
            handle = ((handle >> (2 * levelBits)) + 1) << (2 * levelBits);
            continue;
        }
        const auto& leaf = (*branch)[handle >> levelBits & levelMask];
        if (!leaf) {
            handle = ((handle >> levelBits) + 1) << levelBits;
            continue;
        }
        if (CxDbObject* object = (*leaf)[handle & levelMask].get()) return object;
        ++handle;
    }
    return nullptr;
}
