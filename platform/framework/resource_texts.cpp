#include "platform/framework/resource_texts.h"

#include "platform/common/reset.h"
#include "platform/common/text.h"
#include "platform/files/files.h"
#include "platform/files/folder_names.h"
#include "platform/files/library_folder.h"
#include "platform/host/rx/object.h"
#include "platform/json/dom.h"

#include <charconv>
#include <link.h>
#include <map>
#include <unordered_map>

namespace {

using Texts = std::unordered_map<int32_t, std::string>;

std::optional<Texts> readTexts(const std::filesystem::path& file) {
    const auto content = RvcWin32Utils::readFile(file.string());
    if (!content) return std::nullopt;
    const qjx::Dom document = qjx::FromString(*content);
    const auto* members = document.as<qjx::Object>();
    if (!members) return std::nullopt;

    Texts texts;
    for (const auto& [key, value] : *members) {
        int32_t number = 0;
        const auto end = key.data() + key.size();
        const auto* text = value.as<std::string>();
        if (std::from_chars(key.data(), end, number).ptr != end || !text) return std::nullopt;
        texts[number] = *text;
    }
    return texts;
}

using Modules = std::map<std::string, Texts>; // by name in upper case

Modules productModules() {
    Modules modules;
    const std::filesystem::path folder = libraryFolder() / "texts";
    for (const std::filesystem::path name : namesIn(folder))
        if (auto texts = readTexts(folder / name)) modules[upperCase(name.stem().string())] = std::move(*texts);
    return modules;
}

struct ResourceModules {
    Modules modules = productModules();
};

Modules& resourceModules() { return globalState<ResourceModules>().modules; }

} // namespace

std::string resourceText(const ResourceText& text) {
    const auto texts = resourceModules().find(upperCase(text.module));
    if (texts == resourceModules().end()) return {};
    const auto found = texts->second.find(text.number);
    return found == texts->second.end() ? std::string() : found->second;
}

bool TesResMgr::load(std::string_view module, const std::filesystem::path& folder) {
    auto texts = readTexts(folder / (std::string(module) + ".json"));
    if (!texts) return false;
    resourceModules()[upperCase(module)] = std::move(*texts);
    return true;
}

bool TesResMgr::isLoaded(std::string_view module) { return resourceModules().contains(upperCase(module)); }

std::optional<std::filesystem::path> TesSystemTools::modulePath(std::string_view module) {
    struct Search {
        std::string_view module;
        std::optional<std::filesystem::path> found;
    } search{module, {}};
    const auto visit = [](dl_phdr_info* library, size_t, void* data) {
        auto& search = *static_cast<Search*>(data);
        const std::filesystem::path file = library->dlpi_name;
        if (!sameText(file.filename().string(), search.module) && !sameText(file.stem().string(), search.module))
            return 0;
        search.found = file;
        return 1;
    };
    dl_iterate_phdr(visit, &search);
    return search.found;
}
