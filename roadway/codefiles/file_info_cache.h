// What the process knows of subassembly code files.
#pragma once

#include "platform/files/file_events.h"
#include "platform/files/filename.h"

#include <cstdint>
#include <deque>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

class CxDbDatabase;

/// Remembers where the paths by which subassemblies name their code lead, for they may be stale. So a run at a station
/// costs a look-up in memory and no file is touched.
///
/// Letter case does not count in names. The disk is looked at again after `clearCacheToSyncManualChanges`, and for a
/// watched file once it was written; the loader of the code then hears of it and loads it anew.
class RvcSAFileInfoCache : RvcWin32Utils::RvcFileEventSink {
public:
    /// The cache of the process.
    static RvcSAFileInfoCache& Instance();

    /// The file that runs for a name: the ".xaml" of the same title for a ".dll" that has one, else the file itself.
    /// Empty: there is none. References stay good until everything is cleared.
    const RvcFilename& getActualSAFilenameForRunScript(const RvcFilename& name);
    /// The hash of the code under a name, which tells two versions apart; empty when there is no code.
    std::string getHashForFile(const RvcFilename& name);

    /// Notes where the code of a stored name was found.
    void cacheCallbackPath(const RvcFilename& name, const RvcFilename& path) { of(name).callback = path; }
    /// Tells where the code of a name was found. Null: nobody has looked yet. Empty: nothing was found.
    const RvcFilename* findCallbackPath(const RvcFilename& name);

    /// Notes that a file is missing; true at the first time, when the user has to be told.
    bool noteMissing(const RvcFilename& name) { return !std::exchange(of(name).isNotedMissing, true); }
    /// Notes from where the code of a name runs; true unless the user was told of this place already.
    bool noteFound(const RvcFilename& name, const RvcFilename& place) {
        return std::exchange(of(name).notedPlace, place) != place;
    }

    /// Watches packages and code pairs for as long as the drawing is open that uses them.
    void watchCodeFile(const RvcFilename& name, CxDbDatabase& drawing);
    void unwatchSubassemblies(const CxDbDatabase& drawing);

    /// Forgets everything, watches included; without `force` only when the user's documents folder has moved.
    void clearAllCache(bool force);
    /// Looks at the disk again, for users who have copied, changed or removed files by hand.
    void clearCacheToSyncManualChanges();
    /// Forgets the files of this name in any folder, and those beside it that belong to the same code.
    void clearCache(std::string_view fileName);

    void OnFileChangeLastWrite(uint64_t cookie) override;

private:
    struct Digest {
        std::string text;
        uint64_t written;
    };
    /// All that is known under one name.
    struct Record {
        RvcFilename name;                    // as it was first asked for
        std::optional<RvcFilename> callback; // empty path: nothing was found
        std::optional<RvcFilename> actual;   // empty path: no file
        std::optional<Digest> digest;        // of the actual file
        std::optional<uint64_t> written;     // of the file of this name itself; 0: missing
        std::optional<uint64_t> version;     // when the code was written that has run since
        bool isExamined = false;             // for changes since the last synchronisation
        bool isNotedMissing = false;
        RvcFilename notedPlace;
        std::optional<bool> isGenerated; // the actual file: only such ones are watched
        std::optional<uint64_t> watch;
        std::set<const CxDbDatabase*> users; // of the watch
    };

    Record& of(const RvcFilename& name);
    uint64_t lastWriteTime(const RvcFilename& name);
    uint64_t codeWritten(const RvcFilename& actual);
    bool exists(const RvcFilename& name) { return lastWriteTime(name) != 0; }
    RvcFilename resolve(const RvcFilename& name);
    const RvcFilename& actualFile(Record& record);
    void examine(Record& record);
    void replaceActual(Record& record, const RvcFilename& found);
    static void endWatch(Record& record);

    // Records never move or go before everything is cleared. They are found by their name as it is written; names that
    // differ only in letter case lead to one record.
    std::deque<Record> records_;
    std::unordered_map<std::string, size_t> byText_, byKey_;
    RvcFilename documents_;
};

/// Remembers that the code of a stored name was found there.
void recordResolvedCodeFile(RvcSAFileInfoCache& cache, const RvcFilename& storedName, const RvcFilename& codeFile);
