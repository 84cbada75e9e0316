// The commands whose settings drawings keep.
#pragma once

#include "platform/common/text.h"
#include "platform/settings/settings.h"

#include <algorithm>
#include <list>
#include <span>
#include <vector>

/// The commands of one folder: a static object that registers them as long as it lives. The path of a command is
/// "Folder\Command", that of the folder's own settings "Folder"; its row bears the folder's name.
class CommandGroup {
public:
    struct Command {
        std::string_view name;
        RvcCommandSettingsEntry::Defaults defaults = trivialDefaults;
        bool letsRoadsWait = false; // rebuilds that it asks for come after the next command
    };

    CommandGroup(std::string_view group, std::string_view folder, std::span<const Command> commands) {
        for (const Command& command : commands) {
            const bool isFolder = command.name == folder;
            const std::string path = std::string(folder) + (isFolder ? "" : "\\" + std::string(command.name));
            entries_.emplace_back(group, path, command.name, command.defaults);
            if (command.letsRoadsWait) patientCommands().push_back(command.name);
        }
    }

    /// Whether the rebuilds that a command asks for come after the next command only. Letter case does not count.
    static bool letsRoadsWait(std::string_view command) {
        return std::ranges::any_of(patientCommands(), [&](std::string_view each) { return sameText(each, command); });
    }

private:
    static std::vector<std::string_view>& patientCommands() {
        static std::vector<std::string_view> commands;
        return commands;
    }

    std::list<RvcCommandSettingsEntry> entries_;
};
