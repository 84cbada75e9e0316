/*
 * Copies objects within a drawing or into another. Each entry function sets up a Cloning, notes
 * all sources with expect, makes the copies with clone or import, and ends with finish. Until then
 * the copies stay open and still name the objects of their sources; finish fetches what they need,
 * translates their ids and closes them. The IdMap is shared by all steps and prevents an object
 * from being cloned twice.
 */
#include "platform/host/db/clone.h"

#include "platform/host/db/object_keeper.h"
#include "platform/host/db/tables.h"
#include "platform/host/rx/events.h"

#include <utility>

/// Makes clones, keeps them open until their ids are translated, then closes them.
class Cloning {
public:
    // Known clones that are current go into the map at once: import then returns them untouched,
    // and ids that name their sources are translated to them.
    Cloning(CloneContext context, CxDbDatabase& from, CxDbDatabase& to, const KnownClones* knownClones = nullptr)
        : ids_(context, &from, &to),
          known_(knownClones) {
        if (known_) ids_.clones_ = known_->current;
        // Counts up for as long as copies in the target may hold ids that are not translated; the
        // destructor counts down on every way out.
        ++ObjectKeeper::idsInFlux(to);
    }
    ~Cloning() { --ObjectKeeper::idsInFlux(*ids_.to); }
    // A copy of this would count down a second time for one count up.
    Cloning(const Cloning&) = delete;
    Cloning& operator=(const Cloning&) = delete;

    /// Notes an object with all that it owns, so that `IdMap::covers` knows them while the first ones are cloned.
    void expect(CxDbObjectId source) {
        // An object noted before ends the recursion here, so what it owns is not gone through
        // again.
        if (const auto object = open<CxDbObject>(source, Access::read); object && ids_.expected_.insert(source).second)
            for (const CxDbObjectId owned : object->ownedObjects())
                expect(owned);
    }

    /// Clones an object with all that it owns. Null when its class leaves it out.
    CxDbObjectId clone(CxDbObjectId sourceId, CxDbObjectId owner, bool primary = true) {
        // This also catches objects that came along with their owner or through a reference before
        // their own turn.
        if (const CxDbObjectId known = ids_.find(sourceId); !known.isNull()) return known;
        const auto source = open<CxDbObject>(sourceId, Access::read);
        auto copy = source ? copyOf(*source, owner, primary) : Opened<CxDbObject>(source.status());
        if (!copy) {
            // Only the first failure is kept, and the other sources go on being cloned.
            if (!ids_.status) ids_.status = copy.status();
            return {};
        }
        const CxDbObjectId copyId = copy->objectId();
        // Entered before the owned objects are cloned, so that any way back to this source finds
        // the copy instead of starting another.
        ids_.clones_[sourceId] = copyId;
        workOnCopy(copyId);
        // Only a primary clone is entered in a dictionary here; owned objects are cloned with
        // primary false. When the owner is no dictionary, the open gives nothing and the step is
        // skipped.
        if (primary)
            if (auto dictionary = open<ObjectDictionary>(owner, Access::write))
                dictionary->adopt(*copy, nameOf(*source));
        // The copy is moved away here, which is why its id was taken earlier.
        clones_.push_back({sourceId, std::move(copy)});
        // A clone that is brought up to date keeps the objects of its own that are no entities, so
        // those of the source are not cloned beside them. Owned entities still go through.
        const bool hasOwn = known_ && known_->outdated.contains(sourceId); // property sets and the like
        for (const CxDbObjectId owned : source->ownedObjects())
            if (owned.isAlive() && !(hasOwn && !isEntity(owned))) clone(owned, copyId, false);
        return copyId;
    }

    /// The counterpart of an object in the other drawing: what has its name there, else a clone.
    CxDbObjectId import(CxDbObjectId sourceId) {
        if (const CxDbObjectId known = ids_.find(sourceId); !known.isNull()) return known;
        // Settings stand for each other and are not cloned. This also ends the climb from owner to
        // owner.
        if (sourceId == ids_.from->settings()) {
            ids_.add(sourceId, ids_.to->settings());
            return ids_.to->settings();
        }
        const auto source = open<CxDbObject>(sourceId, Access::read);
        if (!source) return {};
        // Entities are not matched by name when clones are known. An outdated one takes over the
        // content where it is, so it needs no owner; a new one goes where ownerOfNew says, and
        // null leaves it out.
        if (known_ && isEntity(sourceId)) {
            if (known_->outdated.contains(sourceId)) return clone(sourceId, {}, false);
            const CxDbObjectId owner = known_->ownerOfNew(*source);
            return owner.isNull() ? owner : clone(sourceId, owner);
        }
        // The owner has to be there first, as the counterpart is looked for in it. If it gets
        // cloned, it brings all that it owns, perhaps this source too.
        const CxDbObjectId owner = import(source->ownerId());
        if (owner.isNull() && !source->ownerId().isNull()) return {};                         // left out with its owner
        if (const CxDbObjectId cloned = ids_.find(sourceId); !cloned.isNull()) return cloned; // with its owner
        const CxDbObjectId existing = counterpart(*source, owner);
        if (existing.isNull()) return clone(sourceId, owner);
        // Only the map learns of the existing object. It is not among the clones, so finish leaves
        // its fields alone.
        ids_.add(sourceId, existing);
        return existing;
    }

    // The order matters: everything must be in the map before ids are translated, and ids must be
    // translated before reactors see the copies or the copies close.
    IdMap finish() {
        cloneIncluded();
        // Within one drawing the copies can go on naming the same objects, so nothing has to be
        // fetched. The loop goes by index because imports append to the vector, which would
        // invalidate iterators.
        if (ids_.from != ids_.to)
            for (size_t i = 0; i < clones_.size(); ++i) { // grows meanwhile
                importReferences(*clones_[i].copy);
                cloneIncluded();
            }
        bool isApart = false; // the one whose ids are translated
        // Say A is set apart, and A and B are both cloned and name A. The clone of B goes on
        // naming the old A, while the clone of A names the new one, because isApart holds for it.
        const FieldList::Visitor translate = [&](CxDbObjectId& id, bool) {
            if (isApart || !ids_.apart_.contains(id)) id = ids_.translated(id);
        };
        for (auto& [source, copy] : clones_) {
            isApart = ids_.apart_.contains(source);
            FieldList ids(translate);
            copy->fields(ids);
        }
        for (const auto& [sourceId, copy] : clones_)
            if (const auto source = open<CxDbObject>(sourceId, Access::read))
                CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.objectCopied(*source, *copy); });
        clones_.clear(); // now they close, and are told as added
        // Told after the clones have closed, so that listeners can open them.
        CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.objectsCloned(ids_); });
        return ids_;
    }

private:
    // Holds the copy open; dropping the entry closes it.
    struct Clone {
        CxDbObjectId source;
        Opened<CxDbObject> copy;
    };

    // Makes a new copy through the class of the source, or reopens the outdated clone for write
    // and has it take over the content. A failed takeover gives its status in place of the object.
    Opened<CxDbObject> copyOf(CxDbObject& source, CxDbObjectId owner, bool primary) {
        if (!known_) return source.subDeepClone(owner, ids_, primary);
        const auto old = known_->outdated.find(source.objectId());
        if (old == known_->outdated.end()) return source.subDeepClone(owner, ids_, primary);
        auto copy = open<CxDbObject>(old->second, Access::write);
        if (!copy) return copy;
        const auto status = known_->takeOver(*copy, source);
        return status ? Opened<CxDbObject>(status) : std::move(copy);
    }

    static bool isEntity(CxDbObjectId id) { return id.runtimeClass()->derivesFrom(descriptorOf<CxDbEntity>()); }

    // Empty when the owner is no dictionary.
    static std::string nameOf(const CxDbObject& object) {
        const auto dictionary = open<ObjectDictionary>(object.ownerId(), Access::read);
        return dictionary ? dictionary->nameOf(object.objectId()) : std::string();
    }

    /// What the other drawing has in place of an object already: tables, and what its owner there has for it.
    CxDbObjectId counterpart(const CxDbObject& source, CxDbObjectId owner) {
        // Tables are matched by the member of the settings that holds them, not by name. Anything
        // else owned by the settings gives null and is cloned by the caller.
        if (owner == ids_.to->settings()) {
            const auto theirs = open<DrawingSettings>(ids_.from->settings(), Access::read);
            const auto ours = open<DrawingSettings>(owner, Access::read);
            for (const auto table : DrawingSettings::tables)
                if (*theirs.*table == source.objectId()) return *ours.*table;
            return {};
        }
        const auto container = open<CxDbObject>(owner, Access::write);
        return container ? container->counterpartOf(source) : CxDbObjectId();
    }

    /// Clones what belongs to the objects that were cloned so far.
    void cloneIncluded() {
        // The list is emptied before its entries are cloned, since cloning may include more; the
        // outer loop takes those up.
        while (!ids_.included_.empty())
            for (const CxDbObjectId source : std::exchange(ids_.included_, {})) {
                // Importing the owner may already clone the source with it; clone then finds it in
                // the map.
                const CxDbObjectId owner = objectBehind(source)->ownerId();
                clone(source, ids_.from == ids_.to ? owner : import(owner));
            }
    }

    /// Imports what a copy needs: until its ids are translated it refers to the same objects as its source.
    void importReferences(CxDbObject& copy) {
        // The ids are collected first and imported afterwards, so that no cloning goes on while
        // the fields of the copy are being walked. Pointers that are not hard bring nothing along
        // and are just translated later.
        CxDbObjectIdArray held;
        const FieldList::Visitor collect = [&](CxDbObjectId& id, bool hard) {
            if (hard && !id.isNull()) held.push_back(id);
        };
        FieldList references(collect);
        copy.fields(references);
        for (const CxDbObjectId id : held)
            if (id.database() == ids_.from && id.isAlive()) import(id);
    }

    IdMap ids_;
    const KnownClones* known_;
    std::vector<Clone> clones_;
};

// An id that already lies in the target drawing stays as it is, even if nothing was cloned for it.
CxDbObjectId IdMap::translated(CxDbObjectId id) const {
    if (const CxDbObjectId clone = find(id); !clone.isNull()) return clone;
    return from == to || id.database() == to ? id : CxDbObjectId();
}

// The way for classes without special needs: copy the object, add it to the target under the new
// owner and hand it back open for write, so that its ids can be translated.
Opened<CxDbObject> CxDbObject::subDeepClone(CxDbObjectId owner, IdMap& ids, bool) {
    auto copy = clone(ids.context == CloneContext::writeOut ? FilerKind::wblockClone : FilerKind::copy);
    if (!copy) return Crvx::eCreationFailed;
    return {ObjectKeeper::add(*ids.to, std::move(copy), owner, true), Access::write};
}

// The source drawing is that of the first id, so all sources have to come from one drawing. An
// empty list gives an empty map.
IdMap cloneObjects(const CxDbObjectIdArray& sources, CxDbObjectId owner, CloneContext context) {
    CxDbDatabase* from = sources.empty() ? nullptr : sources.front().database();
    CxDbDatabase* to = owner.isNull() ? from : owner.database();
    if (!from || !to) return {context, from, to};
    const CommandScope whole(*to); // copies may put off work until all that they name is there
    Cloning cloning(context, *from, *to);
    // All are noted before the first is cloned, so that covers gives the right answer for those
    // still to come.
    for (const CxDbObjectId source : sources)
        cloning.expect(source);
    for (const CxDbObjectId source : sources)
        if (source.isAlive()) cloning.clone(source, owner.isNull() ? objectBehind(source)->ownerId() : owner);
    return cloning.finish();
}

IdMap insertDrawing(CxDbDatabase& into, CxDbDatabase& from, bool modelSpaceOnly) {
    const auto sources = modelSpaceOnly ? open<CxDbBlockTableRecord>(from.modelSpace(), Access::read)->entities()
                                        : objectsOf<CxDbObject>(&from);
    const CommandScope whole(into); // what copies put off is done in the end
    // Declared after the command scope and so destroyed before it: the ids are no longer in flux
    // when the scope ends.
    Cloning cloning(CloneContext::insert, from, into);
    for (const CxDbObjectId source : sources)
        cloning.expect(source);
    for (const CxDbObjectId source : sources)
        cloning.import(source);
    return cloning.finish();
}

// Needs no list of what to renew: import finds the source in the outdated or current clones, or
// asks for an owner, and finish does the same for what the copies hold.
IdMap updateClone(CxDbObjectId source, const KnownClones& known, CxDbDatabase& drawing) {
    Cloning cloning(CloneContext::object, *source.database(), drawing, &known);
    cloning.expect(source);
    cloning.import(source);
    return cloning.finish();
}

// Without objects the new drawing is returned as it was made. Otherwise undo recording in it
// pauses while it is filled.
std::unique_ptr<CxDbDatabase> writeOut(const CxDbObjectIdArray& objects) {
    auto drawing = std::make_unique<CxDbDatabase>();
    CxDbDatabase* from = objects.empty() ? nullptr : objects.front().database();
    if (!from) return drawing;
    const UndoPause unrecorded(*drawing);
    Cloning cloning(CloneContext::writeOut, *from, *drawing);
    for (const CxDbObjectId object : objects)
        cloning.expect(object);
    for (const CxDbObjectId object : objects)
        cloning.import(object);
    cloning.finish();
    return drawing;
}
