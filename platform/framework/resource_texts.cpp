#include "platform/framework/resource_texts.h"

#include "platform/common/reset.h"
#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/files/files.h"
#include "platform/files/folder_names.h"
#include "platform/files/library_folder.h"
#include "platform/host/rx/object.h"
#include "platform/json/dom.h"

#include <link.h>
#include <map>
#include <unordered_map>

namespace {

using Texts = std::unordered_map<int32_t, std::string>;

/// Adds the texts of an object. False, and nothing is added: it is no object of texts.
bool addTexts(Texts& texts, const qjx::Dom& table) {
    const auto* members = table.as<qjx::Object>();
    Texts read;
    for (const auto& [key, value] : members ? *members : qjx::Object()) {
        const auto number = RvcWin32Utils::numberFrom<int32_t>(key);
        const auto* text = value.as<std::string>();
        if (!number || !text) return false;
        read[*number] = *text;
    }
    texts.merge(read);
    return members;
}

/// Reads a table of texts. In one that is damaged each line counts by itself: a comma too few costs no other text.
std::optional<Texts> readTexts(const std::filesystem::path& file) {
    const auto content = RvcWin32Utils::readFile(file.string());
    Texts texts;
    if (!content || addTexts(texts, qjx::FromString(*content))) return content ? std::optional(texts) : std::nullopt;
    for (const std::string& line : RvcWin32Utils::split(*content, '\n')) {
        const std::string_view text = RvcWin32Utils::trimmed(line);
        addTexts(texts, qjx::FromString(formatText("{%s}", text.substr(0, text.find_last_not_of(',') + 1))));
    }
    return texts.empty() ? std::nullopt : std::optional(texts);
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
