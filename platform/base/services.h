// What the user interface offers to the libraries below it.
#pragma once

#include "platform/host/rx/services.h"

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class TesObjectReference;

/// service<RvcBaseServices>() is there from the start. Its functions are unset while no user interface is loaded.
class RvcBaseServices : public CxRxService {
public:
    /// Undo and redo in all their forms, whatever the letter case.
    static bool isUndoCommand(std::string_view command);

    /// Shows the dialog with its texts by name; 1: confirmed.
    std::function<int(std::string_view dialog, const std::vector<std::pair<std::string, std::string>>& texts)>
        taskDialog;
    std::function<void(std::string_view file, std::string_view topic, int command)> help;
    std::function<std::string(const TesObjectReference&)> polylineName;
};
