#include "platform/attributes/attribute_definitions.h"
#include "platform/files/environment.h"
#include "platform/framework/registry.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/rx/linker.h"
#include "platform/labels/label.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/module/app.h"
#include "roadway/module/host_program.h"
#include "roadway/module/services.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

using RvcWin32Utils::environment;
using RvcWin32Utils::setEnvironment;

/// An installation of its own, so that tests share no settings of the machine.
struct Loading : testing::Test {
    ScratchFolder installation;
    Loading() { setEnvironment("INSTALL_DIR", installation.path().string()); }
};

TEST_F(Loading, LeavesNothingBehindAndCanBeRepeated) {
    for (int time = 1; time <= 2; ++time) {
        {
            const LoadedModule module;
            ASSERT_EQ(module.status(), Crvx::eOk);
            ASSERT_TRUE(roadwayApp());
            EXPECT_EQ(roadwayApp()->isA(), cxrxFindCxRxClass("RvcRoadwayApp"));
            EXPECT_TRUE(getRoadwayServices());
            EXPECT_EQ(labelTypesOf(roadwayAppName()).size(), 2u);
            EXPECT_EQ(attributeId("DefaultCorridorFreqAlongTangents"), attr::alongTangents);
        }
        EXPECT_FALSE(roadwayApp());
        EXPECT_FALSE(getRoadwayServices());
        EXPECT_FALSE(cxrxFindCxRxClass("RvcRoadwayApp"));
        EXPECT_TRUE(CxRxDynamicLinker::host().applications().empty());
    }
}

TEST_F(Loading, TakesTheContentFolderFromTheInstallation) {
    const auto before = environment("RVCCONTENT_DIR");
    { const LoadedModule withoutContent; }
    EXPECT_EQ(environment("RVCCONTENT_DIR"), before);

    RegistryKey(RegistryKey::Root::machine).setText("RvcContent_Dir", "C:\\Content");
    const LoadedModule module;
    EXPECT_EQ(environment("RVCCONTENT_DIR"), "C:\\Content");
}

TEST_F(Loading, KnowsWhetherTheUserDragsSomething) {
    const LoadedModule module;
    std::vector<RvcEdInputContextReactor*> reactors;
    getRoadwayServices()->collectInputContextReactors(reactors);
    ASSERT_EQ(reactors.size(), 1u);
    const auto& drags = dynamic_cast<RvcRoadwayEdInputContextReactor&>(*reactors[0]);
    {
        const DragScope drag;
        EXPECT_TRUE(drags.inDragSequence);
    }
    EXPECT_FALSE(drags.inDragSequence);
}

TEST_F(Loading, FindsAllTextsThatItsTablesName) {
    const LoadedModule module;
    const auto expectText = [](const ResourceText& text, std::string_view owner) {
        if (text.number <= 0) return;
        EXPECT_NE(resourceText(text), "") << owner << ": " << text.module << " " << text.number;
    };
    for (const ClassRecord& row : roadwayApp()->classes())
        for (const ResourceText& text : {row.displayName, row.description})
            expectText(text, row.name);
    for (const AttributeDefinition* row : attributeDefinitions()) {
        for (const ResourceText& text : {row->displayName, row->description, row->heading})
            expectText(text, row->name);
        for (const auto& choice : row->details.choices)
            expectText(choice.text, row->name);
    }
}

TEST(ErrorMessage, IsTheTextOfTheResultCode) {
    EXPECT_EQ(getRoadwayErrorMessage(0x80040011), resourceText({10017, "RvcXRoadway130"}));
    EXPECT_FALSE(getRoadwayErrorMessage(0x80040011).empty());
    for (const uint32_t foreign : {0x7FFFFFFFu, 0x80050000u, 0x80040000u + 0xFFFF})
        EXPECT_EQ(getRoadwayErrorMessage(foreign), "");
}
