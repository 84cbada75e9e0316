#include "platform/framework/resource_texts.h"

#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

TEST(ResourceModules, TextsByModuleAndNumber) {
    const ScratchFolder folder;
    EXPECT_FALSE(TesResMgr::isLoaded("TextsTest130"));
    folder.write("TextsTest130.json", R"({"12": "Corridor", "-3": "Überhöhung"})");
    ASSERT_TRUE(TesResMgr::load("TextsTest130", folder.path()));
    EXPECT_TRUE(TesResMgr::isLoaded("textstest130"));
    for (const char* damaged : {"", R"({"12": "Cor)", R"(["Corridor"])", R"({"x": "Corridor"})", R"({"12": 12})"}) {
        folder.write("TextsTest130.json", damaged);
        EXPECT_FALSE(TesResMgr::load("TextsTest130", folder.path())) << damaged;
    }
    folder.write("Damaged130.json",
                 "{\n  \"1\": \"Lane\",\n  \"2\": \"Curb\"\n  \"3\": \"Ditch\",,\n  \"4\": Slope\n}\n");
    EXPECT_TRUE(TesResMgr::load("Damaged130", folder.path()));
    for (const auto& [number, text] : {std::pair(1, "Lane"), {2, "Curb"}, {3, "Ditch"}, {4, ""}})
        EXPECT_EQ(resourceText({number, "Damaged130"}), text) << "one line costs no other";
    folder.write("Folder.json/a.txt", "");
    EXPECT_FALSE(TesResMgr::load("Folder", folder.path()));
    EXPECT_EQ(resourceText({12, "TextsTest130"}), "Corridor");
    EXPECT_EQ(resourceText({-3, "TextsTest130"}), "Überhöhung");
    EXPECT_EQ(resourceText({13, "TextsTest130"}), "");
    EXPECT_EQ(resourceText({12, "NoModule"}), "");
}

TEST(ResourceModules, TextsOfTheProductAreThere) {
    EXPECT_EQ(resourceText({1422}), "Corridor");
    EXPECT_TRUE(TesResMgr::isLoaded("RvcXRoadway130"));
}

TEST(SystemTools, FindsLoadedLibrariesOnly) {
    const auto path = TesSystemTools::modulePath("LIBRVCPLATFORM");
    ASSERT_TRUE(path);
    EXPECT_EQ(path->filename(), "librvcplatform.so");
    EXPECT_FALSE(TesSystemTools::modulePath("RvcNoSuchModule"));
}
