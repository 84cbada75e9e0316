/*
 * Sends host messages to a module through dispatch and checks which of its overrides run, in what
 * order and in what state. The module notes a step in each override, with a different text when
 * the classes or the state of the drawing are not as they should be. One comparison of the list at
 * the end thus covers both order and state.
 */
#include "platform/framework/application.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

struct ModuleObject : CxDbObject {};

/// A module that notes its steps.
struct Module : TesAppDbx {
    Module() : TesAppDbx("RvcSample130", "RvcSample") {}

    std::vector<std::string> steps;
    Crvx::ErrorStatus services = Crvx::eOk;

    void prerequisiteModules(std::vector<std::string>& names) override {
        steps.push_back("prerequisites");
        names.push_back("RvcLand130");
    }
    std::span<const ClassRecord> classes() const override {
        // The span returned only points at the records, so they must be static to outlive the
        // call.
        static const ClassRecord all[]{{"ModuleObject", "CxDbObject", "", 25, 0, make<ModuleObject>}};
        return all;
    }
    Crvx::ErrorStatus onLoad() override {
        // The class must be registered before onLoad runs; onUnload checks in the same way that it
        // is still there.
        steps.push_back(desc<ModuleObject>() ? "load" : "load without classes");
        return Crvx::eOk;
    }
    Crvx::ErrorStatus startServices() override { return services; }
    void initDatabase(CxDbDatabase* drawing, CxDbObjectIdArray&) override {
        steps.push_back(isInitialising(*drawing) ? "drawing" : "?");
    }
    Crvx::ErrorStatus onDrawingUnload() override {
        steps.push_back(isClosing(*CxDbDatabase::working()) ? "closing" : "?");
        return Crvx::eOk;
    }
    Crvx::ErrorStatus onUnload() override {
        steps.push_back(desc<ModuleObject>() ? "unload" : "unload without classes");
        return Crvx::eOk;
    }
};

TEST(Application, TurnsTheHostsMessagesIntoSteps) {
    Module module;
    CxDbDatabase drawing;
    // onDrawingUnload gets no drawing and asks for the working one, so it must be set here.
    const WorkingDatabase working(&drawing);
    EXPECT_EQ(module.dispatch(HostMessage::load, nullptr), 0);
    module.services = Crvx::eMissingRecord;
    // A failed status comes back to the host as its number; success is 0.
    EXPECT_EQ(module.dispatch(HostMessage::startServices, nullptr), 335);
    module.dispatch(HostMessage::drawingRead, &drawing);
    module.dispatch(HostMessage::drawingClosing, &drawing);
    // Both states hold only while their message is being handled.
    EXPECT_FALSE(TesAppDbx::isInitialising(drawing) || TesAppDbx::isClosing(drawing));
    module.dispatch(HostMessage::unload, nullptr);
    EXPECT_EQ(module.steps, (std::vector<std::string>{"prerequisites", "load", "drawing", "closing", "unload"}));
    EXPECT_FALSE(desc<ModuleObject>());
}

} // namespace
