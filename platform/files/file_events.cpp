#include "platform/files/file_events.h"

#include "platform/common/reset.h"
#include "platform/files/files.h"

#include <map>
#include <sys/stat.h>
#include <tuple>

namespace {

using FileState = std::tuple<dev_t, ino_t, off_t, time_t, long>;

std::optional<FileState> stateOf(const RvcFilename& file) {
    struct stat found {};
    if (!RvcWin32Utils::fileExists(file) || stat(file.local().c_str(), &found) != 0) return std::nullopt;
    return FileState{found.st_dev, found.st_ino, found.st_size, found.st_mtim.tv_sec, found.st_mtim.tv_nsec};
}

struct Watch {
    RvcFilename file;
    RvcWin32Utils::RvcFileEventSink* sink;
    FileState state;
};

struct Watches {
    std::map<uint64_t, Watch> byCookie;
    uint64_t last = 0;
};

Watches& watches() { return globalState<Watches>(); }

} // namespace

std::optional<uint64_t> RvcWin32Utils::watchFile(const RvcFilename& file, RvcFileEventSink& sink) {
    const auto state = stateOf(file);
    if (!state) return std::nullopt;
    watches().byCookie.emplace(++watches().last, Watch{file, &sink, *state});
    return watches().last;
}

void RvcWin32Utils::endWatch(uint64_t cookie) { watches().byCookie.erase(cookie); }

void RvcWin32Utils::deliverFileEvents() {
    // Sinks may begin and end watches while they are told.
    auto& all = watches().byCookie;
    for (auto next = all.begin(); next != all.end();) {
        const uint64_t cookie = next->first;
        Watch& watch = next->second;
        const auto state = stateOf(watch.file);
        if (state && *state != watch.state) {
            watch.state = *state;
            watch.sink->OnFileChangeLastWrite(cookie);
        }
        next = all.upper_bound(cookie);
    }
}
