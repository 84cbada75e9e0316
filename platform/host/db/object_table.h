// Where a drawing keeps its objects.
#pragma once

#include "platform/host/db/object_id.h"

#include <array>
#include <memory>
#include <vector>

/// Objects by handle. Finding one takes three steps whatever their number; handles are given one after the other, so
/// the tree is dense, and a gap costs nothing.
class ObjectTable {
public:
    ObjectTable();
    ~ObjectTable();

    CxDbObject* at(uint64_t handle) const {
        const size_t branch = handle >> (2 * levelBits);
        if (branch >= branches_.size() || !branches_[branch]) return nullptr;
        const auto& leaf = (*branches_[branch])[handle >> levelBits & levelMask];
        return leaf ? (*leaf)[handle & levelMask].get() : nullptr;
    }
    /// Puts an object at a handle, in place of the one that was there.
    CxDbObject& put(uint64_t handle, std::unique_ptr<CxDbObject> object);
    void clear();

    /// The object with the next handle after this one; null after the last.
    CxDbObject* after(uint64_t handle) const;

private:
    static constexpr int levelBits = 9;
    static constexpr size_t levelSize = size_t{1} << levelBits, levelMask = levelSize - 1;
    using Leaf = std::array<std::unique_ptr<CxDbObject>, levelSize>;
    using Branch = std::array<std::unique_ptr<Leaf>, levelSize>;

    std::vector<std::unique_ptr<Branch>> branches_;
};

/// The object behind an id, erased or not; null when there is none. Costs a few nanoseconds and opens nothing.
CxDbObject* objectBehind(CxDbObjectId id);
