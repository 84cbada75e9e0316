#include "roadway/corridor/model/feature_line_codes.h"

#include "platform/host/db/field_list.h"
#include "platform/styles/style.h"

void FeatureLineCodeInfo::fields(FieldList& file) {
    file.value(isShown);
    file.value(isFormed);
    file.hardPointer(styleId);
    file.valueSince(715, payItems, {});
}

Opened<RvcDbFeatureLineStyle> shownStyleOf(const RvcFeatureLineCodeMap& codes, std::string_view code) {
    const auto settings = codes.find(code);
    const bool isShown = settings != codes.end() && settings->second.isShown;
    return open<RvcDbFeatureLineStyle>(isShown ? settings->second.styleId : CxDbObjectId(), Access::read);
}
