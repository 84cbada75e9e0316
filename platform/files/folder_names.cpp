/*
 * Lists a folder with opendir and readdir; one that cannot be opened gives a null handle, which
 * skips both the loop and the closing.
 */
#include "platform/files/folder_names.h"

#include <dirent.h>
#include <memory>

std::vector<std::string> namesIn(const std::filesystem::path& folder) {
    const auto close = [](DIR* opened) { closedir(opened); };
    const std::unique_ptr<DIR, decltype(close)> opened(opendir(folder.c_str()));
    std::vector<std::string> names;
    while (const dirent* entry = opened ? readdir(opened.get()) : nullptr)
        if (const std::string_view name = entry->d_name; name != "." && name != "..") names.emplace_back(name);
    return names;
}
