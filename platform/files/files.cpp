/*
 * Turns the names that drawings hold into local paths and works on them with POSIX calls, streams
 * and std::filesystem. lastWriteTime decides what counts as an existing file; fileExists,
 * readFile, copyFile and openDocument rest on it. replaceFile fills a hidden file beside the
 * target and renames it into place; writeProfileValue reads a whole file, changes one line and
 * hands the result to it. openDocument succeeds only after setDocumentOpener has stored an opener
 * in the shared state.
 */
#include "platform/files/files.h"

#include "platform/common/contain.h"
#include "platform/common/guid.h"
#include "platform/common/reset.h"
#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/files/environment.h"
#include "platform/files/folder_names.h"

#include <algorithm>
#include <chrono>
#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

/// Whether a name fits a pattern with "*" and "?", without regard to case.
bool matches(std::string_view name, std::string_view pattern) {
    if (pattern == "*.*") return true;
    const std::u32string text = RvcWin32Utils::characters(upperCase(name));
    const std::u32string wanted = RvcWin32Utils::characters(upperCase(pattern));
    size_t at = 0, next = 0;
    size_t star = std::u32string::npos, resume = 0; // the last "*", and how far it reaches by now
    while (at < text.size()) {
        if (next < wanted.size() && wanted[next] == U'*') {
            star = next++;
            resume = at;
        } else if (next < wanted.size() && (wanted[next] == U'?' || wanted[next] == text[at])) {
            ++next;
            ++at;
        } else if (star != std::u32string::npos) {
            // On a mismatch the last star takes one character more, and the pattern behind it
            // starts again. "AAB" against "*AB": the second A is no B, so the star takes the first
            // A, and "AB" fits the rest.
            next = star + 1;
            at = ++resume;
        } else {
            return false;
        }
    }
    // The name is used up, so only stars may be left: "A" fits "A*" but not "A?".
    return wanted.find_first_not_of(U'*', next) == std::u32string::npos;
}

/// Writes everything and makes sure that it is on the disk.
bool writeAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        content.remove_prefix(static_cast<size_t>(written));
    }
    // The content has to be on the disk before the caller renames the file, else a power failure
    // could leave the new name with incomplete content.
    return fsync(file) == 0;
}

/// Whether a file may be replaced: renaming asks only the folder, and would replace write-protected files and devices.
/// The administrator may write to protected files too; but whoever protects one means him as well.
bool mayBeReplaced(const fs::path& file, const struct stat& status) {
    constexpr mode_t writable = S_IWUSR | S_IWGRP | S_IWOTH;
    return S_ISREG(status.st_mode) && (status.st_mode & writable) && access(file.c_str(), W_OK) == 0;
}

/// Gives a new file the rights of the one that it replaces: else a group that shares that one would be locked out.
void giveRightsOf(const struct stat& replaced, int file) {
    mode_t mode = replaced.st_mode & 0777;
    const bool hasGroup = fchown(file, replaced.st_uid, replaced.st_gid) == 0 || fchown(file, -1, replaced.st_gid) == 0;
    // Mode 0664 becomes 0644 here: the group gets the 4 of the others instead of its 6.
    if (!hasGroup) mode = (mode & 0707) | (mode & 0007) << 3; // for another group no more than for anybody
    fchmod(file, mode);
}

/// Where a file of this name is written. Letter case does not count where its folder is found, but in its own name:
/// else another file would be replaced.
fs::path placeToWrite(const RvcFilename& file) {
    const fs::path found = file.local();
    const bool isNamed = sameText(found.filename().string(), file.name()); // else a mapped folder stands for it
    // With "road.pkt" on the disk, a request for "Road.pkt" yields the found folder with
    // "Road.pkt" in it, so "road.pkt" stays untouched. An empty path from local stays empty.
    return isNamed ? found.parent_path() / file.name() : found;
}

/// Puts a folder on the disk: without this a name that was just given may be gone after a power failure.
void syncFolder(const fs::path& folder) {
    const int opened = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (opened < 0) return;
    fsync(opened);
    close(opened);
}

constexpr std::string_view unsaved = ".unsaved"; // ends the names of files that are still being written

/// Removes what was written by processes that ended meanwhile: nobody writes for an hour.
void removeUnsaved(const fs::path& folder) {
    const auto anHourAgo = fs::file_time_type::clock::now() - std::chrono::hours(1);
    for (const std::string& name : namesIn(folder)) {
        if (!name.starts_with('.') || !name.ends_with(unsaved)) continue;
        if (!Guid::parse(std::string_view(name).substr(1, name.size() - 1 - unsaved.size()))) continue;
        std::error_code unknown;
        // On an error last_write_time returns the earliest time, which would pass as old; hence
        // the second condition.
        if (fs::last_write_time(folder / name, unknown) < anHourAgo && !unknown) unlink((folder / name).c_str());
    }
}

size_t memoryOfMachine() {
    static const size_t bytes =
        static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<size_t>(sysconf(_SC_PAGESIZE));
    return bytes;
}

struct DocumentOpener {
    std::function<bool(const fs::path&)> open;
};

std::function<bool(const fs::path&)>& documentOpener() { return globalState<DocumentOpener>().open; }

} // namespace

bool RvcWin32Utils::fileExists(const RvcFilename& file) { return lastWriteTime(file) != 0; }

bool RvcWin32Utils::folderExists(const RvcFilename& folder) {
    std::error_code error;
    return fs::is_directory(folder.local(), error);
}

bool RvcWin32Utils::isSameFile(const RvcFilename& a, const RvcFilename& b) {
    std::error_code missing;
    return a.key() == b.key() || fs::equivalent(a.local(), b.local(), missing);
}

uint64_t RvcWin32Utils::lastWriteTime(const RvcFilename& file) {
    const fs::path path = file.local();
    struct stat found {};
    if (path.empty() || stat(path.c_str(), &found) != 0 || !S_ISREG(found.st_mode)) return 0;
    if (access(path.c_str(), R_OK) != 0) return 0;
    constexpr int64_t unitsPerSecond = 10'000'000, secondsFrom1601To1970 = 11'644'473'600;
    // For 1970-01-01 00:00 this gives 116'444'736'000'000'000. The nanoseconds are cut to whole
    // units: 250 ns count as 2.
    const int64_t time = (found.st_mtim.tv_sec + secondsFrom1601To1970) * unitsPerSecond + found.st_mtim.tv_nsec / 100;
    // A time at or before the start of 1601 becomes 1, because 0 is kept for a missing file.
    return static_cast<uint64_t>(std::max<int64_t>(time, 1));
}

std::optional<std::string> RvcWin32Utils::readFile(const RvcFilename& file, std::string_view beginning) {
    // This also keeps out pipes and devices, where opening or reading could wait forever.
    if (!fileExists(file)) return std::nullopt;
    std::ifstream stream(file.local(), std::ios::binary);
    std::string content(beginning.size(), '\0');
    stream.read(content.data(), static_cast<std::streamsize>(content.size()));
    size_t size = static_cast<size_t>(stream.gcount());
    // The caller gets the bytes that differ, not none: asked for "PK", a file that starts with
    // "MZ" yields "MZ". An empty beginning always fits.
    if (std::string_view(content).substr(0, size) != beginning) return content.substr(0, size);

    std::error_code unknown;
    while (stream) { // the size is only a first guess: the file may grow, or have none
        // file_size gives the largest number when it fails, and the check against the memory then
        // ends the reading.
        const size_t expected = std::max<size_t>(size, fs::file_size(file.local(), unknown));
        if (expected > memoryOfMachine()) return std::nullopt;
        // The spare byte lets one round find the end: of 100 bytes 101 are asked for, 100 come,
        // and eof is set. A file that has grown fills the buffer and gets another round.
        content.resize(expected + 1);
        stream.read(content.data() + size, static_cast<std::streamsize>(content.size() - size));
        size += static_cast<size_t>(stream.gcount());
    }
    content.resize(size);
    if (!stream.eof()) return std::nullopt;
    return content;
}

std::vector<RvcWin32Utils::FolderEntry> RvcWin32Utils::entries(const RvcFilename& folder, std::string_view pattern) {
    std::vector<std::pair<std::string, FolderEntry>> found; // by name in upper case
    const fs::path place = folder.local();
    for (const std::string& name : namesIn(place)) {
        std::error_code unknown;
        const bool isFolder = fs::is_directory(place / name, unknown);
        if ((isFolder && fs::is_symlink(place / name, unknown)) || !matches(name, pattern)) continue;
        found.push_back({upperCase(name), {folder / name, isFolder}});
    }
    std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) {
        // Names that differ only in case are equal in the first part; the path as written then
        // fixes their order.
        return std::tie(a.first, a.second.path) < std::tie(b.first, b.second.path);
    });
    std::vector<FolderEntry> result;
    for (auto& [name, entry] : found)
        result.push_back(std::move(entry));
    return result;
}

std::vector<RvcFilename> RvcWin32Utils::findFiles(const RvcFilename& folder, std::string_view fileName) {
    std::vector<RvcFilename> found;
    for (const FolderEntry& entry : entries(folder, "*")) {
        if (entry.isFolder) {
            const auto below = findFiles(entry.path, fileName);
            found.insert(found.end(), below.begin(), below.end());
        } else if (sameText(entry.path.name(), fileName)) {
            found.push_back(entry.path);
        }
    }
    return found;
}

bool RvcWin32Utils::copyFile(const RvcFilename& from, const RvcFilename& to) {
    const fs::path source = from.local(), target = to.local();
    std::error_code error;
    // symlink_status looks at the link itself, so a link that leads nowhere also counts as
    // existing and is not written through.
    if (!fileExists(from) || target.empty() || fs::exists(fs::symlink_status(target, error))) return false;
    if (fs::copy_file(source, target, error)) return true;
    // What a failed copy left is removed, unless another process made the target after the check
    // above: that file is not ours.
    if (error != std::errc::file_exists) fs::remove(target, error);
    return false;
}

bool RvcWin32Utils::replaceFile(const RvcFilename& file, std::string_view content) {
    fs::path target = placeToWrite(file);
    std::error_code error;
    if (target.empty()) return false;
    // rename would put the new file in place of a link, so the file that the link leads to is
    // replaced instead.
    if (fs::is_symlink(target, error)) target = fs::weakly_canonical(target, error);

    struct stat replaced {};
    const bool exists = stat(target.c_str(), &replaced) == 0;
    if (exists && !mayBeReplaced(target, replaced)) return false;

    // It has to be the same folder, since rename works only within one file system. removeUnsaved
    // knows leftovers by this form of name.
    const fs::path beside = target.parent_path() / ("." + Guid::create().text() + std::string(unsaved));
    const int stream = open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (stream < 0) return false;
    if (exists) giveRightsOf(replaced, stream);
    const bool written = writeAll(stream, content);
    // close comes first so that it runs even after a failed write; it may itself report a late
    // write error. Only complete content takes the target's name.
    const bool isReplaced = close(stream) == 0 && written && rename(beside.c_str(), target.c_str()) == 0;
    if (!isReplaced) unlink(beside.c_str());
    if (isReplaced) syncFolder(target.parent_path());
    contain([&] { removeUnsaved(target.parent_path()); }); // the file is saved, whatever becomes of this
    return isReplaced;
}

bool RvcWin32Utils::removeFolder(const RvcFilename& folder) {
    std::error_code error;
    const fs::path given = folder.local();
    const fs::path allowed = fs::canonical(temporaryFolder().local(), error);
    const fs::path parent = fs::weakly_canonical(given.parent_path(), error);
    if (error || given.empty() || given.filename() == ".." || given.filename() == ".") return false;
    // Whole parts of the path are compared: below "/tmp/a", a parent "/tmp/ab" does not count. The
    // folder "/tmp/a" itself is refused too, as its parent is only "/tmp".
    if (std::mismatch(allowed.begin(), allowed.end(), parent.begin(), parent.end()).first != allowed.end())
        return false;
    // The parent is resolved but the last name is not: if that is a link, the link goes and its
    // target stays.
    fs::remove_all(parent / given.filename(), error);
    return !error;
}

RvcFilename RvcWin32Utils::documentsFolder() {
    return RvcFilename(environment("USERPROFILE").value_or("")) / "Documents";
}

bool RvcWin32Utils::openDocument(const RvcFilename& file) {
    constexpr const char* kinds[] = {".chm", ".pdf", ".dwf", ".txt", ".doc", ".docx"};
    const bool isDocument =
        std::any_of(std::begin(kinds), std::end(kinds), [&](const char* kind) { return file.hasExtension(kind); });
    return isDocument && documentOpener() && fileExists(file) && documentOpener()(file.local());
}

void RvcWin32Utils::setDocumentOpener(std::function<bool(const fs::path&)> opener) {
    documentOpener() = std::move(opener);
}

bool RvcWin32Utils::writeProfileValue(const RvcFilename& file, std::string_view section, std::string_view key,
                                      std::string_view value) {
    if (value.find_first_of("\r\n") != std::string_view::npos) return false;
    const std::string header = '[' + std::string(section) + ']', line = std::string(key) + '=' + std::string(value);

    std::vector<std::string> lines = split(readFile(file).value_or(""), '\n');
    for (std::string& old : lines)
        if (old.ends_with('\r')) old.pop_back();
    auto at = std::find_if(lines.begin(), lines.end(), [&](const auto& old) { return sameText(old, header); });
    if (at == lines.end()) at = lines.insert(lines.end(), header);
    // The section reaches to the next line with "[" in front, or to the end. Setting y=2 in [A] of
    // "[A]", "x=1", "[B]" inserts the line before "[B]".
    const auto end = std::find_if(at + 1, lines.end(), [](const auto& old) { return old.starts_with('['); });
    const auto old = std::find_if(at + 1, end, [&](const auto& other) {
        return sameText(std::string_view(other).substr(0, other.find('=')), key);
    });
    if (old == end)
        lines.insert(end, line);
    else
        *old = line;
    // An existing file is named as it was found: replaceFile keeps the letter case it is given,
    // and "Road.ini" would else appear beside "road.ini".
    return replaceFile(fileExists(file) ? file.local().string() : file, join(lines, "\r\n") + "\r\n");
}
