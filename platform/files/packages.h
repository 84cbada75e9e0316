// Subassembly packages.
#pragma once

#include "platform/files/filename.h"

namespace RvcWin32Utils {

/// Unpacks a package (a ZIP archive) into a folder that it makes; the folder may be there, but empty. Packages come
/// from other people: one that is damaged, encrypted or too large, holds a name twice, or names a place outside the
/// folder is refused as a whole, and then leaves no folder.
bool extractPackage(const RvcFilename& package, const RvcFilename& folder);

} // namespace RvcWin32Utils
