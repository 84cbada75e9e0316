#pragma once

#include "platform/files/filename.h"

#include <cstdlib>
#include <fstream>

/// A new, empty folder for one test or benchmark; it goes with its contents.
class ScratchFolder {
public:
    ScratchFolder() {
        std::string name = RvcWin32Utils::temporaryFolder().text() + "/test-XXXXXX";
        path_ = mkdtemp(name.data());
    }
    ~ScratchFolder() { std::filesystem::remove_all(path_); }
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }
    operator RvcFilename() const { return path_.string(); }
    RvcFilename operator/(std::string_view name) const { return RvcFilename(path_.string()) / name; }

    /// Writes a file, folders above it included.
    RvcFilename write(const std::string& name, std::string_view content) const {
        std::filesystem::create_directories((path_ / name).parent_path());
        std::ofstream(path_ / name, std::ios::binary) << content;
        return (path_ / name).string();
    }

private:
    std::filesystem::path path_;
};
