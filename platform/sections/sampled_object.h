// What sample lines cut.
#pragma once

#include "platform/framework/object_reference.h"

#include <optional>

/// Names a sampled object. The reference decides when there is one.
struct RvcSampledObjectRef {
    CxDbObjectId id;
    std::optional<TesObjectReference> reference;

    CxDbObjectId objectId() const { return reference ? reference->id() : id; }
    bool operator==(const RvcSampledObjectRef&) const = default;
    void fields(FieldList& file);
};
