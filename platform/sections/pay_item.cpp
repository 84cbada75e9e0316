#include "platform/sections/pay_item.h"

#include "platform/host/db/field_list.h"

void RvcPayItemId::fields(FieldList& file) { file.value(text); }
