#include "roadway/codefiles/file_info_cache.h"

#include "platform/common/reset.h"
#include "platform/files/files.h"
#include "platform/framework/drawing_data.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/codefiles/code_files.h"

#include <algorithm>

using namespace RvcZBRSubassemblyPathUtils;

namespace {

/// Ends the watches of a drawing when the content of the drawing goes.
struct CodeFileUser {
    explicit CodeFileUser(CxDbDatabase& drawing) : drawing(drawing) {}
    ~CodeFileUser() { RvcSAFileInfoCache::Instance().unwatchSubassemblies(drawing); }
    CodeFileUser(const CodeFileUser&) = delete;
    CodeFileUser& operator=(const CodeFileUser&) = delete;

    CxDbDatabase& drawing;
};

} // namespace

RvcSAFileInfoCache& RvcSAFileInfoCache::Instance() { return globalState<RvcSAFileInfoCache>(); }

const RvcFilename& RvcSAFileInfoCache::getActualSAFilenameForRunScript(const RvcFilename& name) {
    return actualFile(of(name));
}

std::string RvcSAFileInfoCache::getHashForFile(const RvcFilename& name) {
    Record& record = of(name);
    examine(record);
    const RvcFilename& actual = actualFile(record);
    if (actual.empty()) return {};
    const uint64_t written = codeWritten(actual);
    if (!record.digest || record.digest->written != written) record.digest = {CalculateMD5Hash(actual), written};
    return record.digest->text;
}

const RvcFilename* RvcSAFileInfoCache::findCallbackPath(const RvcFilename& name) {
    Record& record = of(name);
    if (record.callback) examine(record);
    return record.callback ? &*record.callback : nullptr;
}

void RvcSAFileInfoCache::watchCodeFile(const RvcFilename& name, CxDbDatabase& drawing) {
    Record& record = of(name);
    if (!record.watch) {
        const RvcFilename& actual = actualFile(record);
        if (!record.isGenerated) record.isGenerated = IsZBRSubassemblyFilePattern(actual);
        if (!*record.isGenerated) return;
        record.watch = RvcWin32Utils::watchFile(actual, *this);
        if (!record.watch) return;
    }
    if (record.users.insert(&drawing).second) drawingData<CodeFileUser>(drawing);
}

void RvcSAFileInfoCache::unwatchSubassemblies(const CxDbDatabase& drawing) {
    for (Record& record : records_)
        if (record.users.erase(&drawing) && record.users.empty()) endWatch(record);
}

void RvcSAFileInfoCache::clearAllCache(bool force) {
    const RvcFilename before = std::exchange(documents_, RvcWin32Utils::documentsFolder());
    const bool hasMoved = !before.empty() && documents_ != before;
    if (!force && !hasMoved) return;
    std::ranges::for_each(records_, endWatch);
    byText_.clear();
    byKey_.clear();
    records_.clear();
    RvcDotNetUtils::InvalidateZBRSubassembly();
}

void RvcSAFileInfoCache::clearCacheToSyncManualChanges() {
    clearAllCache(false);
    for (Record& record : records_) {
        record.isExamined = record.isNotedMissing = false;
        record.written.reset();
        // What was found elsewhere is looked for again. A file that runs itself goes on, also beside a copy for some of
        // its classes
        if (record.callback != record.name) record.callback.reset();
    }
}

void RvcSAFileInfoCache::clearCache(std::string_view fileName) {
    const std::string key = RvcFilename(RvcFilename(std::string(fileName)).title()).key();
    for (Record& record : records_) {
        if (RvcFilename(record.name.title()).key() != key) continue;
        record.callback.reset();
        record.actual.reset();
        record.isGenerated.reset();
        record.digest.reset();
        record.written.reset();
        record.isExamined = false;
    }
}

void RvcSAFileInfoCache::OnFileChangeLastWrite(uint64_t cookie) {
    for (size_t i = 0; i < records_.size(); ++i) { // more of them may come meanwhile
        Record& record = records_[i];
        if (record.watch != cookie) continue;
        if (const RvcFilename& actual = actualFile(record); !actual.empty()) {
            RvcDotNetUtils::InvalidateZBRSubassembly(actual);
            of(actual).written.reset();
        }
        record.digest.reset();
    }
}

RvcSAFileInfoCache::Record& RvcSAFileInfoCache::of(const RvcFilename& name) {
    if (const auto known = byText_.find(name.text()); known != byText_.end()) return records_[known->second];
    const auto [place, isNew] = byKey_.emplace(name.key(), records_.size());
    if (isNew) records_.push_back({.name = name});
    byText_.emplace(name.text(), place->second);
    return records_[place->second];
}

uint64_t RvcSAFileInfoCache::lastWriteTime(const RvcFilename& name) {
    Record& record = of(name);
    if (!record.written) record.written = RvcWin32Utils::lastWriteTime(name);
    return *record.written;
}

/// The time at which the code was last written; of a code pair the catalogue counts too.
uint64_t RvcSAFileInfoCache::codeWritten(const RvcFilename& actual) {
    const uint64_t written = lastWriteTime(actual);
    return isCodePair(actual) ? std::max(written, lastWriteTime(actual.withExtension(".atc"))) : written;
}

/// The file that runs for a name, as far as the disk has one.
RvcFilename RvcSAFileInfoCache::resolve(const RvcFilename& name) {
    const RvcFilename definition = GetXamlFileName(name);
    if (!definition.empty() && exists(definition)) return definition;
    return exists(name) ? name : RvcFilename();
}

const RvcFilename& RvcSAFileInfoCache::actualFile(Record& record) {
    if (!record.actual) record.actual = resolve(record.name);
    return *record.actual;
}

/// Looks, once between two synchronisations, whether the disk still is as it was when the name was resolved.
void RvcSAFileInfoCache::examine(Record& record) {
    if (std::exchange(record.isExamined, true)) return;
    const RvcFilename known = actualFile(record);
    if (known.empty()) {
        record.written.reset();
        if (const RvcFilename definition = GetXamlFileName(record.name); !definition.empty())
            of(definition).written.reset();
        if (const RvcFilename found = resolve(record.name); !found.empty()) replaceActual(record, found);
    } else if (!exists(known)) {
        RvcDotNetUtils::InvalidateZBRSubassembly(known);
        replaceActual(record, resolve(record.name));
    } else if (record.version && *record.version != codeWritten(known)) {
        RvcDotNetUtils::InvalidateZBRSubassembly(known);
    }
    record.version.reset();
    if (!record.actual->empty()) record.version = codeWritten(*record.actual);
}

/// Lets another file run for the name, or none. Where nothing is left the next resolution searches again.
void RvcSAFileInfoCache::replaceActual(Record& record, const RvcFilename& found) {
    if (!found.empty()) RvcDotNetUtils::InvalidateZBRSubassembly(found);
    if (record.callback) record.callback = found.empty() ? std::nullopt : std::optional(record.name);
    record.actual = found;
    record.digest.reset();
    record.isGenerated.reset();
}

void RvcSAFileInfoCache::endWatch(Record& record) {
    if (record.watch) RvcWin32Utils::endWatch(*record.watch);
    record.watch.reset();
    record.users.clear();
}

void recordResolvedCodeFile(RvcSAFileInfoCache& cache, const RvcFilename& storedName, const RvcFilename& codeFile) {
    cache.cacheCallbackPath(storedName, codeFile);
    if (codeFile != storedName) cache.cacheCallbackPath(codeFile, codeFile);
}
