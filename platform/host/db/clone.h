// Copying objects within a drawing and into others.
//
// First every object is cloned (`CxDbObject::subDeepClone`), with all that it owns. When all are made, ids that name
// cloned objects are translated everywhere. A hard pointer to anything else stays within a drawing and becomes null
// across drawings, as a soft one does.
#pragma once

#include "platform/host/db/object_id.h"

#include <memory>
#include <unordered_map>

enum class CloneContext { copy = 0, block = 1, explode = 2, insert = 3, writeOut = 4, attach = 5, object = 8 };

/// Which clone an object got.
class IdMap {
public:
    IdMap(CloneContext context, CxDbDatabase* from, CxDbDatabase* to) : context(context), from(from), to(to) {}

    CloneContext context;
    CxDbDatabase* from;
    CxDbDatabase* to;

    /// Null when it was not cloned.
    CxDbObjectId find(CxDbObjectId source) const {
        const auto found = clones_.find(source);
        return found == clones_.end() ? CxDbObjectId() : found->second;
    }
    void set(CxDbObjectId source, CxDbObjectId clone) {
        if (clones_.insert_or_assign(source, clone).second) sources_.push_back(source);
    }
    /// In the order of cloning.
    const CxDbObjectIdArray& sources() const { return sources_; }

private:
    std::unordered_map<CxDbObjectId, CxDbObjectId> clones_;
    CxDbObjectIdArray sources_;
};

/// The owner lies in the drawing that the clones go to. Without one, each clone goes to the owner of its source.
IdMap cloneObjects(const CxDbObjectIdArray& sources, CxDbObjectId owner = {},
                   CloneContext context = CloneContext::copy);

/// Everything of the one drawing into the other, in place and with its names. Table records and dictionary entries
/// whose name the other has already are not copied; ids then name the existing one.
IdMap insertDrawing(CxDbDatabase& into, CxDbDatabase& from, bool modelSpaceOnly = false);

/// The objects into a new drawing, with all that they hold by hard pointers.
std::unique_ptr<CxDbDatabase> writeOut(const CxDbObjectIdArray& objects);
