/*
 * Files an anchor definition; the order of the calls is the file's layout.
 */
#include "platform/entities/anchor.h"

#include "platform/host/db/field_list.h"

void RvcFeatureAnchorDefinition::fields(FieldList& file) {
    file.value(kind);
    file.value(owner);
    file.softPointers(path);
    file.value(attributes());
}
