/*
 * Reads and writes text in several encodings, which a mark at the start of the bytes can reveal.
 * Reading decodes the whole file at the first request and then hands out pieces from a position in
 * the decoded text. The encoding and the switches for escapes and line ends must therefore be set,
 * or detected, before the first read. Writing encodes each piece as it comes.
 */
#include "roadway/common/text_file.h"

#include "platform/common/unicode.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

using RvcWin32Utils::TextEncoding;

namespace {

constexpr auto utf32be = TextEncoding(6);

struct Mark {
    std::string_view bytes;
    TextEncoding encoding;
};
// The length is given because the mark begins with zero bytes: measured as a C string it would be
// empty, and an empty mark fits every file.
constexpr std::string_view utf32beMark("\0\0\xFE\xFF", 4);
constexpr Mark marks[] = {{utf32beMark, utf32be},
                          {"\xFF\xFE", TextEncoding::utf16le},
                          {"\xFE\xFF", TextEncoding::utf16be},
                          {"\xEF\xBB\xBF", TextEncoding::utf8}};

const Mark* markOf(std::string_view bytes) {
    const auto found = std::ranges::find_if(marks, [&](const Mark& mark) { return bytes.starts_with(mark.bytes); });
    return found == std::end(marks) ? nullptr : &*found;
}

// Shortens the text in place: "a\r\nb" becomes "a\nb", while a "\r" without "\n" after it stays.
// Writing never overtakes reading, as kept is at most i.
void joinLineEnds(std::string& text) {
    size_t kept = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text.compare(i, 2, "\r\n") != 0) text[kept++] = text[i];
    text.resize(kept);
}

// Binary in every mode, so that the stream leaves line ends alone and translateCrLf alone decides
// about them.
std::ios::openmode openMode(CxCStdioFile::Mode mode) {
    switch (mode) {
    case CxCStdioFile::Mode::read: return std::ios::in | std::ios::binary;
    case CxCStdioFile::Mode::write: return std::ios::out | std::ios::binary;
    case CxCStdioFile::Mode::append: return std::ios::app | std::ios::binary;
    }
    return {};
}

} // namespace

std::string textOfFile(std::string_view bytes) {
    const Mark* mark = markOf(bytes);
    if (!mark) return RvcWin32Utils::decode(bytes, TextEncoding::ansi, true);
    // Text marked as UTF-32 big endian is not decoded and yields an empty string.
    return mark->encoding == utf32be ? ""
                                     : RvcWin32Utils::decode(bytes.substr(mark->bytes.size()), mark->encoding, true);
}

CxCStdioFile::CxCStdioFile(const RvcFilename& file, Mode mode) : stream_(file.local(), openMode(mode)) {
    std::error_code error; // a folder opens for reading, and fails with the first line
    if (std::filesystem::is_directory(file.local(), error)) stream_.close();
}

void CxCStdioFile::detectEncoding() {
    char start[4] = {};
    stream_.read(start, sizeof start);
    const std::string_view found(start, static_cast<size_t>(stream_.gcount()));
    // A file shorter than four bytes leaves the stream failed at its end; without clearing, the
    // later reading would get nothing. Going back to 0 puts the mark before rest() again, which
    // skips it by markLength_.
    stream_.clear();
    stream_.seekg(0);
    if (const Mark* mark = markOf(found)) {
        encoding = mark->encoding;
        markLength_ = mark->bytes.size();
    }
}

/// What has not been read yet.
std::string_view CxCStdioFile::rest() {
    if (!text_) {
        std::string bytes;
        char part[1 << 16];
        while (stream_) {
            stream_.read(part, sizeof part);
            bytes.append(part, static_cast<size_t>(stream_.gcount()));
        }
        // The min keeps substr from throwing when there are fewer bytes than the mark is long.
        text_ = RvcWin32Utils::decode(std::string_view(bytes).substr(std::min(markLength_, bytes.size())), encoding,
                                      decodeEscapes);
        if (translateCrLf) joinLineEnds(*text_);
    }
    return std::string_view(*text_).substr(position_);
}

std::optional<std::string> CxCStdioFile::ReadString() {
    const std::string_view text = rest();
    if (text.empty()) return std::nullopt;
    const size_t end = std::min(text.find('\n'), text.size());
    // Steps over the line end too, but not past the text: of "ab\ncd" the first call returns "ab"
    // and moves by 3, the second returns "cd" and moves by 2. An empty line gives an empty string,
    // the end of the text nullopt.
    position_ += std::min(end + 1, text.size());
    return std::string(text.substr(0, end));
}

std::string CxCStdioFile::ReadString(size_t capacity) {
    std::string line;
    // One place of the capacity stays unused, so 4 allows three characters. Unlike the other
    // ReadString, the line keeps its "\n".
    for (std::string_view text = rest(); capacity > 1 && !text.empty() && !line.ends_with('\n'); --capacity)
        appendCharacter(line, takeCharacter(text));
    position_ += line.size();
    return line;
}

bool CxCStdioFile::WriteString(std::string_view text) {
    stream_ << RvcWin32Utils::encode(text, encoding, decodeEscapes, translateCrLf);
    // Tells only how the stream stands now; buffered text can still fail to reach the file in
    // Flush or Close.
    return stream_.good();
}

bool CxCStdioFile::Flush() { return static_cast<bool>(stream_.flush()); }

bool CxCStdioFile::Close() {
    stream_.close();
    return stream_.good();
}
