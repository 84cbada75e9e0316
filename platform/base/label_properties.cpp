#include "platform/base/label_properties.h"

#include "platform/host/db/field_list.h"

void RvcLabel::fields(FieldList& file) {
    file.value(labelKind_);
    RvcAttributeBucket::fields(file);
}
