#include "roadway/common/text_file.h"

#include "platform/windows/unicode.h"

#include <algorithm>
#include <iterator>

using RvcWin32Utils::TextEncoding;

namespace {

constexpr auto utf32be = TextEncoding(6);

struct Mark {
    std::string_view bytes;
    TextEncoding encoding;
};
constexpr std::string_view utf32beMark("\0\0\xFE\xFF", 4);
constexpr Mark marks[] = {{utf32beMark, utf32be},
                          {"\xFF\xFE", TextEncoding::utf16le},
                          {"\xFE\xFF", TextEncoding::utf16be},
                          {"\xEF\xBB\xBF", TextEncoding::utf8}};

std::ios::openmode openMode(CxCStdioFile::Mode mode) {
    switch (mode) {
    case CxCStdioFile::Mode::read: return std::ios::in | std::ios::binary;
    case CxCStdioFile::Mode::write: return std::ios::out | std::ios::binary;
    case CxCStdioFile::Mode::append: return std::ios::app | std::ios::binary;
    }
    return {};
}

} // namespace

CxCStdioFile::CxCStdioFile(const RvcFilename& file, Mode mode) : stream_(file.local(), openMode(mode)) {}

void CxCStdioFile::detectEncoding() {
    char start[4] = {};
    stream_.read(start, sizeof start);
    const std::string_view found(start, static_cast<size_t>(stream_.gcount()));
    stream_.clear();
    stream_.seekg(0);
    for (const Mark& mark : marks) {
        if (!found.starts_with(mark.bytes)) continue;
        encoding = mark.encoding;
        markLength_ = mark.bytes.size();
        return;
    }
}

/// What has not been read yet.
std::string_view CxCStdioFile::rest() {
    if (!text_) {
        const std::string bytes((std::istreambuf_iterator<char>(stream_)), std::istreambuf_iterator<char>());
        text_ = RvcWin32Utils::decode(std::string_view(bytes).substr(markLength_), encoding, decodeEscapes);
        for (size_t at = 0; translateCrLf && (at = text_->find("\r\n", at)) != std::string::npos;)
            text_->erase(at, 1);
    }
    return std::string_view(*text_).substr(position_);
}

std::optional<std::string> CxCStdioFile::ReadString() {
    const std::string_view text = rest();
    if (text.empty()) return std::nullopt;
    const size_t end = std::min(text.find('\n'), text.size());
    position_ += std::min(end + 1, text.size());
    return std::string(text.substr(0, end));
}

std::string CxCStdioFile::ReadString(size_t capacity) {
    std::string line;
    for (std::string_view text = rest(); capacity > 1 && !text.empty() && !line.ends_with('\n'); --capacity)
        appendCharacter(line, takeCharacter(text));
    position_ += line.size();
    return line;
}

bool CxCStdioFile::WriteString(std::string_view text) {
    stream_ << RvcWin32Utils::encode(text, encoding, decodeEscapes, translateCrLf);
    return stream_.good();
}

bool CxCStdioFile::Flush() { return static_cast<bool>(stream_.flush()); }

bool CxCStdioFile::Close() {
    stream_.close();
    return stream_.good();
}
