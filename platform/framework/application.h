// The application object of a module, and what modules tell the framework about their classes.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/rx/linker.h"
#include "platform/host/rx/object.h"
#include "platform/host/rx/services.h"
#include "platform/host/status.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class RvcEdInputContextReactor;
class TesAppDbx;

/// What people call the objects of a class; the class name when it has no such text.
std::string displayName(const CxRxClass* objects);

/// Classes of labels that users may add. They go with the application that registered them.
void registerLabelType(std::string_view application, CxRxClass* label);
std::vector<CxRxClass*> labelTypes();

/// Of the modules whose services are started, in the order of starting.
const std::vector<TesAppDbx*>& startedApplications();

/// A module makes one and hands it every message of the host; what the module does stands in the overridden steps.
class TesAppDbx : public CxRxService {
public:
    /// name: also the module's identifier for the dynamic linker, like "RvcRoadway130"; shortName: "RvcRoadway".
    TesAppDbx(std::string name, std::string shortName) : name_(std::move(name)), shortName_(std::move(shortName)) {}

    const std::string& name() const { return name_; }
    const std::string& shortName() const { return shortName_; }

    /// All that `cxrxEntryPoint` does. Answers the status of the step; packet: the drawing of a drawing message.
    int32_t dispatch(HostMessage message, void* packet);

    /// The steps after reading the drawing run.
    static bool isInitialising(const CxDbDatabase& drawing);
    /// The steps before it closes run.
    static bool isClosing(const CxDbDatabase& drawing);

    // Load: first come the prerequisite modules, then the module's classes, then its own part.
    virtual void prerequisiteModules(std::vector<std::string>& names);
    virtual std::span<const ClassRecord> classes() const;
    virtual Crvx::ErrorStatus onLoad();
    // Install
    virtual Crvx::ErrorStatus registerDisplayRepresentations();
    /// Before the first drawing. Another status than 0: the module counts as not started.
    virtual Crvx::ErrorStatus startServices();
    /// A drawing was read. The touched objects are drawn again.
    virtual void initDatabase(CxDbDatabase* drawing, CxDbObjectIdArray& touched);
    /// A drawing closes; it is still the working one.
    virtual Crvx::ErrorStatus onDrawingUnload();
    virtual Crvx::ErrorStatus stopServices();
    /// Afterwards the module's classes and label types go.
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
