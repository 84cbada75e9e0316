#include "platform/framework/registry.h"

#include "platform/framework/texts.h"
#include "platform/host/reset.h"
#include "platform/json/dom.h"
#include "platform/windows/environment.h"
#include "platform/windows/files.h"
#include "platform/windows/text.h"

#include <algorithm>
#include <charconv>
#include <map>

using Root = RegistryKey::Root;

namespace {

/// Keys by their whole path, each an object of values.
using Settings = qjx::Dom;

/// Where a root is kept; empty when the machine has no installation.
RvcFilename fileOf(Root root) {
    const auto folder = [&](const char* name) { return RvcFilename(RvcWin32Utils::environment(name).value_or("")); };
    if (root == Root::machine) return folder("INSTALL_DIR").empty() ? "" : folder("INSTALL_DIR") / "registry.json";
    const RvcFilename configured = folder("XDG_CONFIG_HOME");
    return (configured.empty() ? folder("USERPROFILE") / ".config" : configured) / "roadway" / "registry.json";
}

bool isSound(const Settings& settings) {
    return settings.is_object() &&
           std::all_of(settings.begin(), settings.end(), [](const Settings& key) { return key.is_object(); });
}

/// Reads the settings of a file. A damaged one counts as empty and is put aside, so that nothing overwrites it.
Settings readSettings(const RvcFilename& file) {
    const auto content = RvcWin32Utils::readFile(file);
    if (!content) return Settings::object();
    Settings settings = qjx::FromString(*content);
    if (isSound(settings)) return settings;
    RvcFilename aside;
    for (int i = 1; aside.empty() || RvcWin32Utils::fileExists(aside); ++i)
        aside = file.withExtension(formatText(".damaged%d.json", i));
    std::error_code error;
    std::filesystem::rename(file.local(), aside.local(), error);
    return Settings::object();
}

struct KnownSettings {
    std::map<RvcFilename, Settings> byFile; // as last read or written here
};

Settings& settingsIn(const RvcFilename& file) {
    auto& known = globalState<KnownSettings>().byFile;
    const auto found = known.find(file);
    return found != known.end() ? found->second : known.emplace(file, readSettings(file)).first->second;
}

template <class Object> auto memberIgnoringCase(Object& object, std::string_view name) {
    auto found = object.begin();
    while (found != object.end() && !sameText(found.key(), name))
        ++found;
    return found;
}

const Settings& valueOf(Root root, std::string_view path, std::string_view name) {
    static const Settings none;
    const Settings& settings = settingsIn(fileOf(root));
    const auto key = memberIgnoringCase(settings, path);
    if (key == settings.end()) return none;
    const auto value = memberIgnoringCase(*key, name);
    return value == key->end() ? none : *value;
}

/// Changes one key, made when missing, in what the file says now: another program may have written it meanwhile.
bool change(Root root, const std::string& path, const std::function<void(Settings& key)>& apply) {
    const RvcFilename file = fileOf(root);
    if (file.empty()) return false;
    Settings settings = readSettings(file);
    const auto key = memberIgnoringCase(settings, path);
    apply(key == settings.end() ? settings[path] = Settings::object() : *key);
    std::error_code error;
    std::filesystem::create_directories(file.folder().local(), error);
    if (!RvcWin32Utils::replaceFile(file, qjx::ToJson(settings, true))) return false;
    settingsIn(file) = std::move(settings);
    return true;
}

} // namespace

RegistryKey::RegistryKey(Root root, std::string_view path)
    : root_(root),
      path_(join(RvcWin32Utils::split(path, '\\'), "\\")) {}

bool RegistryKey::exists() const {
    const Settings& settings = settingsIn(fileOf(root_));
    const auto isHere = [&](const auto& key) {
        return path_.empty() || sameText(key.key(), path_) ||
               (key.key().size() > path_.size() && key.key()[path_.size()] == '\\' &&
                sameText(std::string_view(key.key()).substr(0, path_.size()), path_));
    };
    const auto keys = settings.items();
    return std::any_of(keys.begin(), keys.end(), isHere);
}

bool RegistryKey::create() {
    return exists() || change(root_, path_, [](Settings&) {});
}

std::string RegistryKey::text(std::string_view value, std::string_view otherwise) const {
    const Settings& found = valueOf(root_, path_, value);
    return found.is_number() ? qjx::ToJson(found, false) : qjx::asString(found, otherwise);
}

int32_t RegistryKey::number(std::string_view value, int32_t otherwise) const {
    const std::string written = text(value);
    int32_t number = 0;
    const auto read = std::from_chars(written.data(), written.data() + written.size(), number);
    return read.ec == std::errc() && read.ptr == written.data() + written.size() ? number : otherwise;
}

bool RegistryKey::setText(std::string_view value, std::string_view text) {
    return change(root_, path_, [&](Settings& key) {
        const auto old = memberIgnoringCase(key, value);
        (old == key.end() ? key[std::string(value)] : *old) = std::string(text);
    });
}
