/*
 * Answers the host's steps from loading the module to taking it out again. Loading goes ahead only
 * when three text files are there. Starting runs the base class first, then makes the module's own
 * services, then counts the module as a user of every service it needs; stopping goes the opposite
 * way. The service list is collected anew at both ends instead of being stored.
 */
#include "roadway/module/app.h"

#include "platform/common/command_line.h"
#include "platform/framework/registry.h"
#include "platform/framework/resource_texts.h"
#include "platform/hooks/land_services.h"
#include "platform/host/db/database.h"
#include "platform/services/user_interface.h"
#include "roadway/common/texts.h"
#include "roadway/module/class_table.h"
#include "roadway/module/load_steps.h"
#include "roadway/module/services.h"

namespace {

// The display representations that the host offers as a choice for each display set.
constexpr std::string_view displayRepresentations[] = {
    "RvcDbViewSubassembly",
    "RvcDbViewAssembly",
    "RvcDbViewCorridor",
    "RvcDbDispRepSectionCorridor",
    "RvcDbDispRepAutoCorridorFeatureLine",
    "RvcDbDispRepIntersection",
    "RvcDbViewIntersectionLocationLabel",
    "RvcDbDispRepCSVStationSlider",
    "RvcDbViewSectionCorridorPointLabeling",
};

/// The services that the module works with, its own too. Other modules can see from their counts that it does.
std::array<CxRxService*, 3> neededServices() {
    return {service<RvcBaseServices>(), service<RvcLandServices>(), getRoadwayServices()};
}

} // namespace

RvcRoadwayApp::RvcRoadwayApp() : RvcAppDbx(roadwayAppName(), roadwayAppShortName()) {}
RvcRoadwayApp::~RvcRoadwayApp() = default;

void RvcRoadwayApp::prerequisiteModules(std::vector<std::string>& names) {
    RvcAppDbx::prerequisiteModules(names);
    // The platform stands for all of them: to load one does nothing.
    names.insert(names.end(), {"RvcLand130", "RvcQTO130", "RvcSurvey130"});
}

std::span<const ClassRecord> RvcRoadwayApp::classes() const { return roadwayClasses(); }

Crvx::ErrorStatus RvcRoadwayApp::onLoad() {
    // Without these the module would give objects in drawings empty names, for good.
    for (const char* texts : {"RvcRoadway130", "RvcLand130", "RvcvBase130"})
        if (!TesResMgr::isLoaded(texts)) {
            cxutPrintf("\nThe file \"texts/%s.json\" is missing beside the program, or damaged.\n", texts);
            return Crvx::eMissingRecord;
        }
    loadModule();
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcRoadwayApp::onUnload() {
    unloadModule();
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcRoadwayApp::registerDisplayRepresentations() {
    for (const std::string_view set : {"Plan", "Model"}) {
        RegistryKey key(RegistryKey::Root::machine,
                        "Applications\\" + name() + "\\DisplayRepresentations\\" + std::string(set));
        // A name is written only when the runtime already knows the class, so the classes must be
        // registered before this step. Text that an entry holds is kept, which preserves what an
        // installation has set.
        for (const std::string_view representation : displayRepresentations)
            if (cxrxFindCxRxClass(representation) && key.text(representation).empty())
                key.setText(representation, representation);
    }
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcRoadwayApp::startServices() {
    if (const auto status = RvcAppDbx::startServices(); status != Crvx::eOk) return status;
    // Has to come before the loop, because the module's own services are among those that
    // neededServices() collects, and a null there ends the start with eMissingRecord.
    services_ = std::make_unique<RvcRoadwayServices>(*this);
    for (CxRxService* needed : neededServices()) {
        if (!needed) return Crvx::eMissingRecord;
        needed->addDependency();
    }
    return Crvx::eOk;
}

void RvcRoadwayApp::initDatabase(CxDbDatabase* database, CxDbObjectIdArray& touched) {
    // A null database means the working one; without that either, there is nothing to prepare.
    if (!database) database = CxDbDatabase::working();
    if (database) prepareDrawing(*database, touched);
}

Crvx::ErrorStatus RvcRoadwayApp::stopServices() {
    // Goes before the reset below: the list includes the module's own services, whose count must
    // be taken down while they still exist. Null entries are skipped, as a service may be gone.
    for (CxRxService* needed : neededServices())
        if (needed) needed->removeDependency();
    services_.reset();
    // The base class stops last, since startServices() started it first.
    return RvcAppDbx::stopServices();
}

std::string RvcRoadwayApp::localizedTitle() const {
    constexpr ResourceText title{1038};
    return resourceText(title);
}
