/*
 * Lists the named folders for a drawing's paths, and counts by which of them a written path
 * begins.
 */
#include "roadway/codefiles/folder_variables.h"

#include "platform/common/usage.h"
#include "platform/files/files.h"

#include <algorithm>
#include <array>

RvcWin32Utils::FolderVariables makeFolderVariableList(const std::string& drawingFile) {
    const RvcFilename drawing(drawingFile);
    if (!drawing.empty() && !drawing.hasExtension(".dwg") && !drawing.hasExtension(".road")) return {};
    RvcWin32Utils::FolderVariables variables{
        {"RVCCONTENT_DIR"}, {"MORVANE_DOCS", RvcWin32Utils::documentsFolder()}, {"USERPROFILE"}};
    // Only a named drawing has a folder of its own, so the list for the empty name goes without
    // this one.
    if (!drawing.empty()) variables.push_back({"DRAWING_DIR", drawing.folder()});
    return variables;
}

void recordPathVariableUsage(const std::vector<std::string>& forms, const RvcFilename& file) {
    constexpr std::array names{"%RVCCONTENT_DIR%", "%MORVANE_DOCS%", "%KELLAR_DIR%", "%USERPROFILE%", "%DRAWING_DIR%"};
    constexpr int first = 60, onNetwork = 65, onThisComputer = 66;
    if (forms.empty()) return countUsage(UsageGroup::paths, file.isOnNetwork() ? onNetwork : onThisComputer);
    // Only the first form decides. One that begins with "%KELLAR_DIR%" has index 2 and counts as
    // 60 + 2 = 62; one that begins with none of the names counts nothing.
    const auto used = std::ranges::find_if(names, [&](const char* name) { return forms.front().starts_with(name); });
    if (used != names.end()) countUsage(UsageGroup::paths, first + static_cast<int>(used - names.begin()));
}
