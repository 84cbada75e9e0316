#include "roadway/corridor/model/feature_line_codes.h"

#include "platform/host/db/field_list.h"

void FeatureLineCodeInfo::fields(FieldList& file) {
    file.value(isShown);
    file.value(isFormed);
    file.hardPointer(styleId);
    file.valueSince(715, payItems, {});
}
