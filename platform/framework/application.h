// The application object of a module, and what modules tell the framework about their classes.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"
#include "platform/host/rx/linker.h"
#include "platform/host/rx/object.h"
#include "platform/host/rx/services.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class RvcEdInputContextReactor;
class TesAppDbx;

/// What people call the objects of a class; the class name when it has no such text.
std::string displayName(const CxRxClass* objects);

/// The applications of the modules whose services are started, in the order of starting.
const std::vector<TesAppDbx*>& startedApplications();

/// A module's application object, which gets every message of the host; the overridden steps say what the module does.
class TesAppDbx : public CxRxService {
public:
    /// `name` also names the module for the dynamic linker, like "RvcRoadway130"; `shortName` is like "RvcRoadway".
    TesAppDbx(std::string name, std::string shortName) : name_(std::move(name)), shortName_(std::move(shortName)) {}

    const std::string& name() const { return name_; }
    const std::string& shortName() const { return shortName_; }

    /// Does all that `cxrxEntryPoint` does; answers the status of the step. packet: the drawing of a drawing message.
    int32_t dispatch(HostMessage message, void* packet);

    /// Whether the steps after reading the drawing run.
    static bool isInitialising(const CxDbDatabase& drawing);
    /// Whether the steps before the drawing closes run.
    static bool isClosing(const CxDbDatabase& drawing);

    // Load: first come the prerequisite modules, then the module's classes, then its own part.
    virtual void prerequisiteModules(std::vector<std::string>& names);
    virtual std::span<const ClassRecord> classes() const;
    virtual Crvx::ErrorStatus onLoad();
    // Install
    virtual Crvx::ErrorStatus registerDisplayRepresentations();
    /// Starts the services, before the first drawing. Another status than eOk: the module counts as not started.
    virtual Crvx::ErrorStatus startServices();
    /// Prepares a drawing that was read. The touched objects are drawn again.
    virtual void initDatabase(CxDbDatabase* drawing, CxDbObjectIdArray& touched);
    /// Ends the work on a drawing that closes; it is still the working one.
    virtual Crvx::ErrorStatus onDrawingUnload();
    virtual Crvx::ErrorStatus stopServices();
    /// Ends the module's own part; afterwards its classes go.
    virtual Crvx::ErrorStatus onUnload();

    // Asked when needed
    virtual std::string localizedTitle() const;
    virtual RvcEdInputContextReactor* inputContextReactor() const;

private:
    Crvx::ErrorStatus load();
    Crvx::ErrorStatus start();
    Crvx::ErrorStatus stop();
    void initialise(CxDbDatabase& drawing);
    Crvx::ErrorStatus unload();

    std::string name_, shortName_;
};
