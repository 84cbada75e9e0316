#include "platform/framework/display_style.h"

#include "platform/host/db/field_list.h"

void DisplayStyle::fields(FieldList& file) {
    file.value(visible);
    file.hardPointer(layer);
    file.hardPointer(linetype);
    file.value(colour);
    file.value(lineweight);
    file.value(linetypeScale);
    file.hardPointer(markerStyle);
}
