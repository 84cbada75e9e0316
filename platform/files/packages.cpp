/*
 * Reads ZIP archives with libzip and uses one only after all its entries have passed the checks.
 * openPackage opens the file and has checkedEntries judge names, kinds, encryption and stated
 * sizes before anything is unpacked. extractPackage and readPackage then fetch the bytes of a file
 * with contentOf, which holds them against the stated size. Entries refer to the archive by index,
 * so the two travel together in a Package.
 */
#include "platform/files/packages.h"

#include "platform/common/text_reading.h"
#include "platform/files/files.h"

#include <zip.h>

#include <algorithm>
#include <fstream>
#include <set>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

constexpr uint64_t mostEntries = 10'000;
// Limits the sum of the unpacked sizes: 512 << 20 is 536,870,912 bytes.
constexpr uint64_t mostBytes = 512ull << 20;

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;

struct Entry {
    uint64_t index;
    std::string path; // with "/"
    bool isFolder;
    uint64_t size;
};

bool isLinkOrDevice(zip_t* archive, uint64_t index) {
    uint8_t system = 0;
    uint32_t attributes = 0;
    zip_file_get_external_attributes(archive, index, 0, &system, &attributes);
    // Archives made on Unix keep the file mode in the upper 16 bits: 0xA1FF0000 gives 0120777, a
    // symbolic link. Zero means that no kind is stated, and such an entry passes.
    const mode_t kind = system == ZIP_OPSYS_UNIX ? attributes >> 16 & S_IFMT : 0;
    return kind != 0 && kind != S_IFREG && kind != S_IFDIR;
}

/// The path of an entry below the folder; empty when it leads elsewhere.
std::string pathInside(std::string name) {
    std::replace(name.begin(), name.end(), '\\', '/');
    if (name.starts_with('/') || name.find(':') != std::string::npos) return {};
    std::string path;
    for (const std::string& part : RvcWin32Utils::split(name, '/')) {
        // ".." is refused even where the path would stay inside, as in "a/../b"; "a\.\b" becomes
        // "a/b".
        if (part == "..") return {};
        if (part != ".") path += (path.empty() ? "" : "/") + part;
    }
    return path;
}

/// What the archive holds; none when anything in it speaks against unpacking.
std::optional<std::vector<Entry>> checkedEntries(zip_t* archive) {
    const int64_t count = zip_get_num_entries(archive, 0);
    if (count < 0 || static_cast<uint64_t>(count) > mostEntries) return std::nullopt;

    std::vector<Entry> entries;
    std::set<std::string> names;
    uint64_t bytes = 0;
    for (uint64_t i = 0; i < static_cast<uint64_t>(count); ++i) {
        zip_stat_t stat;
        constexpr uint64_t needed = ZIP_STAT_NAME | ZIP_STAT_SIZE | ZIP_STAT_ENCRYPTION_METHOD;
        if (zip_stat_index(archive, i, 0, &stat) != 0 || (stat.valid & needed) != needed) return std::nullopt;
        const std::string name = stat.name, path = pathInside(name);
        if (path.empty() || stat.encryption_method != ZIP_EM_NONE || isLinkOrDevice(archive, i)) return std::nullopt;
        // The key ignores case, so "A.atc" and "a.atc" count as one name twice; they would meet in
        // one file where case does not count.
        if (!names.insert(RvcFilename(path).key()).second) return std::nullopt;
        // bytes never exceeds mostBytes, so the difference cannot wrap round; the sum of bytes and
        // stat.size could.
        if (stat.size > mostBytes - bytes) return std::nullopt;
        bytes += stat.size;
        entries.push_back({i, path, name.ends_with('/') || name.ends_with('\\'), stat.size});
    }
    return entries;
}

/// The archive, and what it holds; none when there is no such archive, or anything in it speaks against using it.
struct Package {
    Archive archive;
    std::vector<Entry> entries;
};
std::optional<Package> openPackage(const RvcFilename& file) {
    if (!RvcWin32Utils::fileExists(file)) return std::nullopt;
    Archive archive(zip_open(file.local().c_str(), ZIP_RDONLY, nullptr), zip_discard);
    auto entries = archive ? checkedEntries(archive.get()) : std::nullopt;
    if (!entries) return std::nullopt;
    return Package{std::move(archive), std::move(*entries)};
}

std::optional<std::string> contentOf(zip_t* archive, const Entry& entry) {
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive, entry.index, 0), zip_fclose);
    // For a stated size of 3 the buffer has 4 bytes: an entry that unpacks to more fills all 4,
    // and 4 is not 3. One that ends early fails the same comparison.
    std::string content(entry.size + 1, '\0'); // more than this is refused
    size_t size = 0;
    while (file && size < content.size()) {
        const int64_t read = zip_fread(file.get(), content.data() + size, content.size() - size);
        if (read < 0) return std::nullopt;
        if (read == 0) break;
        size += static_cast<size_t>(read);
    }
    content.pop_back();
    return file && size == entry.size ? std::optional(std::move(content)) : std::nullopt;
}

bool extractAll(zip_t* archive, const std::vector<Entry>& entries, const fs::path& folder) {
    return std::all_of(entries.begin(), entries.end(), [&](const Entry& entry) {
        const fs::path target = folder / entry.path;
        std::error_code error;
        // The folders of a file are made here as well, since an archive need not list them before
        // the file, or at all.
        fs::create_directories(entry.isFolder ? target : target.parent_path(), error);
        if (error) return false;
        if (entry.isFolder) return true;
        const auto content = fs::exists(target, error) ? std::nullopt : contentOf(archive, entry);
        // Without the flush a full disk could go unnoticed, because the stream's destructor
        // reports nothing.
        return content && (std::ofstream(target, std::ios::binary) << *content).flush();
    });
}

} // namespace

bool RvcWin32Utils::extractPackage(const RvcFilename& package, const RvcFilename& folder) {
    const fs::path target = folder.local();
    std::error_code error;
    // The folder must be empty because everything in it is removed when unpacking fails.
    if (target.empty() || (fs::exists(target, error) && !fs::is_empty(target, error))) return false;

    const auto opened = openPackage(package);
    if (!opened) return false;
    fs::create_directories(target, error);
    if (!error && extractAll(opened->archive.get(), opened->entries, target)) return true;
    fs::remove_all(target, error);
    return false;
}

std::optional<std::vector<RvcWin32Utils::PackedFile>> RvcWin32Utils::readPackage(const RvcFilename& package,
                                                                                 std::string_view extension) {
    const auto opened = openPackage(package);
    if (!opened) return std::nullopt;
    std::vector<PackedFile> files;
    for (const Entry& entry : opened->entries) {
        const RvcFilename name = entry.path;
        // A file in a folder, like "x/Road.atc", has a name shorter than its path and is passed
        // over.
        if (entry.isFolder || name.name() != entry.path || !name.hasExtension(extension)) continue;
        auto content = contentOf(opened->archive.get(), entry);
        if (!content) return std::nullopt;
        files.push_back({name, std::move(*content)});
    }
    // checkedEntries has refused equal keys, so the order is definite.
    std::ranges::sort(files, {}, [](const PackedFile& file) { return file.name.key(); });
    return files;
}
