// Files and folders by the names that drawings hold. What cannot be read is missing; nothing here throws.
#pragma once

#include "platform/files/filename.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace RvcWin32Utils {

/// Whether there is a regular file that can be opened for reading.
bool fileExists(const RvcFilename& file);
bool folderExists(const RvcFilename& folder);
/// Whether two names lead to the same file. One that is missing has only its name.
bool isSameFile(const RvcFilename& a, const RvcFilename& b);
/// When the file was last written, in units of 100 ns since 1601-01-01 UTC; 0 exactly when `fileExists` is false.
uint64_t lastWriteTime(const RvcFilename& file);
/// The whole content; none when the file cannot be read, or is larger than the memory of this machine. Drawings name
/// files that may be anything: of one that does not begin as it should, no more than that beginning is read.
std::optional<std::string> readFile(const RvcFilename& file, std::string_view beginning = {});

struct FolderEntry {
    RvcFilename path;
    bool isFolder;
};
/// What lies in the folder under a name like "*.atc", ordered by name; case is ignored in both. Links to folders are
/// left out, so that a walk through a tree ends.
std::vector<FolderEntry> entries(const RvcFilename& folder, std::string_view pattern);
/// Gives all files of this name in the folder and below it, ordered by name.
std::vector<RvcFilename> findFiles(const RvcFilename& folder, std::string_view fileName);

/// Copies a file, but never over an existing one.
bool copyFile(const RvcFilename& from, const RvcFilename& to);
/// Writes a file, all or nothing: the content is written beside it, then takes its place. A write-protected one stays.
bool replaceFile(const RvcFilename& file, std::string_view content);
/// Removes a folder and its contents, but through no link, and only below the temporary folder. True when it is gone.
bool removeFolder(const RvcFilename& folder);

RvcFilename documentsFolder();

/// Shows a help file or document (".chm", ".pdf", ".dwf", ".txt", ".doc", ".docx") to the user. False for other files,
/// and when the host program has set no opener.
bool openDocument(const RvcFilename& file);
void setDocumentOpener(std::function<bool(const std::filesystem::path&)> opener);

/// Sets one line of an ".ini" file: "key=value" in the section.
bool writeProfileValue(const RvcFilename& file, std::string_view section, std::string_view key, std::string_view value);

} // namespace RvcWin32Utils
