#include "platform/hooks/land_services.h"

#include "platform/common/reset.h"

[[maybe_unused]] static const bool registered = [] {
    registerClass({.name = "RvcLandServices", .parent = "CxRxService"});
    cxrxServiceDictionary()->put(typeKey<RvcLandServices>(), &globalState<RvcLandServices>());
    return true;
}();
