// Writes down what the solid kernel is asked to do, for those who look for a fault in it.
#pragma once

#include "platform/solid/body.h"

#include <filesystem>
#include <string_view>

namespace Kgm {

/// Has each operation write its input into the folder while it lives: "0001 loft 1.obj" and so on, which any viewer of
/// three-dimensional models opens. Numbers go on behind those of the folder. The latest journal counts. What cannot be
/// written is missing.
class Journal {
public:
    explicit Journal(std::filesystem::path folder);
    ~Journal();
    Journal(const Journal&) = delete;
    Journal& operator=(const Journal&) = delete;

private:
    friend void noteInJournal(std::string_view operation, std::span<const Body> input);

    std::filesystem::path folder_;
    Journal* outer_;
    int count_ = 0;
};

/// Whether operations are written down. For the kernel's own sources; costs nothing without a journal.
bool isJournalOpen();
void noteInJournal(std::string_view operation, std::span<const Body> input);

} // namespace Kgm
