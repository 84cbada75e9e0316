/*
 * Registers the user interface service and remembers for each drawing which operation is under
 * way. OperationScope notes the number that was set before, writes its own and puts the old one
 * back at its end, so scopes on the same drawing must end in the reverse order of their start.
 */
#include "platform/services/user_interface.h"

#include "platform/common/reset.h"
#include "platform/host/db/database.h"

#include <map>

namespace {
using Operations = std::map<const CxDbDatabase*, int>;
Operations& operations() { return globalState<Operations>(); }
} // namespace

[[maybe_unused]] static const bool registered = [] {
    registerClass({.name = "RvcBaseServices", .parent = "CxRxService"});
    cxrxServiceDictionary()->put(typeKey<RvcBaseServices>(), &globalState<RvcBaseServices>());
    return true;
}();

int RvcBaseServices::operation(const CxDbDatabase* drawing) {
    const auto found = operations().find(drawing ? drawing : CxDbDatabase::working());
    return found == operations().end() ? DrawingOperation::none : found->second;
}

OperationScope::OperationScope(const CxDbDatabase& drawing, int operation)
    : drawing_(drawing),
      before_(RvcBaseServices::operation(&drawing)) {
    operations()[&drawing] = operation;
}

OperationScope::~OperationScope() {
    // A drawing without an entry reads as none, so erasing is enough and leaves no pointer to the
    // drawing behind.
    if (before_ == DrawingOperation::none)
        operations().erase(&drawing_);
    else
        operations()[&drawing_] = before_;
}
