#include "platform/host/db/clone.h"

#include "platform/host/db/object_keeper.h"
#include "platform/host/rx/events.h"

namespace {

/// While ids are exchanged in a drawing.
class FluxScope {
public:
    explicit FluxScope(CxDbDatabase& drawing) : count_(ObjectKeeper::idsInFlux(drawing)) { ++count_; }
    ~FluxScope() { --count_; }
    FluxScope(const FluxScope&) = delete;
    FluxScope& operator=(const FluxScope&) = delete;

private:
    int& count_;
};

/// Makes clones, keeps them open until their ids are translated, then closes them.
class Cloning {
public:
    explicit Cloning(IdMap& ids) : ids_(ids) {}

    /// With all that the source owns.
    void clone(CxDbObjectId sourceId, CxDbObjectId owner, bool primary) {
        auto source = open<CxDbObject>(sourceId, Access::read);
        if (!source || !ids_.find(sourceId).isNull()) return;
        auto copy = source->subDeepClone(owner, ids_, primary);
        if (!copy) return;
        const CxDbObjectId copyId = copy->objectId();
        ids_.set(sourceId, copyId);
        clones_.push_back(std::move(copy));
        for (const CxDbObjectId owned : source->ownedObjects())
            clone(owned, copyId, false);
    }

    void translate() {
        const FieldList::Visitor visitor = [this](CxDbObjectId& id, bool) {
            if (const CxDbObjectId copy = ids_.find(id); !copy.isNull())
                id = copy;
            else if (ids_.from != ids_.to)
                id = {};
        };
        for (auto& copy : clones_) {
            FieldList ids(visitor);
            copy->fields(ids);
        }
    }

    void close() {
        for (auto& copy : clones_)
            copy.close();
        for (const CxDbObjectId sourceId : ids_.sources()) {
            auto source = open<CxDbObject>(sourceId, Access::read);
            auto copy = open<CxDbObject>(ids_.find(sourceId), Access::read);
            if (source && copy)
                CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.objectCopied(*source, *copy); });
        }
    }

private:
    IdMap& ids_;
    std::vector<Opened<CxDbObject>> clones_;
};

} // namespace

Opened<CxDbObject> CxDbObject::subDeepClone(CxDbObjectId owner, IdMap&, bool) {
    CxDbDatabase* drawing = owner.isNull() ? database() : owner.database();
    if (!drawing) return Crvx::eNoDatabase;
    return {ObjectKeeper::add(*drawing, clone(), owner, true), Access::write};
}

IdMap cloneObjects(const CxDbObjectIdArray& sources, CxDbObjectId owner, CloneContext context) {
    CxDbDatabase* from = sources.empty() ? nullptr : sources.front().database();
    CxDbDatabase* to = owner.isNull() ? from : owner.database();
    IdMap ids(context, from, to);
    if (!from || !to) return ids;
    const FluxScope flux(*to);
    Cloning cloning(ids);
    for (const CxDbObjectId source : sources)
        if (auto object = open<CxDbObject>(source, Access::read))
            cloning.clone(source, owner.isNull() ? object->ownerId() : owner, true);
    cloning.translate();
    cloning.close();
    return ids;
}
