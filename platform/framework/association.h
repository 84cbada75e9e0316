// Work that is due after certain objects have changed: an intersection follows its roads, a profile is led through
// locked points.
//
// An action belongs to the object for which it works; it is filed, cloned and erased with it. It names the objects that
// it depends on. A change of one that is relevant makes it due. Due actions are evaluated when the outermost command
// ends, before the objects that were deferred; without a command when the change is over. The lowest
// rank comes first. What an action changes while it is evaluated does not make it due again, and nothing is due after
// undo and redo.
#pragma once

#include "platform/framework/relations.h"
#include "platform/host/db/object.h"

#include <vector>

/// What the host knows of an action.
class CxDbAssocActionBody : public CxDbObject {
public:
    static constexpr int32_t ready = 0, done = 5; // done: for good, it is never evaluated again

    CxDbObjectIdArray dependencies() const;
    void removeAllDependencies();
    int32_t status() const;
    void setStatus(int32_t status);

    void fields(FieldList& file) override;

protected:
    struct Dependency {
        CxDbObjectId id;
        uint32_t rank = 0;
        void fields(FieldList& file);
    };
    std::vector<Dependency> dependencies_;

private:
    int32_t status_ = ready;
};

class RvcDbAssocActionBody : public CxDbAssocActionBody {
public:
    /// Makes an action of a class for an object. Null: the class makes none, or the owner is in no drawing.
    static CxDbObjectId create(const CxRxClass* body, CxDbObjectId owner, int32_t kind = 0);
    /// Finds the object's action of this class and kind; null when it has none.
    static CxDbObjectId find(CxDbObjectId owner, const CxRxClass* body, int32_t kind = 0);

    int32_t kind() const;
    /// Makes the action depend on an object, once only; of several ranks the highest counts.
    void dependOn(CxDbObjectId id, uint32_t rank = 0);
    uint32_t rank() const;

    /// Does the work of an action at once if it is due, for those who build on it before the command ends.
    static void evaluateIfDue(CxDbObjectId action);
    /// Does the work. The action is open for write.
    virtual Crvx::ErrorStatus onEvaluate() { return Crvx::eOk; }
    virtual Crvx::ErrorStatus onDependencyErased(CxDbObjectId) { return Crvx::eOk; }
    /// Whether the content of an object that the action depends on matters to it, see TesDbEntity::isBuiltFrom.
    virtual bool isBuiltFrom(CxDbObjectId) const { return true; }
    /// Whether the change makes the action due. The action is open for write: it may note what has changed.
    virtual bool isRelevantObjectChange(const RelatedChange&) { return true; }

    /// Evaluates the action if it is due because others caused that while the queue of a command was worked off.
    bool commandEnded(std::string_view command) override;
    void fields(FieldList& file) override;

private:
    int32_t kind_ = 0;
};
