// Objects about which the same is asked again and again.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/host/db/object_id.h"

#include <memory>

/// Some objects that matter together, since something follows from all of them. Whoever asks what has become of them
/// pays for what has changed in the drawing since the last question, however many there are.
class ObjectGroup {
public:
    /// Adds objects. Null ids are passed over, and so are objects that it has.
    void add(const CxDbObjectIdArray& ids);
    /// Takes other objects in place of those that it has: all of them, each once and in handle order, and which of them
    /// are new. Only these are looked at.
    void replace(CxDbObjectIdArray all, const CxDbObjectIdArray& added);

    bool isEmpty() const { return ids_->empty(); }
    /// All objects, each once and in handle order.
    const CxDbObjectIdArray& ids() const {
        if (!isSorted_) sort();
        return *ids_;
    }
    /// The same for those who keep it: the list of a group never changes.
    std::shared_ptr<const CxDbObjectIdArray> sharedIds() const;
    bool contains(CxDbObjectId id) const;

    /// The objects that are erased.
    const CxDbObjectIdArray& erased() const {
        if (!isEmpty()) look();
        return erased_;
    }
    /// A number that is another one as soon as any of the objects has changed; 0 while somebody may be changing one.
    uint64_t content() const {
        if (!isEmpty()) look();
        return open_.empty() ? content_ : 0;
    }

private:
    void sort() const;
    void look() const;
    void lookAt(CxDbObjectId id) const;

    mutable CopyOnWrite<CxDbObjectIdArray> ids_;
    mutable bool isSorted_ = true;
    // What was found when somebody last looked
    mutable uint64_t lastLook_ = 0;           // 0: nobody has
    mutable CxDbObjectIdArray erased_, open_; // open for write: they may go on changing
    mutable uint64_t content_ = 1;
};
