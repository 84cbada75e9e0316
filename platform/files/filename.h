// File names as drawings hold them.
#pragma once

#include <compare>
#include <filesystem>
#include <string>
#include <string_view>

/// A path as a drawing holds it: any text, also one that is no path, kept and filed unchanged. "\" and "/" mean the
/// same. Only `local` turns it into a path of this machine.
class RvcFilename {
public:
    RvcFilename(std::string text = {}) : text_(std::move(text)) {}
    RvcFilename(const char* text) : text_(text) {}

    const std::string& text() const { return text_; }
    bool empty() const { return text_.empty(); }
    template <class File> void fields(File& file) { file.value(text_); }

    std::string name() const;      // "Road.pkt"
    std::string title() const;     // "Road"
    std::string extension() const; // ".pkt", as written
    /// Whether the file has this extension, like ".pkt", without regard to case.
    bool hasExtension(std::string_view extension) const;
    /// The path up to the last separator, without it; one that is all there is in front of the name stays.
    RvcFilename folder() const;
    /// The path with another extension in place of its own, or behind the name when it has none.
    RvcFilename withExtension(std::string_view extension) const;
    /// The path of a name in this folder. Between the two stands the separator that the folder has already, else "\":
    /// so a path of this machine stays one, also where people read it.
    RvcFilename operator/(std::string_view name) const;

    /// Whether the path says where it starts: at a root, a drive or a server. Others start at the current folder.
    bool hasRoot() const;
    /// The path from its root: with the current folder before it where it has none.
    RvcFilename fromRoot() const;

    /// A key for maps: upper case, one kind of separator. Equal keys are the same file wherever case does not count.
    std::string key() const;
    /// Whether the path is "\\server\share\...", or on a mounted network disk.
    bool isOnNetwork() const;

    /// The path on this machine, for streams and std::filesystem. Folders and files are found by their exact name,
    /// else by the first one that is equal without regard to case; what does not exist stays as written. A path without
    /// a root starts at the current folder. Empty for a drive or network name that no folder is mapped to
    /// (`RvcWin32Utils::mapFolder`): such a file is missing.
    std::filesystem::path local() const;

    auto operator<=>(const RvcFilename&) const = default;

private:
    std::string text_;
};

namespace RvcWin32Utils {

/// Lets paths that begin with the prefix ("C:\Jobs", "\\server\share") lie in this folder from now on. The longest
/// prefix counts. "C:\Temp" is the temporary folder from the start.
void mapFolder(std::string_view prefix, const std::filesystem::path& folder);

/// A folder of this user alone (mode 0700); made when missing. Empty when there can be none.
RvcFilename temporaryFolder();

} // namespace RvcWin32Utils
