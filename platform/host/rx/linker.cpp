#include "platform/host/rx/linker.h"

#include "platform/common/reset.h"
#include "platform/files/filename.h"

#include <algorithm>
#include <dlfcn.h>

CxRxDynamicLinker& CxRxDynamicLinker::host() {
    static auto& linker = *new CxRxDynamicLinker;
    return linker;
}

namespace {

/// Modules that others ask for and that are the platform itself.
constexpr std::string_view builtIn[]{"RvcLand130", "RvcQTO130", "RvcSurvey130"};

constexpr uint32_t processDetach = 0, processAttach = 1; // reasons that DllMain is given

template <class Function> Function* exported(void* library, const char* name) {
    return reinterpret_cast<Function*>(dlsym(library, name));
}

bool callDllMain(void* library, uint32_t reason) {
    auto* dllMain = exported<int32_t(void*, uint32_t, void*)>(library, "DllMain");
    return !dllMain || dllMain(library, reason, nullptr);
}

} // namespace

Crvx::ErrorStatus CxRxDynamicLinker::load(const std::string& path) {
    if (std::ranges::count(builtIn, path)) return Crvx::eOk;
    Module module{dlopen(RvcFilename(path).local().c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE)};
    if (!module.library) return Crvx::eCannotRead;
    if (std::ranges::count(modules_, module.library, &Module::library) ||
        std::ranges::count(loading_, module.library)) {
        dlclose(module.library);
        return Crvx::eOk;
    }
    auto* version = exported<int32_t()>(module.library, "cxrxGetApiVersion");
    module.entryPoint = exported<int32_t(int32_t, void*)>(module.library, "cxrxEntryPoint");
    if (!version || version() != hostApiVersion || !module.entryPoint || !callDllMain(module.library, processAttach)) {
        dlclose(module.library);
        return Crvx::eCreationFailed;
    }
    loading_.push_back(module.library);
    const int32_t failure = start(module);
    loading_.pop_back();
    if (failure)
        unload(module, false);
    else
        modules_.push_back(module);
    return static_cast<Crvx::ErrorStatus>(failure);
}

int32_t CxRxDynamicLinker::start(const Module& module) {
    for (const auto message : {HostMessage::load, HostMessage::install, HostMessage::startServices})
        if (const int32_t failure = module.entryPoint(static_cast<int32_t>(message), nullptr)) return failure;
    return 0;
}

void CxRxDynamicLinker::unload(const Module& module, bool started) {
    if (started) module.entryPoint(static_cast<int32_t>(HostMessage::stopServices), nullptr);
    module.entryPoint(static_cast<int32_t>(HostMessage::unload), nullptr);
    callDllMain(module.library, processDetach);
    dlclose(module.library);
}

void CxRxDynamicLinker::unloadAll() {
    while (!modules_.empty()) {
        const Module last = modules_.back();
        modules_.pop_back();
        unload(last, true);
    }
    applications_.clear();
}

bool CxRxDynamicLinker::isLoaded(std::string_view path) const {
    if (std::ranges::count(builtIn, path)) return true;
    const RvcFilename file{std::string(path)};
    void* library = dlopen(file.local().c_str(), RTLD_NOW | RTLD_NOLOAD);
    if (library) dlclose(library);
    return library && std::ranges::count(modules_, library, &Module::library);
}

void CxRxDynamicLinker::send(HostMessage message, void* packet) {
    for (size_t i = 0; i < modules_.size(); ++i) // a module may load others meanwhile
        modules_[i].entryPoint(static_cast<int32_t>(message), packet);
}

void CxRxDynamicLinker::registerApplication(std::string_view identifier) {
    if (!std::ranges::count(applications_, identifier)) applications_.emplace_back(identifier);
}

void CxRxDynamicLinker::registerService(std::string_view name, CxRxService* service) {
    cxrxServiceDictionary()->put(name, service);
}
