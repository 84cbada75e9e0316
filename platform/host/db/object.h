// What lies in a drawing.
#pragma once

#include "platform/host/db/field_list.h"
#include "platform/host/db/open.h"
#include "platform/host/db/undo.h"
#include "platform/host/gi/drawable.h"

#include <memory>
#include <string_view>
#include <vector>

class CxDbAuditInfo;
class CxDbDxfFiler;
class IdMap;

/// An object belongs to its drawing and is opened by id (`open.h`), or to its maker while it is in none. Objects that
/// it owns are erased, brought back, copied and filed with it; others may go and come back with it too (`companions`).
///
/// A derived class lists its stored fields in `fields`. A member that reads calls `assertReadEnabled` first, one that
/// writes `assertWriteEnabled` or, for a change that it records itself, `undoRecord`.
class alignas(64) CxDbObject : public CxGiDrawable {
public:
    CxDbObject();
    ~CxDbObject() override;
    CxDbObject(const CxDbObject&) = delete;
    CxDbObject& operator=(const CxDbObject&) = delete;

    CxRxClass* isA() const { return class_ ? class_ : CxRxObject::isA(); }

    /// The object's id. Null while it is in no drawing, as are its owner and its drawing.
    CxDbObjectId objectId() const { return id_; }
    CxDbObjectId ownerId() const { return owner_; }
    virtual CxDbDatabase* database() const { return id_.database(); }
    /// The objects that this one owns, in the order of adding, erased ones too.
    CxDbObjectIdArray ownedObjects() const;

    bool isErased() const { return erased_; }
    /// Whether the object's drawing plays back undo or redo, the news about it included.
    bool isUndoing() const;
    /// Whether the object's drawing clones or inserts: ids are being exchanged.
    bool isCxDbObjectIdsInFlux() const;

    /// Calls the host's abort when the object lies in a drawing and is not open for read: that is a programming error.
    void assertReadEnabled() const {
        if (!readers_ && !id_.isNull()) abortUnopened("read");
    }
    /// Prepares a change. `autoUndo` files the whole object for undo, once a command and before its first change;
    /// `recordModified` marks it modified. Both also when the change is then refused; repeating it does no harm.
    void assertWriteEnabled(bool autoUndo = true, bool recordModified = true);
    /// Marks the object as changed although nobody wrote; needs no write access.
    void setModified();
    /// Whether all that has changed is how the object is drawn: its colour, layer, linetype. What is built from it
    /// stays.
    bool hasOnlyNewLook() const { return onlyNewLook_; }
    /// Whether the object has changed and nobody has been told yet.
    bool isModified() const { return modified_; }
    /// Whether somebody has the object open for write, and may be in the middle of a change.
    bool isOpenForWrite() const { return writers_ != 0; }
    /// The number of the object's latest change, which no other change has. While it stays, and nobody has the object
    /// open for write, the object is as it was.
    uint64_t lastChange() const { return lastChange_; }
    /// Tells of the change now, also between other events that are being told; the object stays open.
    void tellModified();
    /// Erases the object and tells at once. It keeps id and content; undo or `erase(false)` brings it back, with the
    /// objects that were erased with it. Needs write access.
    Crvx::ErrorStatus erase(bool erasing = true);
    /// Erases a derived object that its source does not give now, or brings it back. One that was erased by itself
    /// stays so.
    Crvx::ErrorStatus eraseWithSource(bool erasing);
    /// Whether the object was erased by itself, and not along with what it depends on.
    bool wasErasedAlone() const { return erased_ && !returnsWithOthers_; }

    /// Files all that is stored, the base's first.
    virtual void fields(FieldList& file);
    /// Reads or writes the object version, then `fields`.
    Crvx::ErrorStatus dwgInFields(FieldList& file);
    Crvx::ErrorStatus dwgOutFields(FieldList& file) const;
    /// Reads or writes groups, see `dxf.h`. A filer for files is refused: with eBadDxf, on writing eNotImplemented.
    Crvx::ErrorStatus dxfInFields(CxDbDxfFiler& filer);
    Crvx::ErrorStatus dxfOutFields(CxDbDxfFiler& filer) const;

    /// Begins a coded partial record, which is written before the change:
    ///     if (UndoRecord record = undoRecord(desc<RvcDbCorridor>()))
    ///         record.file().value(oldState);
    ///     assertWriteEnabled(false); // not the whole object too
    UndoRecord undoRecord(CxRxClass* addressee);
    /// Reads a partial record back, for undo and redo. A class that does not know the addressee hands it to its base.
    virtual Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee);

    /// Makes an object with the same content, in no drawing; null when its class has no factory.
    std::unique_ptr<CxDbObject> clone(FilerKind kind = FilerKind::copy) const;
    /// Takes over content only: id, handle, owner, layer and property sets stay. Shares nothing with its source.
    virtual Crvx::ErrorStatus copyFrom(const CxDbObject& other);

    virtual Crvx::ErrorStatus audit(CxDbAuditInfo& info);
    /// Prints what the object is; a derived class prints after its base.
    virtual void subList() const;
    virtual Crvx::ErrorStatus subGetClassID(Guid& id) const;
    /// Does what is due at every close; base first.
    virtual Crvx::ErrorStatus subClose() { return Crvx::eOk; }
    /// Does the object's part of erasing and of bringing back; another status than eOk leaves the object as it is. Not
    /// called by undo, nor asked when its owner is erased: then it is only told.
    virtual Crvx::ErrorStatus subErase(bool /*erasing*/) { return Crvx::eOk; }
    /// The objects that are of no use without this one, which does not own them, erased ones too: they are erased with
    /// it, and come back with it.
    virtual CxDbObjectIdArray companions() const { return {}; }
    /// Completes a new object. It is called once, when the maker closes the object after `add`: all that belongs to it
    /// is in place, and it is open for write. Clones and objects that are read or undone are not completed.
    virtual void finished() {}
    /// Does what `CommandScope::defer` put off to the end of a command. False: it is called again after the next
    /// command of the drawing.
    virtual bool commandEnded(std::string_view /*command*/) { return true; }
    /// Makes one clone, in the drawing of the new owner and open for write, so that it can get a free name; eOk without
    /// an object: leave this one out.
    virtual Opened<CxDbObject> subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary);
    /// When drawings are joined: gives the object that this one owns in place of an object of the other drawing.
    /// Containers of named objects answer the one of that name, and begin a container that they lack with `emptyOne`,
    /// so that its objects come one by one. Null: the object is copied. Open for write.
    virtual CxDbObjectId counterpartOf(const CxDbObject& /*source*/) { return {}; }
    /// Makes an empty container like this one; null: this is none, and is copied with all that it owns.
    virtual std::unique_ptr<CxDbObject> emptyOne() const { return nullptr; }

protected:
    /// Prepares a change of how the object is drawn, like `assertWriteEnabled`.
    void assertLookWriteEnabled();

private:
    friend class ObjectKeeper;
    [[noreturn]] void abortUnopened(const char* access) const;

    // What opening and closing need comes first: one line of the processor's cache, hence the alignment.
    CxRxClass* class_ = nullptr; // known while it is in a drawing
    uint32_t readers_ = 0;       // scopes that hold it open, for write too; the one that is told of it counts
    uint32_t writers_ = 0;
    enum class Reading : uint8_t { done, waiting, running } reading_ = Reading::done;
    bool erased_ = false;
    bool returnsWithOthers_ = false; // it was erased with another object, or comes back as soon as one is there
    bool modified_ = false, onlyNewLook_ = false;
    bool fresh_ = false;      // nobody has heard of it yet
    bool unfinished_ = false; // `finished` is still to come
    bool newsWaits_ = false;
    bool closeWaits_ = false; // a scope has ended while others hold it open
    bool workWaits_ = false;  // it was deferred, and erased before its turn came
    CxDbObjectId id_, owner_;
    uint64_t filedEpoch_ = 0; // when it was last filed whole for undo
    uint64_t lastChange_ = 0;
    std::vector<CxDbObject*> owned_;
};
