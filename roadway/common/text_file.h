// Text files in the encodings that the product exchanges with others.
#pragma once

#include "platform/common/text_reading.h"
#include "platform/files/filename.h"

#include <fstream>
#include <optional>

/// The text of a whole file, in the encoding that its byte-order mark names; without a mark it is ANSI. Text in
/// big-endian UTF-32 is not read: it comes out empty.
std::string textOfFile(std::string_view bytes);

/// A text file that is read or written a line at a time. The encoding and the two flags are set before the first line.
class CxCStdioFile {
public:
    enum class Mode { read, write, append };

    CxCStdioFile(const RvcFilename& file, Mode mode);
    ~CxCStdioFile() = default; // writes what is waiting

    /// Whether the file is open; a folder never is.
    bool isOpen() const { return stream_.is_open(); }

    RvcWin32Utils::TextEncoding encoding = RvcWin32Utils::TextEncoding::ansi;
    bool decodeEscapes = false; ///< "\U+20AC" in ANSI text is that character
    bool translateCrLf = false; ///< carriage return and line feed together are one line feed

    /// Writes a text; false when something could not be written. A late failure may only show in `Flush` or `Close`.
    bool WriteString(std::string_view text);

    // ---- What only other modules call
    /// Takes the encoding from the byte-order mark and passes over the mark; a file without one keeps its encoding.
    /// Big-endian UTF-32 is recognised but not read: such a file has no lines.
    void detectEncoding();
    /// The next line without its line feed, also the last one when that has none; none at the end of the file.
    std::optional<std::string> ReadString();
    /// Reads at most `capacity` - 1 characters of the next line, its line feed included; "" at the end of the file.
    std::string ReadString(size_t capacity);
    bool Flush();
    bool Close();

private:
    std::string_view rest();

    std::fstream stream_;
    size_t markLength_ = 0;
    std::optional<std::string> text_; // the whole file, decoded with the first line
    size_t position_ = 0;
};
