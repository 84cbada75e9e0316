// Reading numbers, lists and foreign encodings out of text. The decimal sign is always the point.
#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace RvcWin32Utils {

/// The order of file names: runs of digits compare as numbers, case is ignored; what is equal then goes by bytes.
bool logicalLess(std::string_view a, std::string_view b);

/// The parts between the separators; keeps no empty one.
std::vector<std::string> split(std::string_view text, char at);
/// The fields of a line of comma-separated values, empty ones too. A field in double quotes ends at the quote before a
/// comma or the line's end; inside, two quotes are one and a single one stays. None when a quoted field has no end.
std::optional<std::vector<std::string>> splitCsv(std::string_view line);
/// The text without white space at both ends.
std::string_view trimmed(std::string_view text);
/// The text without white space and quotes at both ends, runs of white space as one blank.
std::string normalised(std::string_view text);

/// The number that the whole text is; none for anything else and for what is out of range.
template <class Number> std::optional<Number> numberFrom(std::string_view text) {
    Number number{};
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (read.ec != std::errc() || read.ptr != text.data() + text.size()) return std::nullopt;
    return number;
}
/// Reads decimal digits only; none for anything else and for what is out of range.
std::optional<int32_t> toInteger(std::string_view text);
/// The number that the text begins with after blanks, else 0.
int32_t leadingInteger(std::string_view text);
double leadingNumber(std::string_view text);

std::u32string characters(std::string_view text);

enum class TextEncoding {
    ansi = 1, ///< Windows-1252, one byte a character
    utf8 = 2,
    utf16le = 3,
    utf16be = 4,
    utf32be = 6, ///< recognised, but not read
};
/// What a file says of its encoding by its first bytes.
struct EncodingMark {
    TextEncoding encoding;
    size_t length; ///< in bytes; 0: it says nothing
};
EncodingMark encodingMark(std::string_view file, TextEncoding withoutMark = TextEncoding::ansi);
/// Text from the bytes of a file; bytes that are no text become U+FFFD. With `escapes`, "\U+20AC" in ANSI text is that
/// character. Other encodings read and write nothing.
std::string decode(std::string_view bytes, TextEncoding encoding, bool escapes = false);
/// Text as the bytes of a file. Characters that the ANSI code page lacks are written as escapes, without `escapes` as
/// "?". `crLf` writes a line feed as carriage return and line feed.
std::string encode(std::string_view text, TextEncoding encoding, bool escapes = false, bool crLf = false);

} // namespace RvcWin32Utils
