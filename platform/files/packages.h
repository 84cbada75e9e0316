// Subassembly packages.
#pragma once

#include "platform/files/filename.h"

#include <optional>
#include <vector>

namespace RvcWin32Utils {

/// Unpacks a package (a ZIP archive) into a folder that it makes; the folder may be there, but empty. Packages come
/// from other people: one that is damaged, encrypted or too large, holds a name twice, or names a place outside the
/// folder is refused as a whole, and then leaves no folder.
bool extractPackage(const RvcFilename& package, const RvcFilename& folder);

struct PackedFile {
    RvcFilename name;
    std::string content;
};
/// Reads the files with an extension that lie in no folder of the package, ordered by name, case ignored. None: the
/// package is refused, for the same reasons.
std::optional<std::vector<PackedFile>> readPackage(const RvcFilename& package, std::string_view extension);

} // namespace RvcWin32Utils
