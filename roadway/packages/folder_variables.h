// The named folders against which drawings keep paths of outside files, like "%DRAWING_DIR%\Lane.pkt".
#pragma once

#include "platform/windows/environment.h"

#include <string>

/// For paths that belong to a drawing file; without a name for those that belong to none. Only files that are called
/// ".dwg" have such paths: for others the list is empty.
RvcWin32Utils::FolderVariables makeFolderVariableList(const std::string& drawingFile = {});
