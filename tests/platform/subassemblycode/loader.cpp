/*
 * Runs subassembly code from libraries and packages on disk and checks which files are accepted,
 * when a changed file is loaded again and what is said on a failure. The fixture gives a test its
 * own scratch folder, with a content folder and a good library in it. drawn() runs that code and
 * hands back its report or the reason for the failure, while VerifySubassembly is used where it
 * only matters whether the code would be accepted.
 */
#include "platform/subassemblycode/loader.h"

#include "platform/files/environment.h"
#include "platform/files/files.h"
#include "platform/framework/registry.h"
#include "tests/subassembly_code/report.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>
#include <zip.h>

using namespace RvcDotNetUtils;
namespace fs = std::filesystem;

namespace {

constexpr const char* lane = "Subassembly.Lane";

std::string codeFile(const char* name) { return *RvcWin32Utils::readFile(RvcFilename(CODE_FILES) / name); }

class SubassemblyLoader : public testing::Test {
protected:
    SubassemblyLoader() {
        // Content folder and user configuration both point into the scratch folder, so the tests
        // neither use nor change the settings of whoever runs them.
        RvcWin32Utils::setEnvironment("RVCCONTENT_DIR", (folder.path() / "content").string());
        RvcWin32Utils::setEnvironment("XDG_CONFIG_HOME", folder.path().string());
        file = folder.write("content/below/Lane.dll", codeFile("lane_old.dll"));
    }
    /// What the code reported when it drew, or why it could not.
    std::string drawn(const RvcFilename& name) {
        Report report;
        const Outcome outcome = ExecuteSubassembly(name, lane, "Draw", report);
        // Answering the reason in place of the report lets a failed comparison show what went
        // wrong.
        return outcome ? report.text : outcome.reason;
    }

    const ScratchFolder folder;
    RvcFilename file;
};

} // namespace

TEST_F(SubassemblyLoader, ReplacedFilesRunAfterInvalidation) {
    EXPECT_TRUE(drawn(file).starts_with("old"));
    // The extension does not matter here: the library beside the named file is run.
    EXPECT_TRUE(drawn(file.withExtension(".XAML")).starts_with("old"));
    RvcWin32Utils::replaceFile(file, codeFile("lane_new.dll"));
    // A loaded library stays in use although its file has changed, until that very file is
    // invalidated. Naming another file has no effect on it.
    EXPECT_TRUE(drawn(file).starts_with("old"));
    InvalidateZBRSubassembly(folder / "other.dll");
    EXPECT_TRUE(drawn(file).starts_with("old"));
    InvalidateZBRSubassembly(file.key());
    EXPECT_EQ(drawn(file), "new1") << "its variables are its own";
    InvalidateZBRSubassembly(file);
    // The count goes on from 1 to 2 because the content is unchanged. A second copy would have
    // begun at 1 again.
    EXPECT_EQ(drawn(file), "new2") << "the same code is loaded once";
}

TEST_F(SubassemblyLoader, FailuresSayWhy) {
    Report state;
    EXPECT_FALSE(ExecuteSubassembly(file, lane, "GetLogicalNames", state));
    // A reason given by the code itself is passed on word for word.
    EXPECT_EQ(ExecuteSubassembly(file, lane, "GetInputParameters", state).reason, "No width given.");
    EXPECT_EQ(ExecuteSubassembly(file, lane, "Dispose", state).reason, "Subassembly code has no method \"Dispose\".");
    EXPECT_TRUE(VerifySubassembly(file, lane, "Draw"));

    const std::string whole = codeFile("lane_old.dll");
    const std::pair<std::string, const char*> refused[] = {
        {codeFile("lane_foreign.dll"), "another version"},
        {codeFile("lane_of_last_year.dll"), "\"versionOfLastYear()\""},
        {codeFile("lane_without_licence.dll"), "it has no licence"},
        {whole.substr(0, whole.size() / 2), "not complete"}, // somebody is copying it
        {whole.substr(0, whole.size() - 1), "not complete"},
        {"no library", "damaged"},
    };
    for (const auto& [content, reason] : refused) {
        // The contents are written to the same name one after the other, so the loader must first
        // let go of what it knows about that file.
        InvalidateZBRSubassembly();
        const std::string told = VerifySubassembly(folder.write("content/Bad.dll", content), lane, "Draw").reason;
        EXPECT_NE(told.find("Bad.dll"), std::string::npos) << told;
        EXPECT_NE(told.find(reason), std::string::npos) << told;
    }
    // The reason names the class that was asked for and the one the library has.
    EXPECT_NE(VerifySubassembly(file, "Subassembly.Curb", "Draw")
                  .reason.find("the class \"Subassembly.Curb\", only \"Subassembly.Lane\""),
              std::string::npos);
    EXPECT_FALSE(VerifySubassembly(folder / "content\\Missing.dll", lane, "Draw"));
}

TEST_F(SubassemblyLoader, OnlyTrustedFoldersRunCode) {
    const RvcFilename outside = folder.write("jobs/Lane.dll", codeFile("lane_old.dll"));
    fs::create_symlink(outside.local(), folder.path() / "content" / "Link.dll");
    // What counts is where the file really is. Neither a link inside the content folder nor a path
    // that leaves it by ".." makes a file outside acceptable.
    for (const RvcFilename& name : {outside, folder / "content\\Link.dll", folder / "content\\..\\jobs\\Lane.dll"})
        EXPECT_FALSE(VerifySubassembly(name, lane, "Draw")) << name.text();

    // The list has two entries and neither covers the jobs folder, so it is the call of
    // trustAlways that lets the library there run.
    RegistryKey(RegistryKey::Root::user).setText("TrustedCodeFolders", "Z:\\none; " + folder.path().string() + "/less");
    EXPECT_FALSE(trustAlways(folder / "none")) << "there is no such folder";
    EXPECT_TRUE(trustAlways(folder / "jobs"));
    EXPECT_TRUE(VerifySubassembly(outside, lane, "Draw"));

    const RvcFilename other = folder.write("more/Lane.dll", codeFile("lane_old.dll"));
    // Accepting the jobs folder does not extend to its neighbour, which needs a call of its own.
    EXPECT_FALSE(VerifySubassembly(other, lane, "Draw"));
    trust(folder / "more");
    EXPECT_TRUE(VerifySubassembly(other, lane, "Draw"));
}

TEST_F(SubassemblyLoader, PackagesRunTheirFirstLibraryWithTheClass) {
    const RvcFilename package = folder / "content\\Lane.pkt";
    const std::string text = "no library", code = codeFile("lane_old.dll");
    zip_t* archive = zip_open(package.local().c_str(), ZIP_CREATE, nullptr);
    // The first entry is no library and has to be passed over for the second. libzip does not copy
    // these buffers and reads them at zip_close, so both strings must live until then.
    zip_file_add(archive, "a.dll", zip_source_buffer(archive, text.data(), text.size(), 0), 0);
    zip_file_add(archive, "b.dll", zip_source_buffer(archive, code.data(), code.size(), 0), 0);
    ASSERT_EQ(zip_close(archive), 0);
    EXPECT_TRUE(drawn(package).starts_with("old"));
    EXPECT_FALSE(VerifySubassembly(folder.write("content/Bad.pkt", "no package"), lane, "Draw"));
}

TEST_F(SubassemblyLoader, OfferedClassesStandInForAFile) {
    struct Curb : SubassemblyCode {
        bool run(std::string_view, CxDbObject&) override { return true; }
    };
    const Guid curbId{{7}};
    offer("C:\\Any\\Curb.dll",
          {{"Curb", []() -> std::unique_ptr<SubassemblyCode> { return std::make_unique<Curb>(); }, curbId}});
    // No such file exists. The offered class is found although case and slashes differ from the
    // path it was offered under.
    EXPECT_TRUE(VerifySubassembly("c:/any/curb.dll", "Curb", "Draw"));
    EXPECT_FALSE(VerifySubassembly("c:/any/curb.dll", "Lane", "Draw"));
    EXPECT_EQ(programId(curbId), "Curb");
    EXPECT_TRUE(create(curbId));
    EXPECT_FALSE(create(Guid()));

    const Guid laneId{{1, 2, 3}};
    // The id of a class in a library is unknown until the library has been loaded, which drawing
    // does.
    EXPECT_EQ(programId(laneId), "");
    EXPECT_TRUE(drawn(file).starts_with("old"));
    EXPECT_EQ(programId(laneId), lane);
}
