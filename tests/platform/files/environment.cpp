/*
 * Checks environment variables with Windows names and the paths written with them. Values set by
 * the tests live in the process, so each test sets what it relies on. Expanding turns %NAME% into
 * a folder, and expressing goes the other way and lists each variable whose folder holds the path.
 */
#include "platform/files/environment.h"

#include "platform/common/reset.h"
#include "platform/files/files.h"
#include "platform/framework/registry.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace RvcWin32Utils;

TEST(Environment, NamesIgnoreCase) {
    setEnvironment("RvcContent_Dir", "C:\\Content");
    EXPECT_EQ(environment("RVCCONTENT_DIR"), "C:\\Content");
    EXPECT_FALSE(environment("NO_SUCH_VARIABLE"));
    EXPECT_TRUE(environment("USERPROFILE"));
}

TEST(Environment, AnEmptyHomeIsNotTheCurrentFolder) {
    const std::string home = getenv("HOME") ? getenv("HOME") : "";
    setenv("HOME", "", 1);
    resetPlatform();
    // Even with HOME empty, the profile must be a rooted path; a relative one would point into the
    // current folder.
    EXPECT_TRUE(RvcFilename(environment("USERPROFILE").value_or("")).hasRoot());
    setenv("HOME", home.c_str(), 1);
    // A relative configuration folder is not accepted either, so the registry has nowhere to
    // write.
    setEnvironment("XDG_CONFIG_HOME", "settings");
    setEnvironment("USERPROFILE", "");
    EXPECT_FALSE(RegistryKey(RegistryKey::Root::user).setText("TrustedCodeFolders", "/")) << "there is no place for it";
}

TEST(Environment, ExpandsFolderVariables) {
    setEnvironment("RVCCONTENT_DIR", "C:\\Content");
    // A variable listed without a value takes it from the environment.
    const FolderVariables variables{{"DRAWING_DIR", "C:\\Jobs"}, {"RVCCONTENT_DIR"}};
    EXPECT_EQ(expand("%drawing_dir%\\Lane.pkt", variables), "C:\\Jobs\\Lane.pkt");
    EXPECT_EQ(expand("%RVCCONTENT_DIR%\\%DRAWING_DIR%", variables), "C:\\Content\\C:\\Jobs");
    // The backslashes after the variable follow the style of its value.
    EXPECT_EQ(expand("%HOME_DIR%\\code\\Lane.pkt", {{"HOME_DIR", "/home/me"}}), "/home/me/code/Lane.pkt");
    EXPECT_EQ(expand("C:\\100% sure.pkt"), "C:\\100% sure.pkt");
    // An unknown variable gives no path at all, while the lone percent sign above is plain text.
    EXPECT_FALSE(expand("%DRAWING_DIR%\\Lane.pkt"));
}

TEST(Environment, ExpressesPathsThroughTheFoldersThatHoldThem) {
    setEnvironment("RVCCONTENT_DIR", "C:\\Content\\");
    // C:\Cont is a prefix of the text but not a folder of the path, KELLAR_DIR has no value, and
    // the repeated RVCCONTENT_DIR adds no second result. The rest of the path keeps its spelling.
    const FolderVariables variables{{"RVCCONTENT_DIR"},
                                    {"MORVANE_DOCS", "c:/content/Docs"},
                                    {"KELLAR_DIR"},
                                    {"DRAWING_DIR", "C:\\Cont"},
                                    {"RVCCONTENT_DIR", "C:\\Content"}};
    EXPECT_EQ(express("C:\\CONTENT\\docs/Lane.pkt", variables),
              (std::vector<std::string>{"%RVCCONTENT_DIR%\\docs/Lane.pkt", "%MORVANE_DOCS%\\Lane.pkt"}));
    EXPECT_TRUE(express("D:\\Lane.pkt", variables).empty());
}
