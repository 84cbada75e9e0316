#include "platform/framework/object_reference.h"

#include "platform/host/db/field_list.h"

Crvx::ErrorStatus TesObjectReference::check() const { return isEmpty() || id_.isAlive() ? Crvx::eOk : Crvx::eNotFound; }

void TesObjectReference::fields(FieldList& file) {
    file.hardPointer(id_);
    file.hardPointers(path_);
}
