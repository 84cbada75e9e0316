// Loading modules at run time.
#pragma once

#include "platform/common/status.h"
#include "platform/host/rx/services.h"

#include <vector>

/// What a module is told, in this order over its life; the drawing messages come for each drawing.
enum class HostMessage { load, install, startServices, drawingRead, drawingClosing, stopServices, unload };

/// The version of this interface; a module that was built for another one is refused.
constexpr int32_t hostApiVersion = 1;

/// A module (.rxm) is a shared library that exports
///     extern "C" int32_t cxrxGetApiVersion();
///     extern "C" int32_t cxrxEntryPoint(int32_t message, void* packet);
/// `packet` is the CxDbDatabase of a drawing message, else null; another answer than 0 is a failure. `DllMain`, where
/// a module exports it, is called first at loading and last at unloading. A module registers what it has in these
/// calls, not in static initialisers: its code stays in memory when it is unloaded, so that a pointer somebody kept
/// does no harm, and loading it again only begins the calls anew.
class CxRxDynamicLinker : public CxRxObject {
public:
    static CxRxDynamicLinker& host();

    /// Loads a module: sends load, install and startServices. When one of them fails the module goes again and the
    /// status says why. A module that is loaded already answers eOk.
    Crvx::ErrorStatus load(const std::string& path);
    /// Unloads all modules in reverse order. Drawings that hold objects of theirs must be closed.
    void unloadAll();
    bool isLoaded(std::string_view path) const;

    /// Lets other modules see that an application is there.
    void registerApplication(std::string_view identifier);
    void registerService(std::string_view name, CxRxService* service);
    const std::vector<std::string>& applications() const { return applications_; }

    /// Sends a message to all loaded modules, in the order of loading.
    void send(HostMessage message, void* packet = nullptr);

private:
    struct Module {
        void* library = nullptr; // one file has one, however its path is written
        int32_t (*entryPoint)(int32_t, void*) = nullptr;
    };
    static int32_t start(const Module& module);
    static void unload(const Module& module, bool started);

    std::vector<Module> modules_; // a module stands behind those that it asked for
    std::vector<void*> loading_;  // libraries; so that modules may ask for each other
    std::vector<std::string> applications_;
};
