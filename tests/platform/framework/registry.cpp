/*
 * Checks settings kept as JSON in files below a scratch folder. Keys and values are found whatever
 * their case, content that others wrote survives, and a damaged file is kept aside instead of
 * being overwritten. Both roots are reached through environment variables, set before each test.
 */
#include "platform/framework/registry.h"

#include "platform/files/environment.h"
#include "platform/files/files.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

using Root = RegistryKey::Root;

namespace {

class Registry : public testing::Test {
protected:
    // Points the user's and the machine's settings at the new folder, so that the real ones are
    // neither read nor changed.
    void SetUp() override {
        RvcWin32Utils::setEnvironment("XDG_CONFIG_HOME", folder.path().string());
        RvcWin32Utils::setEnvironment("INSTALL_DIR", folder.path().string());
    }
    const ScratchFolder folder;
};

} // namespace

TEST_F(Registry, ValuesAreFoundWithoutRegardToCase) {
    RegistryKey key(Root::user, "TES\\CorridorSection");
    EXPECT_FALSE(key.exists());
    EXPECT_EQ(key.text("JournalDir", "C:\\Temp\\"), "C:\\Temp\\");
    EXPECT_TRUE(key.setText("JournalDir", "D:\\"));
    // Another spelling of the same name replaces the value instead of adding a second one.
    EXPECT_TRUE(key.setText("journaldir", "E:\\"));
    EXPECT_TRUE(key.setText("Record", "-1"));

    // Extra backslashes and case in the path make no difference.
    const RegistryKey same(Root::user, "\\tes\\\\corridorsection\\");
    EXPECT_EQ(same.text("JOURNALDIR"), "E:\\");
    EXPECT_EQ(same.number("record", 5), -1);
    // "E:\" is no number, so the default is returned.
    EXPECT_EQ(same.number("JournalDir", 5), 5);
    // Writing to a key also creates those above it, while "TE" is only the beginning of a name and
    // not a key.
    EXPECT_TRUE(RegistryKey(Root::user, "TES").exists());
    EXPECT_FALSE(RegistryKey(Root::user, "TE").exists());
    EXPECT_FALSE(RegistryKey(Root::machine, "TES").exists());
    EXPECT_TRUE(RegistryKey(Root::machine, "TES").create());
    EXPECT_TRUE(RegistryKey(Root::machine, "TES").exists());
}

TEST_F(Registry, KeepsWhatAnotherProgramWrote) {
    const RvcFilename file = folder / "roadway\\registry.json";
    RegistryKey key(Root::user, "Preferences");
    EXPECT_TRUE(key.setText("a", "1"));
    // Replaces the file behind the back of the existing key object. The next setText must start
    // from what is on disk now, or "Other" would be lost.
    RvcWin32Utils::replaceFile(file, R"({"Other": {"b": 2}})");
    EXPECT_TRUE(key.setText("c", "3"));
    EXPECT_EQ(RegistryKey(Root::user, "Other").number("b"), 2);
    EXPECT_EQ(key.number("c"), 3);
}

TEST_F(Registry, DamagedFilesCountAsEmptyAndArePutAside) {
    // The text breaks off in the middle, as after an interrupted write.
    folder.write("roadway/registry.json", "{\"TES\": {\"a\":");
    RegistryKey key(Root::user, "TES");
    EXPECT_EQ(key.text("a", "none"), "none");
    EXPECT_TRUE(key.setText("a", "1"));
    // Reading alone gave the default; writing starts a new file and keeps the damaged content
    // unchanged under this name.
    EXPECT_EQ(RvcWin32Utils::readFile(folder / "roadway\\registry.damaged1.json"), "{\"TES\": {\"a\":");
}

TEST_F(Registry, WithoutAnInstallationTheMachineHasNoSettings) {
    // SetUp sets the variable again, so the change does not reach later tests of this fixture.
    RvcWin32Utils::setEnvironment("INSTALL_DIR", "");
    EXPECT_FALSE(RegistryKey(Root::machine, "TES").setText("a", "1"));
    EXPECT_EQ(RegistryKey(Root::machine, "TES").text("a", "none"), "none");
}
