#pragma once

#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>
#include <zip.h>

#include <utility>
#include <vector>

/// Writes a subassembly package with these files, in place of the one that was there.
inline RvcFilename writePackage(const ScratchFolder& folder,
                                const std::vector<std::pair<std::string, std::string>>& files,
                                std::string_view fileName = "Road.pkt") {
    const RvcFilename name = folder / fileName;
    std::filesystem::remove(name.local());
    zip_t* archive = zip_open(name.local().c_str(), ZIP_CREATE, nullptr);
    for (const auto& [file, content] : files)
        zip_file_add(archive, file.c_str(), zip_source_buffer(archive, content.data(), content.size(), 0), 0);
    EXPECT_EQ(zip_close(archive), 0);
    return name;
}
