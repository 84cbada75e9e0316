#include "platform/framework/object_reference.h"

#include "platform/host/db/block_reference.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

namespace {

/// Opens the block of an attached drawing that a block reference shows; not open when there is none.
Opened<CxDbBlockTableRecord> blockOf(CxDbObjectId insert) {
    const auto reference = open<BlockReference>(insert, Access::read);
    if (!reference) return reference.status();
    return open<CxDbBlockTableRecord>(reference->block, Access::read);
}

} // namespace

TesObjectReference::TesObjectReference(CxDbObjectId object, CxDbObjectId insert) : object_(object) {
    if (insert.isNull()) return;
    const CxDbDatabase* drawing = object.database();
    const auto block = drawing && drawing->isExternalReference() ? blockOf(insert) : Opened<CxDbBlockTableRecord>();
    if (block && block->xrefDatabase() != drawing) {
        object_ = {};
        return;
    }
    object_ = CxDbObjectId(0, object.handle());
    insert_ = insert;
    if (drawing) drawing_ = drawing->fingerprint();
}

CxDbObjectId TesObjectReference::idInAttachedDrawing() const {
    const auto block = blockOf(insert_);
    const CxDbDatabase* drawing = block ? block->xrefDatabase() : nullptr;
    // Another drawing that was saved under the same name has other objects under the same handles.
    const bool isMeant = drawing && (drawing_.isNull() || drawing_ == drawing->fingerprint());
    return isMeant ? drawing->getCxDbObjectId(object_.handle()) : CxDbObjectId();
}

CxGeMatrix3d TesObjectReference::placement() const {
    const auto insert = open<BlockReference>(insert_, Access::read);
    return insert ? insert->placement : CxGeMatrix3d();
}

TesObjectReference::Reach TesObjectReference::reach() const {
    if (id().isAlive()) return Reach::reached;
    const auto block = blockOf(insert_);
    const XrefStatus status = block ? block->xrefStatus() : XrefStatus::none;
    return status == XrefStatus::notLoaded     ? Reach::notLoaded
           : status == XrefStatus::fileMissing ? Reach::fileMissing
                                               : Reach::gone;
}

void TesObjectReference::fields(FieldList& file) {
    CxDbObjectId own = isExternal() ? CxDbObjectId() : object_;
    file.hardPointer(own);
    CxDbObjectIdArray inserts; // drawings have a list here: none or one
    if (isExternal()) inserts.push_back(insert_);
    file.hardPointers(inserts);
    if (inserts.empty()) {
        *this = own;
        return;
    }
    uint64_t handle = object_.handle().value;
    Guid drawing = drawing_;
    file.value(handle);
    file.valueSince(1220, drawing, Guid());
    const CxDbObjectId insert = inserts.front(); // null in a copy for a drawing that does not have it
    *this = insert.isNull() ? TesObjectReference() : TesObjectReference(CxDbObjectId(handle), insert);
    if (!insert.isNull()) drawing_ = drawing;
}
