// The application object through which the host drives the module.
#pragma once

#include "platform/base/application.h"
#include "platform/windows/guid.h"

#include <memory>
#include <string>

class RvcRoadwayServices;

/// One a process, from the moment the module comes in until it leaves. The framework turns the host's messages into
/// calls of the steps below.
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
    /// eMissingRecord when the services of the base or land library, or the module's own, are missing.
    Crvx::ErrorStatus startServices() override;
    void initDatabase(CxDbDatabase* database, CxDbObjectIdArray& touched) override;
    Crvx::ErrorStatus stopServices() override;
    std::string localizedTitle() const override;

private:
    std::unique_ptr<RvcRoadwayServices> services_; // from start to stop
};

/// Null while the module is not in the process.
RvcRoadwayApp* roadwayApp();

/// "RvcRoadway130": names the module's texts and its entries in registers.
std::string roadwayAppName();
std::string roadwayAppShortName();

/// What a failed subassembly run says to the user: the text behind a result code from 0x80040000 to 0x8004FFFF.
/// Empty for other codes, and when there is no such text.
std::string getRoadwayErrorMessage(uint32_t code);
/// Under which automation knows a class; one of the module's texts. eClassIdRefused when that is none.
Crvx::ErrorStatus automationClassId(int32_t text, Guid& id);
