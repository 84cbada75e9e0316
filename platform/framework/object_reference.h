// A reference to an object of this drawing, or of a drawing that is attached to it.
#pragma once

#include "platform/common/guid.h"
#include "platform/common/status.h"
#include "platform/geometry/matrix.h"
#include "platform/host/db/object_id.h"

#include <compare>
#include <tuple>

class FieldList;

/// Names an object. One in an attached drawing is named by its handle, by the fingerprint of its drawing and by the
/// block reference that shows it: so it is found again when its drawing is reloaded, and one that is shown twice is two
/// targets.
class TesObjectReference {
public:
    TesObjectReference() = default;
    TesObjectReference(CxDbObjectId object) : object_(object) {}
    /// Names an object. The insert is the block reference that shows one of an attached drawing; null for one of this.
    /// One that lies deeper, in a drawing attached to the attached one, cannot be named: the reference is empty.
    TesObjectReference(CxDbObjectId object, CxDbObjectId insert);

    /// The id of the object; null while an attached drawing is not loaded, or has no such object any more.
    CxDbObjectId id() const { return isExternal() ? idInAttachedDrawing() : object_; }
    CxDbObjectId insert() const { return insert_; }
    /// What this drawing has of it: the object itself, or the block reference that shows one of an attached drawing.
    CxDbObjectId objectHere() const { return isExternal() ? insert_ : object_; }
    /// The transform from the coordinates of the object into those of this drawing.
    CxGeMatrix3d placement() const;

    bool isEmpty() const { return object_.isNull(); }
    /// Whether the object lies in an attached drawing.
    bool isExternal() const { return !insert_.isNull(); }
    /// How far the object is reached. Gone: it is erased, or its drawing is attached no more or has no such object now.
    enum class Reach { reached, notLoaded, fileMissing, gone };
    Reach reach() const;

    /// Lists of thousands are compared at each station of a road: most of them name objects of this drawing alone.
    std::strong_ordering operator<=>(const TesObjectReference& other) const {
        const auto order = std::tie(object_, insert_) <=> std::tie(other.object_, other.insert_);
        return order != 0 || !isExternal() ? order : drawing_ <=> other.drawing_;
    }
    bool operator==(const TesObjectReference& other) const { return *this <=> other == 0; }
    void fields(FieldList& file);

private:
    CxDbObjectId idInAttachedDrawing() const;

    CxDbObjectId object_; // with an insert only its handle
    CxDbObjectId insert_;
    Guid drawing_; // the fingerprint of an attached drawing; null in old files, which name any drawing there
};
using RvcObjectReference = TesObjectReference;
