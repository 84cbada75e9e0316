#include "roadway/packages/folder_variables.h"

#include "platform/windows/files.h"

RvcWin32Utils::FolderVariables makeFolderVariableList(const std::string& drawingFile) {
    const RvcFilename drawing(drawingFile);
    if (!drawing.empty() && !drawing.hasExtension(".dwg")) return {};
    RvcWin32Utils::FolderVariables variables{
        {"RVCCONTENT_DIR"}, {"MORVANE_DOCS", RvcWin32Utils::documentsFolder()}, {"USERPROFILE"}};
    if (!drawing.empty()) variables.push_back({"DRAWING_DIR", drawing.folder()});
    return variables;
}
