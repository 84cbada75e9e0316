// Environment variables and folder names like "%RVCCONTENT_DIR%".
#pragma once

#include "platform/files/filename.h"

#include <optional>
#include <vector>

namespace RvcWin32Utils {

/// The value of a variable, without regard to case. The table is ours: it starts as a copy of the process's, with
/// "USERPROFILE" for the home folder, and what is set here reaches no other program.
std::optional<std::string> environment(std::string_view name);
void setEnvironment(std::string_view name, std::string_view value);

struct FolderVariable {
    std::string name;
    RvcFilename folder = {}; ///< empty: the environment's value
};
using FolderVariables = std::vector<FolderVariable>;

/// The text with a value for every "%NAME%", from the list, else from the environment; none when a name is unknown.
/// A path that begins with "/" then lies on this machine, and has no other separators.
std::optional<std::string> expand(std::string_view text, const FolderVariables& variables = {});

/// The file as "%NAME%\rest of the path" for each folder that holds it, in the order of the list.
std::vector<std::string> express(const RvcFilename& file, const FolderVariables& variables);

} // namespace RvcWin32Utils
