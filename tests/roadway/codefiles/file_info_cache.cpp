/*
 * File lookups, digests and resolved paths are remembered by one cache shared by the whole
 * program, and these tests pin down when a remembered answer is dropped. Files are written to a
 * scratch folder and changed behind the cache's back; the old answer must hold until a name is
 * cleared, the cache is synchronized with the disk, or a file event arrives for a watched file. As
 * the cache outlives each test, entries of earlier tests may still be in it.
 */
#include "roadway/codefiles/file_info_cache.h"

#include "platform/files/files.h"
#include "platform/host/db/database.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

class FileInfoCache : public testing::Test {
protected:
    /// Writes a file; it counts as newer than all before it.
    RvcFilename write(const std::string& name, std::string_view content) {
        const RvcFilename file = folder.write(name, content);
        // Times are set by hand, one hour apart, because files written in quick succession could
        // otherwise bear the same time and a change would go unnoticed.
        std::filesystem::last_write_time(file.local(), std::filesystem::file_time_type() + std::chrono::hours(++clock));
        return file;
    }
    void remove(const RvcFilename& file) { std::filesystem::remove(file.local()); }
    // Gives the bare file name, which is empty if no file was found.
    std::string runs(const RvcFilename& name) { return cache.getActualSAFilenameForRunScript(name).name(); }

    const ScratchFolder folder;
    RvcSAFileInfoCache& cache = RvcSAFileInfoCache::Instance();
    int clock = 0;
};

const std::string pair = "0123456789abcdef0123456789abcdef";

} // namespace

TEST_F(FileInfoCache, DefinitionsRunInPlaceOfTheirLibrary) {
    const RvcFilename code = write("Lane.dll", "code");
    EXPECT_EQ(runs(code), "Lane.dll");
    const RvcFilename definition = write("Lane.xaml", "definition");
    EXPECT_EQ(runs(code), "Lane.dll") << "no file is touched once the name is known";
    EXPECT_EQ(runs(code.key()), "Lane.dll") << "whatever its letter case";
    // Entries are cleared by bare name in any letter case. After that the lookup goes to the disk
    // again and prefers the definition.
    cache.clearCache("LANE.DLL");
    cache.clearCache("lane.xaml");
    EXPECT_EQ(runs(code), "Lane.xaml");

    EXPECT_FALSE(cache.getHashForFile(code).empty());
    remove(definition);
    // The definition has vanished since it was looked up. Synchronizing drops the answers that
    // rest on it, so the library runs again and still has a digest.
    cache.clearCacheToSyncManualChanges();
    EXPECT_FALSE(cache.getHashForFile(code).empty());
    EXPECT_EQ(runs(code), "Lane.dll");
}

TEST_F(FileInfoCache, MissingFilesAreFoundOnceTheyAreThere) {
    const RvcFilename code = folder / "Lane.dll";
    EXPECT_EQ(runs(code), "");
    // Records that the code is known to be nowhere.
    cache.cacheCallbackPath(code, {});
    write("Lane.dll", "code");
    EXPECT_EQ(runs(code), "");
    // The empty record does not hide a file that has appeared since. This call notices it, and
    // only afterwards does the lookup below find the library, which it still missed just before.
    ASSERT_TRUE(cache.findCallbackPath(code));
    EXPECT_EQ(*cache.findCallbackPath(code), code);
    EXPECT_EQ(runs(code), "Lane.dll");

    remove(code);
    cache.clearCacheToSyncManualChanges();
    EXPECT_FALSE(cache.findCallbackPath(code)) << "the next resolution searches again";
    EXPECT_EQ(cache.getHashForFile(code), "");
}

TEST_F(FileInfoCache, ResolvedNamesLeadToTheirCode) {
    const RvcFilename stored = "C:\\old\\Lane.dll", found = write("Lane.dll", "code");
    EXPECT_FALSE(cache.findCallbackPath(stored));
    recordResolvedCodeFile(cache, stored, found);
    EXPECT_EQ(*cache.findCallbackPath("c:\\OLD\\lane.dll"), found);
    // Recording a resolution also makes the found file lead to itself.
    EXPECT_EQ(*cache.findCallbackPath(found), found);
    cache.cacheCallbackPath(stored, {});
    // There are three answers: no value means that nobody has searched, an empty path that the
    // search failed, and any other path is the result.
    EXPECT_TRUE(cache.findCallbackPath(stored)->empty()) << "known to be nowhere";
    cache.clearCacheToSyncManualChanges();
    EXPECT_FALSE(cache.findCallbackPath(stored));
}

TEST_F(FileInfoCache, DigestsFollowTheDisk) {
    write(pair + ".xaml", "definition");
    const RvcFilename code = write(pair + ".dll", "code"), catalogue = write(pair + ".atc", "catalogue");
    const std::string first = cache.getHashForFile(code);
    write(pair + ".atc", "changed");
    // The catalogue is part of the digest, but the remembered digest holds until the cache is
    // synchronized.
    EXPECT_EQ(cache.getHashForFile(code), first);
    cache.clearCacheToSyncManualChanges();
    EXPECT_NE(cache.getHashForFile(code), first);
}

TEST_F(FileInfoCache, CodeIsWatchedWhileADrawingUsesIt) {
    const RvcFilename package = write("Lane.pkt", "code");
    const std::string first = cache.getHashForFile(package);
    auto one = std::make_unique<CxDbDatabase>(), other = std::make_unique<CxDbDatabase>();
    cache.watchCodeFile(package, *one);
    cache.watchCodeFile(package, *other);
    // The other drawing still uses the package, so the watch must survive the end of the first
    // one.
    one.reset();

    write("Lane.pkt", "changed");
    // The event alone makes the cache forget the digest; no clearing call is needed.
    RvcWin32Utils::deliverFileEvents();
    const std::string second = cache.getHashForFile(package);
    EXPECT_NE(second, first);

    other.reset();
    write("Lane.pkt", "changed again");
    RvcWin32Utils::deliverFileEvents();
    // With the last drawing gone nobody watches the file, so the old digest stays although the
    // content has changed.
    EXPECT_EQ(cache.getHashForFile(package), second);
}
