// What the host calls by name.
#include "platform/host/rx/linker.h"
#include "roadway/module/app.h"

#include <exception>
#include <memory>

namespace {
std::unique_ptr<RvcRoadwayApp> application;
}

RvcRoadwayApp* roadwayApp() { return application.get(); }

/// Takes the module into the process or out of it; 0 when the module cannot be used.
extern "C" int32_t DllMain(void* /*library*/, uint32_t reason, void* /*reserved*/) {
    constexpr uint32_t processDetach = 0, processAttach = 1;
    try {
        if (reason == processAttach) application = std::make_unique<RvcRoadwayApp>();
        if (reason == processDetach) application.reset();
        return 1;
    } catch (const std::exception&) {
        return 0;
    }
}

extern "C" int32_t cxrxEntryPoint(int32_t message, void* packet) {
    return application ? application->dispatch(static_cast<HostMessage>(message), packet) : Crvx::eNullObject;
}

/// The version of the host interface that this module was built for; a host of another version refuses the module.
extern "C" int32_t cxrxGetApiVersion() { return hostApiVersion; }
