// Copying objects within a drawing and into others.
//
// Each object is cloned with all that it owns (`CxDbObject::subDeepClone`). Into another drawing comes along what the
// objects hold by hard pointers; table records and dictionary entries whose name is there already are not copied, ids
// then name the existing one. When all are made, ids that name cloned objects are translated everywhere. Any other id
// stays within a drawing and becomes null across drawings.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"

#include <functional>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

enum class CloneContext { copy = 0, block = 1, explode = 2, insert = 3, writeOut = 4, attach = 5, object = 8 };

/// Tells which clone each object got.
class IdMap {
public:
    IdMap(CloneContext context, CxDbDatabase* from, CxDbDatabase* to) : context(context), from(from), to(to) {}

    CloneContext context;
    CxDbDatabase* from;
    CxDbDatabase* to;
    /// The first failure; all that can be cloned is there nevertheless.
    Crvx::ErrorStatus status = Crvx::eOk;

    /// The clone of an object; null when it was not cloned, or not yet.
    CxDbObjectId find(CxDbObjectId source) const {
        const auto found = clones_.find(source);
        return found == clones_.end() ? CxDbObjectId() : found->second;
    }
    /// What a clone names in place of an object that its source names.
    CxDbObjectId translated(CxDbObjectId id) const;
    /// Whether the object is among those that are cloned, perhaps later. Into another drawing more may come along:
    /// there ids that name nothing cloned become null by themselves.
    bool covers(CxDbObjectId source) const { return expected_.contains(source) || clones_.contains(source); }
    /// Adds a clone that a class makes beyond what was asked for: other clones that named the source name it from now
    /// on.
    void add(CxDbObjectId source, CxDbObjectId clone) { clones_[source] = clone; }
    /// Lets a clone stand by itself and not for its source: others go on naming the source, but for clones like it.
    void setApart(CxDbObjectId source) { apart_.insert(source); }
    /// Has an object cloned too that belongs to a cloned one without being owned by it.
    void include(CxDbObjectId source) { included_.push_back(source); }
    const std::unordered_map<CxDbObjectId, CxDbObjectId>& all() const { return clones_; }

private:
    friend class Cloning;
    std::unordered_map<CxDbObjectId, CxDbObjectId> clones_;
    std::unordered_set<CxDbObjectId> expected_, apart_;
    std::vector<CxDbObjectId> included_;
};

/// Clones objects. The owner decides on the drawing that the clones go to; without one each goes to the owner of its
/// source. A clone in a dictionary gets a free name: "Road (1)".
IdMap cloneObjects(const CxDbObjectIdArray& sources, CxDbObjectId owner = {},
                   CloneContext context = CloneContext::copy);

/// Copies everything of the one drawing into the other, in place and with its names; or what lies in its model space,
/// with what that needs.
IdMap insertDrawing(CxDbDatabase& into, CxDbDatabase& from, bool modelSpaceOnly = false);

/// Copies the objects into a new drawing.
std::unique_ptr<CxDbDatabase> writeOut(const CxDbObjectIdArray& objects);

/// What a drawing has of the objects of another one already, by source.
struct KnownClones {
    std::unordered_map<CxDbObjectId, CxDbObjectId> current;  // these stay as they are
    std::unordered_map<CxDbObjectId, CxDbObjectId> outdated; // these take over the content of their sources
    /// Gives a clone the content of its source; ids in there are translated afterwards.
    std::function<Crvx::ErrorStatus(CxDbObject& clone, const CxDbObject& source)> takeOver;
    /// The owner of an entity that is new here. Null: it is left out, and ids that name it become null.
    std::function<CxDbObjectId(const CxDbObject& source)> ownerOfNew;
};

/// Brings the clone of an object in another drawing up to date, with the clones of all that it holds.
IdMap updateClone(CxDbObjectId source, const KnownClones& known, CxDbDatabase& drawing);
