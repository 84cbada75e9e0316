// The named folders against which drawings keep paths of outside files, like "%DRAWING_DIR%\Lane.pkt".
#pragma once

#include "platform/files/environment.h"

#include <string>

/// Counts against which folder the path of a file was written, for `usageOf`: 60 to 64 in the order of the names
/// "RVCCONTENT_DIR", "MORVANE_DOCS", "KELLAR_DIR", "USERPROFILE" and "DRAWING_DIR"; 65 none, the file lies on a
/// network; 66 none, it lies on this computer. The forms are those of `RvcWin32Utils::express`.
void recordPathVariableUsage(const std::vector<std::string>& forms, const RvcFilename& file);

/// Lists the named folders for paths that belong to a drawing file; without a name for those that belong to none. Only
/// files that are called ".dwg" or ".road" have such paths: for others the list is empty.
RvcWin32Utils::FolderVariables makeFolderVariableList(const std::string& drawingFile = {});
