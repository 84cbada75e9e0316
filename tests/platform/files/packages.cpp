/*
 * Builds small zip archives with libzip and unpacks them through extractPackage, which must give
 * either the complete folder or none at all. Entry names can be hostile to the target folder,
 * clash with each other or be too long, and the bytes can be damaged. Results are read back with
 * the file functions, so names are again found without regard to case.
 */
#include "platform/files/packages.h"

#include "platform/files/files.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>
#include <zip.h>

#include <sys/stat.h>

using namespace RvcWin32Utils;

namespace {

// The mode holds the Unix file type as well as the permissions, so an entry can pose as a symbolic
// link whose content is its target.
struct Entry {
    std::string name, content;
    uint32_t mode = S_IFREG | 0644;
};

// ZIP_TRUNCATE starts the archive afresh, so the same file name can serve for several packages in
// turn.
RvcFilename makePackage(const RvcFilename& file, const std::vector<Entry>& entries) {
    zip_t* archive = zip_open(file.local().c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const Entry& entry : entries) {
        // The last argument 0 leaves the buffer with the caller. libzip reads it only in
        // zip_close, so the entries must live until then.
        zip_source_t* source = zip_source_buffer(archive, entry.content.data(), entry.content.size(), 0);
        const int64_t index = zip_file_add(archive, entry.name.c_str(), source, ZIP_FL_ENC_UTF_8);
        // For Unix entries the mode stands in the upper 16 bits of the external attributes.
        zip_file_set_external_attributes(archive, static_cast<uint64_t>(index), 0, ZIP_OPSYS_UNIX, entry.mode << 16);
        // Stored without compression, the content stands in the archive as plain bytes, which the
        // test of damaged packages searches for.
        zip_set_file_compression(archive, static_cast<uint64_t>(index), ZIP_CM_STORE, 0);
    }
    EXPECT_EQ(zip_close(archive), 0);
    return file;
}

} // namespace

TEST(Packages, UnpackIntoANewFolder) {
    const ScratchFolder folder;
    const RvcFilename package =
        makePackage(folder / "Lane.pkt", {{"Lane.atc", "<a/>"}, {"help\\Länge.txt", "Länge"}, {"./x/y.xaml", ""}});
    EXPECT_TRUE(extractPackage(package, folder / "new\\out"));
    EXPECT_EQ(readFile(folder / "new\\out\\lane.atc"), "<a/>");
    EXPECT_EQ(readFile(folder / "new\\out\\help\\länge.txt"), "Länge");
    EXPECT_TRUE(fileExists(folder / "new\\out\\x\\y.xaml"));
    // "new" already holds "out", and a refused extraction must not clear away what was there
    // before.
    EXPECT_FALSE(extractPackage(package, folder / "new")) << "the folder holds something";
    EXPECT_TRUE(folderExists(folder / "new\\out"));
}

TEST(Packages, RefusedAsAWhole) {
    const ScratchFolder folder;
    const Entry good{"a.atc", "x"};
    // Each package begins with a good entry, so unpacking one by one without undoing it would
    // leave a.atc behind. "A.ATC" equals "a.atc" when case is ignored, "a.atc/below" needs a file
    // to be a folder, and 256 bytes are one more than a name may have.
    const std::vector<std::vector<Entry>> packages{{good, {"../b", ""}},
                                                   {good, {"x\\..\\..\\b", ""}},
                                                   {good, {"/tmp/b", ""}},
                                                   {good, {"C:\\b", ""}},
                                                   {good, {"link", "/etc", S_IFLNK | 0777}},
                                                   {good, {"A.ATC", "y"}},
                                                   {good, {"a.atc/below", ""}},
                                                   {good, {std::string(256, 'n'), ""}}};
    for (const auto& entries : packages) {
        const RvcFilename package = makePackage(folder / "bad.pkt", entries);
        EXPECT_FALSE(extractPackage(package, folder / "out")) << entries.back().name;
        EXPECT_FALSE(folderExists(folder / "out")) << entries.back().name;
    }
    // Both "../b" and "x\..\..\b", taken from "out", would land here.
    EXPECT_FALSE(fileExists(folder / "b"));
}

TEST(Packages, DamagedOnesLeaveNoFolder) {
    const ScratchFolder folder;
    EXPECT_FALSE(extractPackage(folder.write("no.pkt", "no archive"), folder / "out"));
    EXPECT_FALSE(extractPackage(folder / "missing.pkt", folder / "out"));

    const RvcFilename package = makePackage(folder / "Lane.pkt", {{"a.txt", "short"}, {"b.txt", "Lane Lane Lane"}});
    std::string bytes = *readFile(package);
    // The first "Lane" in the archive is the content of b.txt, and flipping one bit breaks its
    // checksum. The entry a.txt before it is sound, so the folder must go even if that one was
    // already written.
    bytes[bytes.find("Lane") + 1] ^= 1;
    replaceFile(package, bytes);
    EXPECT_FALSE(extractPackage(package, folder / "out"));
    EXPECT_FALSE(folderExists(folder / "out"));
}
