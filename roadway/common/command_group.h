// The commands whose settings drawings keep.
#pragma once

#include "platform/base/settings.h"

#include <list>
#include <span>

/// The commands of one folder: a static object that registers them as long as it lives. The path of a command is
/// "Folder\Command", that of the folder's own settings "Folder"; its row bears the folder's name.
class CommandGroup {
public:
    struct Command {
        std::string_view name;
        RvcCommandSettingsEntry::Defaults defaults = trivialDefaults;
    };

    CommandGroup(std::string_view group, std::string_view folder, std::span<const Command> commands) {
        for (const Command& command : commands) {
            const bool isFolder = command.name == folder;
            const std::string path = std::string(folder) + (isFolder ? "" : "\\" + std::string(command.name));
            entries_.emplace_back(group, path, command.name, command.defaults);
        }
    }

private:
    std::list<RvcCommandSettingsEntry> entries_;
};
