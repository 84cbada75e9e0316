/*
 * Checks file names that may be written the Windows way but are found on a file system that tells
 * case apart. One part works on the text alone: taking names apart, joining them and comparing
 * keys. The other resolves names to local paths through mapped folders, matching each part without
 * regard to case.
 */
#include "platform/files/filename.h"

#include "platform/common/text.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

namespace fs = std::filesystem;

TEST(Filename, TakesPathsApartAtEitherSeparator) {
    struct Case {
        const char *path, *folder, *name, *title, *extension;
    };
    // The extension starts at the last dot of the name itself, so the dot in share.old does not
    // count. The root keeps its slash as a folder.
    for (const Case& c : {
             Case{"C:\\Jobs/Lane.v2.PKT", "C:\\Jobs", "Lane.v2.PKT", "Lane.v2", ".PKT"},
             Case{"\\\\server\\share.old\\Road", "\\\\server\\share.old", "Road", "Road", ""},
             Case{"/Road.dll", "/", "Road.dll", "Road", ".dll"},
             Case{"Road.dll", "", "Road.dll", "Road", ".dll"},
             Case{"", "", "", "", ""},
         }) {
        const RvcFilename file = c.path;
        EXPECT_EQ(file.folder().text(), c.folder) << c.path;
        EXPECT_EQ(file.name(), c.name) << c.path;
        EXPECT_EQ(file.title(), c.title) << c.path;
        EXPECT_EQ(file.extension(), c.extension) << c.path;
    }
    EXPECT_TRUE(RvcFilename("Lane.PKT").hasExtension(".pkt"));
    EXPECT_EQ(RvcFilename("a.b\\Lane").withExtension(".dll").text(), "a.b\\Lane.dll");
    EXPECT_EQ((RvcFilename("C:\\Jobs") / "Lane.pkt").text(), "C:\\Jobs\\Lane.pkt");
    EXPECT_EQ((RvcFilename("Jobs") / "Lane.pkt").text(), "Jobs\\Lane.pkt");
    EXPECT_EQ((RvcFilename("/jobs") / "Lane.pkt").text(), "/jobs/Lane.pkt") << "a path of this machine stays one";
    EXPECT_EQ((RvcFilename("/jobs/") / "\\Lane.pkt").text(), "/jobs/Lane.pkt");
    EXPECT_EQ((RvcFilename() / "Lane.pkt").text(), "Lane.pkt");
    // Keys agree across separators and case, also beyond ASCII, so they suit comparing names.
    EXPECT_EQ(RvcFilename("C:\\Jobs/Straße/Länge").key(), RvcFilename("c:/jobs\\STRAßE\\LÄNGE").key());
}

TEST(Filename, FindsFilesWithoutRegardToCase) {
    const ScratchFolder scratch;
    const fs::path folder = scratch.path();
    scratch.write("Häuser/Lane.pkt", "");
    scratch.write("Häuser/LANE.pkt", "");

    const RvcFilename text = RvcFilename(folder.string()) / "HÄUSER";
    // An exact match wins over one that differs in case. Without one, as in the next check, the
    // choice between both files is LANE.pkt.
    EXPECT_EQ((text / "Lane.pkt").local(), folder / "Häuser" / "Lane.pkt");
    EXPECT_EQ((text / "lane.PKT").local(), folder / "Häuser" / "LANE.pkt");
    // Parts that exist take their real spelling; those that do not are kept as written, so that
    // new files can be made.
    EXPECT_EQ((text / "New\\Other.pkt").local(), folder / "Häuser" / "New" / "Other.pkt");

    RvcWin32Utils::mapFolder("Q:\\Jobs", folder);
    // The longer mapping wins for paths inside it, while 2025 still goes through Q:\Jobs.
    RvcWin32Utils::mapFolder("q:/jobs/2024", folder / "Häuser");
    EXPECT_EQ(RvcFilename("Q:\\JOBS\\2024\\lane.pkt").local(), folder / "Häuser" / "LANE.pkt");
    EXPECT_EQ(RvcFilename("Q:\\Jobs\\2025").local(), folder / "2025");
    EXPECT_EQ((RvcFilename("C:\\Temp") / upperCase(folder.filename().string())).local(), folder);
}

TEST(Filename, UnknownDrivesAndServersAreMissing) {
    // Q:\Jobsite merely begins like the mapped Q:\Jobs; a mapping applies to whole folder names.
    for (const char* path : {"", "Z:\\Road.pkt", "z:Road.pkt", "\\\\server\\share\\Road.pkt", "Q:\\Jobsite"})
        EXPECT_EQ(RvcFilename(path).local(), fs::path()) << path;
    EXPECT_EQ(RvcFilename("Road.pkt").local(), fs::current_path() / "Road.pkt");
    EXPECT_TRUE(RvcFilename("\\\\server\\share\\Road.pkt").isOnNetwork());
    EXPECT_FALSE(RvcFilename("Z:\\Road.pkt").isOnNetwork());
}

TEST(Filename, TemporaryFolderBelongsToTheUserAlone) {
    struct stat folder {};
    ASSERT_EQ(stat(RvcWin32Utils::temporaryFolder().text().c_str(), &folder), 0);
    // The mask leaves the permission bits: full access for the owner and none for group or others.
    EXPECT_EQ(folder.st_mode & 0777, 0700u);
}
