// A reference to an object of this drawing, or of a drawing that is attached to it.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/status.h"

class FieldList;

class TesObjectReference {
public:
    TesObjectReference() = default;
    /// The path: the block references that lead to the object.
    explicit TesObjectReference(CxDbObjectId object, CxDbObjectIdArray path = {})
        : id_(object),
          path_(std::move(path)) {}

    CxDbObjectId id() const { return id_; }
    void setId(CxDbObjectId id) { id_ = id; }
    const CxDbObjectIdArray& path() const { return path_; }

    bool isEmpty() const { return id_.isNull(); }
    /// The object lies in an attached drawing.
    bool isExternal() const { return false; }
    /// 0 when the reference is empty or the object exists, else 22.
    Crvx::ErrorStatus check() const;

    /// By id, then by path.
    auto operator<=>(const TesObjectReference&) const = default;
    /// The id as a hard pointer, then the path.
    void fields(FieldList& file);

private:
    CxDbObjectId id_;
    CxDbObjectIdArray path_;
};
using RvcObjectReference = TesObjectReference;
