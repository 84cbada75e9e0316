#include "platform/host/db/object.h"

#include "platform/common/command_line.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/object_keeper.h"

CxDbObject::CxDbObject() = default;
CxDbObject::~CxDbObject() = default;

CxDbObjectIdArray CxDbObject::ownedObjects() const {
    CxDbObjectIdArray ids;
    ids.reserve(owned_.size());
    for (const CxDbObject* each : owned_)
        ids.push_back(each->id_);
    return ids;
}

bool CxDbObject::isUndoing() const {
    const CxDbDatabase* drawing = database();
    return drawing && const_cast<CxDbDatabase*>(drawing)->undo().isPlaying();
}

bool CxDbObject::isCxDbObjectIdsInFlux() const {
    const CxDbDatabase* drawing = database();
    return drawing && ObjectKeeper::isInFlux(*drawing);
}

void CxDbObject::abortUnopened(const char* access) const {
    const CxRxClass* type = isA();
    hostAbort((type ? type->name() : "Object") + " " + id_.handle().getIntoAsciiBuffer() + " is not open for " +
              access);
}

void CxDbObject::assertWriteEnabled(bool autoUndo, bool recordModified) {
    if (id_.isNull()) return;
    if (!writers_) abortUnopened("write");
    if (autoUndo) ObjectKeeper::fileForUndo(*this);
    if (!recordModified) return;
    modified_ = true;
    onlyNewLook_ = false;
    ObjectKeeper::countChange(*this);
}

void CxDbObject::assertLookWriteEnabled() {
    const bool isOnlyNewLook = !fresh_ && (!modified_ || onlyNewLook_);
    assertWriteEnabled();
    onlyNewLook_ = isOnlyNewLook;
}

void CxDbObject::setModified() {
    if (id_.isNull()) return;
    modified_ = true;
    onlyNewLook_ = false;
    ObjectKeeper::countChange(*this);
    if (!readers_) ObjectKeeper::tell(*this);
}

void CxDbObject::tellModified() {
    if (modified_ && !fresh_) ObjectKeeper::tellAtOnce(*this);
}

Crvx::ErrorStatus CxDbObject::erase(bool erasing) { return ObjectKeeper::erase(*this, erasing, false); }

Crvx::ErrorStatus CxDbObject::eraseWithSource(bool erasing) {
    return wasErasedAlone() ? Crvx::eOk : ObjectKeeper::erase(*this, erasing, true);
}

Crvx::ErrorStatus ObjectKeeper::erase(CxDbObject& object, bool erasing, bool isWithSource) {
    if (object.id_.isNull()) return Crvx::eNoDatabase;
    object.assertWriteEnabled(false, false);
    auto status = Crvx::eOk;
    {
        const PartialChange change; // which is not over before all who depend on the object have heard of it
        status = eraseNow(object, erasing, isWithSource);
    }
    tellWaiting();
    return status;
}

Crvx::ErrorStatus ObjectKeeper::eraseNow(CxDbObject& object, bool erasing, bool isWithSource) {
    if (object.erased_ == erasing) return Crvx::eOk;
    if (erasing && drawingOf(object).needs(object)) return Crvx::eEraseRefused;
    const auto status = !erasing && object.owner_.isErased() ? Crvx::eErased : object.subErase(erasing);
    if (status && status != Crvx::eErased) return status;
    undoOf(object).record(stateEntry(object));
    if (status) { // it comes back with its owner, or with another one that it needs
        object.returnsWithOthers_ = true;
        return status;
    }
    setErased(object, erasing);
    object.returnsWithOthers_ = erasing && isWithSource;
    eraseRest(object, erasing);
    if (!object.fresh_) tellErased(object);
    return Crvx::eOk;
}

/// Erases or brings back what goes with an object. What needs several objects comes back with the last of them.
void ObjectKeeper::eraseRest(CxDbObject& object, bool erasing) {
    std::vector<CxDbObject*> rest = object.owned_; // objects may be added meanwhile
    for (const CxDbObjectId id : object.companions())
        if (CxDbObject* each = find(id)) rest.push_back(each);
    for (CxDbObject* each : rest) {
        if (each->erased_ == erasing || each->wasErasedAlone() || (!erasing && each->owner_.isErased())) continue;
        Hold open(*each);
        if (each->subErase(erasing) && !erasing) continue;
        undoOf(*each).record(stateEntry(*each));
        setErased(*each, erasing);
        each->returnsWithOthers_ = erasing;
        eraseRest(*each, erasing);
        if (!each->fresh_) tellErased(*each);
    }
}

void CxDbObject::fields(FieldList&) {}

Crvx::ErrorStatus CxDbObject::dwgInFields(FieldList& file) {
    file.objectVersion();
    if (file) fields(file);
    return file.status();
}

Crvx::ErrorStatus CxDbObject::dwgOutFields(FieldList& file) const {
    file.objectVersion();
    if (file) const_cast<CxDbObject*>(this)->fields(file); // a list that writes changes nothing
    return file.status();
}

UndoRecord CxDbObject::undoRecord(CxRxClass* addressee) { return UndoRecord(*this, addressee); }

Crvx::ErrorStatus CxDbObject::applyPartialUndo(FieldList&, CxRxClass*) { return Crvx::eNotImplemented; }

std::unique_ptr<CxDbObject> CxDbObject::clone(FilerKind kind) const {
    const CxRxClass* type = isA();
    std::unique_ptr<CxRxObject> made = type ? type->create() : nullptr;
    std::unique_ptr<CxDbObject> copy(dynamic_cast<CxDbObject*>(made.get()));
    if (!copy) return nullptr;
    made.release();
    std::string bytes;
    FieldList out(bytes, kind);
    if (dwgOutFields(out)) return nullptr;
    FieldList in(std::string_view(bytes), kind);
    return copy->dwgInFields(in) ? nullptr : std::move(copy);
}

Crvx::ErrorStatus CxDbObject::copyFrom(const CxDbObject& other) {
    if (typeid(*this) != typeid(other)) return Crvx::eWrongClass;
    if (this == &other) return Crvx::eOk;
    assertWriteEnabled();
    std::string bytes;
    FieldList out(bytes, FilerKind::copy);
    if (const auto status = other.dwgOutFields(out)) return status;
    FieldList in(std::string_view(bytes), FilerKind::copy);
    return dwgInFields(in);
}

Crvx::ErrorStatus CxDbObject::audit(CxDbAuditInfo&) { return Crvx::eOk; }

void CxDbObject::subList() const {}

Crvx::ErrorStatus CxDbObject::subGetClassID(Guid&) const { return Crvx::eNotImplemented; }
