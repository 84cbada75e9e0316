#include "platform/base/services.h"

#include "platform/framework/texts.h"
#include "platform/host/reset.h"

[[maybe_unused]] static const bool registered = [] {
    registerClass({.name = "RvcBaseServices", .parent = "CxRxService"});
    cxrxServiceDictionary()->put(typeKey<RvcBaseServices>(), &globalState<RvcBaseServices>());
    return true;
}();

bool RvcBaseServices::isUndoCommand(std::string_view command) {
    static constexpr std::string_view names[]{"U", "UNDO", "REDO", "MREDO"};
    return std::ranges::any_of(names, [&](std::string_view name) { return sameText(name, command); });
}
