// Files that tell when somebody has written them.
#pragma once

#include "platform/files/filename.h"

#include <cstdint>
#include <optional>

namespace RvcWin32Utils {

class RvcFileEventSink {
public:
    virtual ~RvcFileEventSink() = default;
    virtual void OnFileChangeLastWrite(uint64_t cookie) = 0;
};

/// Watches a file until `endWatch` is given the cookie; the sink must live as long. None when there is no such file.
std::optional<uint64_t> watchFile(const RvcFilename& file, RvcFileEventSink& sink);
void endWatch(uint64_t cookie);

/// Tells the sinks of all files that were written or replaced since the last call; a file that is missing is told when
/// it is there again. The host program calls this before each command and when idle: events come from nowhere else.
void deliverFileEvents();

} // namespace RvcWin32Utils
