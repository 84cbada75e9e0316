/*
 * Checks the file functions against real files, with a ScratchFolder made anew in every test so
 * that none depends on another. Many files are written in one spelling and asked for in another,
 * because lookups ignore case even where the disk keeps both spellings apart. Replacing gets the
 * closest look: a failed save must leave the old content and no stray file, and a good one also
 * clears away what broken saves left.
 */
#include "platform/files/files.h"

#include "platform/common/guid.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;
using namespace RvcWin32Utils;

namespace {

// A folder gets a trailing slash, so that one list of strings checks names, order and kind
// together.
std::vector<std::string> namesOf(const std::vector<FolderEntry>& entries) {
    std::vector<std::string> names;
    for (const FolderEntry& entry : entries)
        names.push_back(entry.path.name() + (entry.isFolder ? "/" : ""));
    return names;
}

} // namespace

TEST(Files, ExistMeansReadableAndRegular) {
    const ScratchFolder folder;
    const RvcFilename file = folder.write("Lane.pkt", "x");
    EXPECT_TRUE(fileExists(folder / "LANE.PKT"));
    EXPECT_FALSE(fileExists(folder));
    EXPECT_TRUE(folderExists(folder));
    EXPECT_FALSE(folderExists(file));
    // A missing file has the time 0, which callers can compare without handling an error.
    EXPECT_EQ(lastWriteTime(folder / "Other.pkt"), 0u);

    const timespec times[2] = {{1'700'000'000, 123'456'700}, {1'700'000'000, 123'456'700}};
    ASSERT_EQ(utimensat(AT_FDCWD, file.local().c_str(), times, 0), 0);
    // The time counts steps of 100 ns since 1601: 1,700,000,000 s plus the 11,644,473,600 s from
    // 1601 to 1970 give 133,444,736,000,000,000 steps, and 123,456,700 ns add 1,234,567.
    EXPECT_EQ(lastWriteTime(file), 133'444'736'001'234'567u);
}

TEST(Files, NoMoreIsReadOfAFileThatBeginsOtherwise) {
    const ScratchFolder folder;
    const RvcFilename file = folder.write("a", "RoadDwg and more"), huge = folder.write("b", "Film");
    // Only the length grows to 1 TiB; the file still begins with "Film".
    fs::resize_file(huge.local(), uintmax_t{1} << 40);
    EXPECT_EQ(readFile(file, "Road"), "RoadDwg and more");
    // When the beginning differs, just as many bytes come back as were expected: four for "Lane",
    // hence "Road".
    EXPECT_EQ(readFile(file, "Lane"), "Road");
    EXPECT_EQ(readFile(huge, "Road"), "Film");
    // Here the beginning matches, so the whole file is wanted, and the failure must arrive as an
    // empty result.
    EXPECT_FALSE(readFile(huge, "Film")) << "it does not fit into any memory";
}

TEST(Files, EntriesComeByNameWithoutRegardToCase) {
    const ScratchFolder folder;
    for (const char* name : {"b.ATC", "A.atc", "c.atc.bak", "D.atc/x.txt", "sub/a.ATC", "sub/deeper/A.atc"})
        folder.write(name, "");
    // The link leads back into the folder itself, so a search that followed it would find the same
    // files again and again.
    fs::create_directory_symlink(folder.path(), folder.path() / "loop");
    // Ordered by bytes, "D.atc" would come before "b.ATC". The pattern must cover the whole name,
    // which keeps "c.atc.bak" out.
    EXPECT_EQ(namesOf(entries(folder, "*.atc")), (std::vector<std::string>{"A.atc", "b.ATC", "D.atc/"}));
    EXPECT_EQ(namesOf(entries(folder, "?.atc*")), (std::vector<std::string>{"A.atc", "b.ATC", "c.atc.bak", "D.atc/"}));
    EXPECT_TRUE(entries(folder / "missing", "*").empty());

    const RvcFilename top = folder;
    EXPECT_EQ(findFiles(folder, "a.atc"),
              (std::vector<RvcFilename>{top / "A.atc", top / "sub" / "a.ATC", top / "sub" / "deeper" / "A.atc"}));
}

TEST(Files, CopyNeverOverwritesAndReplaceIsAllOrNothing) {
    const ScratchFolder folder;
    const RvcFilename from = folder.write("from.txt", "new"), to = folder.write("to.txt", "old");
    // "TO.txt" finds the existing "to.txt", so the copy is refused even though a disk that minds
    // case would have room for both.
    EXPECT_FALSE(copyFile(from, folder / "TO.txt"));
    EXPECT_EQ(readFile(to), "old");
    EXPECT_TRUE(copyFile(from, folder / "copy.txt"));
    EXPECT_EQ(readFile(folder / "copy.txt"), "new");

    EXPECT_TRUE(replaceFile(to, "replaced"));
    EXPECT_EQ(readFile(to), "replaced");
    EXPECT_FALSE(replaceFile(folder / "missing" / "to.txt", "x"));
    // Only from.txt, to.txt and copy.txt are there: the failed replacement left neither a
    // temporary file nor the folder "missing".
    EXPECT_EQ(entries(folder, "*").size(), 3u);
    // Linux allows 255 bytes in a name, so a temporary name made by lengthening the target's would
    // fail here.
    EXPECT_TRUE(replaceFile(folder / std::string(255, 'n'), "x")) << "the longest name that there can be";
}

TEST(Files, ReplaceWritesExactlyTheGivenName) {
    const ScratchFolder folder;
    const RvcFilename old = folder.write("Jobs/Road.txt", "old");
    // The folder is found whatever its case, but the file takes the spelling given, so "ROAD.txt"
    // comes to stand beside "Road.txt" in "Jobs".
    EXPECT_TRUE(replaceFile(folder / "jobs" / "ROAD.txt", "new"));
    EXPECT_EQ(readFile(old), "old");
    EXPECT_EQ(readFile(folder / "Jobs" / "ROAD.txt"), "new");
}

TEST(Files, ReplaceRemovesWhatEndedSavesHaveLeft) {
    const ScratchFolder folder;
    const std::string left = "." + Guid::create().text() + ".unsaved";
    const RvcFilename abandoned = folder.write(left, "half"), other = folder.write(".mine.unsaved", "kept");
    const RvcFilename running = folder.write("." + Guid::create().text() + ".unsaved", "half");
    // Both files are two hours old but only one has a Guid in its name, while the running one has
    // a Guid but is new. Just the file that meets both conditions may go, or a save still under
    // way elsewhere would lose its data.
    for (const RvcFilename& file : {abandoned, other})
        fs::last_write_time(file.local(), fs::file_time_type::clock::now() - std::chrono::hours(2));
    EXPECT_TRUE(replaceFile(folder / "a.txt", "x"));
    EXPECT_FALSE(fileExists(abandoned));
    EXPECT_TRUE(fileExists(other) && fileExists(running));
}

TEST(Files, ReplaceLeavesWhatIsProtectedOrNoFile) {
    const ScratchFolder folder;
    const RvcFilename kept = folder.write("protected.txt", "kept"), pipe = folder / "pipe";
    // Renaming over a read-only file needs write access to the folder only, so replaceFile has to
    // look at the file's own permissions.
    fs::permissions(kept.local(), fs::perms::owner_read);
    ASSERT_EQ(mkfifo(pipe.local().c_str(), 0600), 0);
    EXPECT_FALSE(replaceFile(kept, "lost"));
    EXPECT_FALSE(replaceFile(pipe, "x"));
    EXPECT_EQ(readFile(kept), "kept");
    EXPECT_TRUE(fs::is_fifo(pipe.local()));
}

TEST(Files, ReplaceKeepsOwnerGroupAndMode) {
    // A file newly made and renamed into place would belong to the running user, so owner, group
    // and mode must be carried over. Only root can set up a foreign owner to show it.
    if (geteuid() != 0) GTEST_SKIP() << "only the administrator can give files away";
    const ScratchFolder folder;
    const RvcFilename shared = folder.write("shared.txt", "old");
    ASSERT_EQ(chown(shared.local().c_str(), 1234, 5678), 0);
    fs::permissions(shared.local(), fs::perms(0660));
    EXPECT_TRUE(replaceFile(shared, "new"));
    struct stat found {};
    ASSERT_EQ(stat(shared.local().c_str(), &found), 0);
    EXPECT_EQ(found.st_uid, 1234u);
    EXPECT_EQ(found.st_gid, 5678u);
    EXPECT_EQ(found.st_mode & 0777, 0660u);
}

TEST(Files, RemoveFolderStaysBelowTheTemporaryFolder) {
    const ScratchFolder folder;
    folder.write("outside/keep.txt", "");
    fs::create_directories(folder.path() / "inside" / "deep");
    // The link must go as a link; following it would empty "outside", which is checked below.
    fs::create_directory_symlink(folder.path() / "outside", folder.path() / "inside" / "link");
    EXPECT_TRUE(removeFolder(folder / "inside"));
    EXPECT_FALSE(folderExists(folder / "inside"));
    EXPECT_TRUE(fileExists(folder / "outside\\keep.txt"));

    fs::create_directory_symlink("/", folder.path() / "root");
    // The refused paths are the empty one, the temporary folder itself, and ways out of it by an
    // absolute path, by ".." or through the link to "/". Some name real folders, so take care when
    // changing removeFolder or this list.
    for (const RvcFilename& refused : {RvcFilename(), temporaryFolder(), RvcFilename("/usr"), folder / "..",
                                       folder / "root\\usr", RvcFilename("C:\\Temp\\..\\x")})
        EXPECT_FALSE(removeFolder(refused)) << refused.text();
}

TEST(Files, OnlyDocumentsAreOpened) {
    const ScratchFolder folder;
    folder.write("help.sh", "");
    folder.write("help.pdf", "");
    // With no opener set, even an existing document is not opened.
    EXPECT_FALSE(openDocument(folder / "help.pdf"));
    std::vector<fs::path> opened;
    setDocumentOpener([&](const fs::path& path) {
        opened.push_back(path);
        return true;
    });
    EXPECT_TRUE(openDocument(folder / "HELP.PDF"));
    EXPECT_FALSE(openDocument(folder / "help.sh"));
    EXPECT_FALSE(openDocument(folder / "missing.pdf"));
    // The opener holds a reference to the local list, so it must be taken away before the test
    // ends.
    setDocumentOpener(nullptr);
    // The opener is given the name as it is on disk, "help.pdf", and was not called for the script
    // or the missing file.
    EXPECT_EQ(opened, (std::vector<fs::path>{folder.path() / "help.pdf"}));
}

TEST(Files, ProfileValuesReplaceTheirOwnLineOnly) {
    const ScratchFolder folder;
    const RvcFilename file = folder.write("CodeFileName.ini", "[Other]\nCodeFileName=1\n[vtr]\nx=2\ncodefilename=3\n");
    EXPECT_TRUE(writeProfileValue(file, "VTR", "CodeFileName", "C:\\a.codes"));
    EXPECT_TRUE(writeProfileValue(file, "New", "Key", "Value"));
    // The section [vtr] is found for "VTR", and its line takes the new key's spelling; the same
    // key under [Other] stays. Line ends become CRLF throughout, and an unknown section is added
    // at the end.
    EXPECT_EQ(readFile(file), "[Other]\r\nCodeFileName=1\r\n[vtr]\r\nx=2\r\nCodeFileName=C:\\a.codes\r\n"
                              "[New]\r\nKey=Value\r\n");
}
