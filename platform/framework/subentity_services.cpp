#include "platform/framework/subentity_services.h"

#include "platform/common/reset.h"
#include "platform/host/rx/services.h"

namespace {

[[maybe_unused]] const bool registered = [] {
    cxrxSysRegistry()->put(typeKey<RvcSubEntServices>(), &globalState<RvcSubEntServices>());
    return true;
}();

} // namespace

std::set<int64_t>* RvcSubEntServices::selection(CxDbObjectId object, bool create) {
    if (create) return &selections_[object];
    const auto found = selections_.find(object);
    return found == selections_.end() ? nullptr : &found->second;
}

void RvcSubEntServices::endGripQuery(CxDbObjectId object) {
    const auto found = selections_.find(object);
    if (found != selections_.end() && found->second.empty()) selections_.erase(found);
}

void RvcSubEntServices::dropSelection(CxDbObjectId object) { selections_.erase(object); }
