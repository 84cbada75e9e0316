// The application object through which the host drives the module.
#pragma once

#include "platform/common/guid.h"
#include "platform/services/application_parts.h"
#include "roadway/module/event_reactor.h"

#include <memory>
#include <string>

class RvcRoadwayServices;

/// The application object: one a process, from the moment the module comes in until it leaves. The framework turns the
/// host's messages into calls of the steps below.
class RvcRoadwayApp : public RvcAppDbx {
public:
    RvcRoadwayApp();
    ~RvcRoadwayApp() override;

    void prerequisiteModules(std::vector<std::string>& names) override;
    std::span<const ClassRecord> classes() const override;
    Crvx::ErrorStatus onLoad() override;
    Crvx::ErrorStatus onUnload() override;
    /// Names the module's representations in the registry, for each display set; entries that are there stay. Does
    /// without where the installation cannot be written: drawing does not need them.
    Crvx::ErrorStatus registerDisplayRepresentations() override;
    /// Starts the module's services. eMissingRecord when these, or those of the base or land library, are missing.
    Crvx::ErrorStatus startServices() override;
    void initDatabase(CxDbDatabase* database, CxDbObjectIdArray& touched) override;
    Crvx::ErrorStatus stopServices() override;
    std::string localizedTitle() const override;
    RvcEdInputContextReactor* inputContextReactor() const override { return &drags_; }

private:
    std::unique_ptr<RvcRoadwayServices> services_; // from start to stop
    mutable RvcRoadwayEdInputContextReactor drags_;
};

// ---- What only other modules call
/// The application object; null while the module is not in the process.
RvcRoadwayApp* roadwayApp();
