#pragma once

#include <filesystem>

/// Where the product's own libraries lie, and what is installed beside them.
std::filesystem::path libraryFolder();
