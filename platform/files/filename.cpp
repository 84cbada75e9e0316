#include "platform/files/filename.h"

#include "platform/common/reset.h"
#include "platform/common/text.h"
#include "platform/files/folder_names.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view separators = "\\/";

bool isSeparator(char c) { return c == '\\' || c == '/'; }

size_t nameStart(std::string_view path) { return path.find_last_of(separators) + 1; }

size_t extensionStart(std::string_view path) {
    const size_t dot = path.rfind('.');
    return dot == std::string_view::npos || dot < nameStart(path) ? path.size() : dot;
}

/// The parts of a path. The first one tells where it starts: "\\server", "C:", "\" for a root without a name.
std::vector<std::string> parts(std::string_view path) {
    std::vector<std::string> result;
    const size_t leading = std::min(path.find_first_not_of(separators), path.size());
    if (leading == 1 || leading == path.size()) {
        if (leading) result.emplace_back("\\");
    } else if (leading > 1) {
        const size_t end = std::min(path.find_first_of(separators, leading), path.size());
        result.push_back("\\\\" + std::string(path.substr(leading, end - leading)));
        path.remove_prefix(end);
    }
    while (!path.empty()) {
        const size_t end = std::min(path.find_first_of(separators), path.size());
        if (end) result.emplace_back(path.substr(0, end));
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return result;
}

struct MappedFolder {
    std::vector<std::string> prefix;
    fs::path folder; // empty: the temporary folder
};

struct FolderMap {
    std::vector<MappedFolder> folders{{parts("C:\\Temp"), {}}}; // the longest prefix first
};

std::vector<MappedFolder>& mappedFolders() { return globalState<FolderMap>().folders; }

bool beginsWith(const std::vector<std::string>& path, const std::vector<std::string>& prefix) {
    return prefix.size() <= path.size() && std::equal(prefix.begin(), prefix.end(), path.begin(), sameText);
}

bool isDrive(std::string_view part) {
    const char letter = part.empty() ? '\0' : static_cast<char>(part[0] | 0x20);
    return part.size() > 1 && part[1] == ':' && letter >= 'a' && letter <= 'z';
}

/// Gives the folder of this machine in which a path starts, and takes the names that stand for it off the path. Empty
/// when the place is unknown.
fs::path startOf(std::vector<std::string>& path) {
    const auto drop = [&](size_t count) { path.erase(path.begin(), path.begin() + static_cast<ptrdiff_t>(count)); };
    for (const MappedFolder& mapped : mappedFolders()) {
        if (!beginsWith(path, mapped.prefix)) continue;
        drop(mapped.prefix.size());
        return mapped.folder.empty() ? fs::path(RvcWin32Utils::temporaryFolder().text()) : mapped.folder;
    }
    if (path.front() == "\\") {
        drop(1);
        return "/";
    }
    if (path.front().starts_with("\\\\") || isDrive(path.front())) return {};
    std::error_code error;
    return fs::current_path(error);
}

/// The entry of a folder with this name: exactly, else the first that is equal without regard to case.
std::optional<fs::path> entryNamed(const fs::path& folder, const std::string& name) {
    std::error_code error;
    if (fs::exists(fs::symlink_status(folder / name, error))) return folder / name;
    std::optional<std::string> found;
    for (const std::string& each : namesIn(folder))
        if (sameText(each, name) && (!found || each < *found)) found = each;
    return found ? std::optional(folder / *found) : std::nullopt;
}

bool isPrivateFolder(const std::string& path) {
    struct stat found {};
    return lstat(path.c_str(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_uid == geteuid() &&
           chmod(path.c_str(), S_IRWXU) == 0;
}

bool isNetworkDisk(const fs::path& path) {
    struct statfs disk {};
    fs::path existing = path;
    while (!existing.empty() && statfs(existing.c_str(), &disk) != 0) {
        if (existing == existing.parent_path()) return false;
        existing = existing.parent_path();
    }
    // NFS, SMB, CIFS, SMB2, AFS, Coda, Ceph
    constexpr uint32_t networkDisks[] = {0x6969, 0x517B, 0xFF534D42, 0xFE534D42, 0x5346414F, 0x73757245, 0x00C36400};
    return !existing.empty() && std::find(std::begin(networkDisks), std::end(networkDisks),
                                          static_cast<uint32_t>(disk.f_type)) != std::end(networkDisks);
}

} // namespace

std::string RvcFilename::name() const { return text_.substr(nameStart(text_)); }

std::string RvcFilename::title() const {
    const size_t start = nameStart(text_);
    return text_.substr(start, extensionStart(text_) - start);
}

std::string RvcFilename::extension() const { return text_.substr(extensionStart(text_)); }

bool RvcFilename::hasExtension(std::string_view other) const { return sameText(extension(), other); }

RvcFilename RvcFilename::folder() const {
    const size_t name = nameStart(text_);
    return text_.substr(0, name > 1 ? name - 1 : name);
}

RvcFilename RvcFilename::withExtension(std::string_view extension) const {
    return text_.substr(0, extensionStart(text_)) + std::string(extension);
}

RvcFilename RvcFilename::operator/(std::string_view name) const {
    if (empty()) return std::string(name);
    name.remove_prefix(std::min(name.find_first_not_of(separators), name.size()));
    std::string path = text_;
    const size_t first = path.find_first_of(separators);
    if (!isSeparator(path.back())) path += first == std::string::npos ? '\\' : path[first];
    return path.append(name);
}

bool RvcFilename::hasRoot() const { return text_.find_first_of(separators) == 0 || isDrive(text_); }

RvcFilename RvcFilename::fromRoot() const {
    std::error_code missing;
    return empty() || hasRoot() ? *this : RvcFilename((fs::current_path(missing) / text_).string());
}

std::string RvcFilename::key() const {
    std::string key = upperCase(text_);
    std::replace(key.begin(), key.end(), '/', '\\');
    return key;
}

bool RvcFilename::isOnNetwork() const {
    const auto path = parts(text_);
    return !path.empty() && (path.front().starts_with("\\\\") || isNetworkDisk(local()));
}

fs::path RvcFilename::local() const {
    if (text_.size() > PATH_MAX) return {}; // no file has such a name, and looking for it takes long
    auto path = parts(text_);
    if (path.empty()) return {};
    fs::path result = startOf(path);
    if (result.empty()) return {};
    bool exists = true;
    for (const std::string& part : path) {
        const auto entry = exists ? entryNamed(result, part) : std::nullopt;
        exists = entry.has_value();
        result = exists ? *entry : result / part;
    }
    return result;
}

void RvcWin32Utils::mapFolder(std::string_view prefix, const fs::path& folder) {
    auto& folders = mappedFolders();
    auto names = parts(prefix);
    if (names.empty()) return;
    std::erase_if(folders, [&](const MappedFolder& other) {
        return other.prefix.size() == names.size() && beginsWith(other.prefix, names);
    });
    const auto shorter = std::find_if(folders.begin(), folders.end(),
                                      [&](const MappedFolder& other) { return other.prefix.size() < names.size(); });
    folders.insert(shorter, {std::move(names), folder});
}

RvcFilename RvcWin32Utils::temporaryFolder() {
    static std::string folder;
    if (!folder.empty() && (mkdir(folder.c_str(), S_IRWXU) == 0 || isPrivateFolder(folder))) return folder;

    std::error_code error;
    const std::string common = fs::temp_directory_path(error).string();
    folder = common + "/roadway-" + std::to_string(geteuid());
    if (mkdir(folder.c_str(), S_IRWXU) == 0 || isPrivateFolder(folder)) return folder;
    // Somebody else holds that name: take one that nobody can know beforehand.
    folder += "-XXXXXX";
    if (!mkdtemp(folder.data())) folder.clear();
    return folder;
}
