#include "platform/land/services.h"

#include "platform/host/reset.h"

[[maybe_unused]] static const bool registered = [] {
    registerClass({.name = "RvcLandServices", .parent = "CxRxService"});
    cxrxServiceDictionary()->put(typeKey<RvcLandServices>(), &globalState<RvcLandServices>());
    return true;
}();
