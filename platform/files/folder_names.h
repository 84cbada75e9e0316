// What a folder holds.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

/// The names of all files and folders in a folder, in no order; none when it cannot be read. Iterators of the standard
/// library end the program when they run out of memory.
std::vector<std::string> namesIn(const std::filesystem::path& folder);
