#include "platform/common/text_reading.h"

#include "platform/common/text.h"
#include "platform/common/unicode.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

bool isDigit(char32_t c) { return c >= '0' && c <= '9'; }
bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

/// Removes the run of digits at the front and returns it without leading zeros.
std::string_view takeDigits(std::string_view& text) {
    const size_t length = std::min(text.find_first_not_of("0123456789"), text.size());
    std::string_view digits = text.substr(0, length);
    digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size()));
    text.remove_prefix(length);
    return digits;
}

/// Windows-1252 from 0x80 to 0x9F; from 0xA0 on it agrees with Unicode. The five free places keep their number.
constexpr char16_t ansiPage[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                   0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                   0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                   0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

std::optional<char> ansiByte(char32_t character) {
    if (character < 0x80 || (character >= 0xA0 && character <= 0xFF)) return static_cast<char>(character);
    const auto found = std::find(std::begin(ansiPage), std::end(ansiPage), character);
    if (found == std::end(ansiPage)) return std::nullopt;
    return static_cast<char>(0x80 + (found - std::begin(ansiPage)));
}

constexpr size_t escapeLength = 7; // "\U+20AC"

std::optional<char16_t> escapeAt(std::string_view bytes) {
    if (bytes.size() < escapeLength || bytes[0] != '\\' || (bytes[1] | 0x20) != 'u' || bytes[2] != '+')
        return std::nullopt;
    uint16_t unit = 0;
    const auto read = std::from_chars(&bytes[3], &bytes[3] + 4, unit, 16);
    if (read.ptr != &bytes[3] + 4) return std::nullopt;
    return unit;
}

std::u16string ansiUnits(std::string_view bytes, bool escapes) {
    std::u16string units;
    while (!bytes.empty()) {
        const auto escape = escapes ? escapeAt(bytes) : std::nullopt;
        const auto byte = static_cast<unsigned char>(bytes.front());
        units += escape ? *escape : byte >= 0x80 && byte < 0xA0 ? ansiPage[byte - 0x80] : char16_t{byte};
        bytes.remove_prefix(escape ? escapeLength : 1);
    }
    return units;
}

std::u16string wideUnits(std::string_view bytes, bool bigEndian) {
    std::u16string units;
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        const auto first = static_cast<unsigned char>(bytes[i]), second = static_cast<unsigned char>(bytes[i + 1]);
        units += static_cast<char16_t>(bigEndian ? first << 8 | second : second << 8 | first);
    }
    if (bytes.size() % 2) units += char16_t{replacementCharacter};
    return units;
}

std::string fromUnits(const std::u16string& units) {
    std::string text;
    for (size_t i = 0; i < units.size(); ++i) {
        const bool pair = (units[i] & 0xFC00) == 0xD800 && i + 1 < units.size() && (units[i + 1] & 0xFC00) == 0xDC00;
        if (pair) {
            appendCharacter(text, 0x10000 + (char32_t{units[i]} - 0xD800) * 0x400 + (units[i + 1] - 0xDC00));
            ++i;
        } else {
            appendCharacter(text, units[i]);
        }
    }
    return text;
}

std::u16string toUnits(char32_t character) {
    if (character < 0x10000) return {static_cast<char16_t>(character)};
    return {static_cast<char16_t>(0xD7C0 + (character >> 10)), static_cast<char16_t>(0xDC00 | (character & 0x3FF))};
}

void appendAnsi(std::string& bytes, char32_t character, bool escapes) {
    if (const auto byte = ansiByte(character)) {
        bytes += *byte;
    } else if (!escapes) {
        bytes += '?';
    } else {
        for (const char16_t unit : toUnits(character))
            bytes += formatText("\\U+%04X", uint16_t{unit});
    }
}

} // namespace

bool RvcWin32Utils::logicalLess(std::string_view first, std::string_view second) {
    std::string_view a = first, b = second;
    while (!a.empty() && !b.empty()) {
        if (isDigit(static_cast<unsigned char>(a.front())) && isDigit(static_cast<unsigned char>(b.front()))) {
            const auto x = takeDigits(a), y = takeDigits(b);
            if (x != y) return x.size() != y.size() ? x.size() < y.size() : x < y;
            continue;
        }
        const char32_t x = upperCase(takeCharacter(a)), y = upperCase(takeCharacter(b));
        if (x != y) return x < y;
    }
    if (a.empty() != b.empty()) return a.empty();
    return first < second;
}

std::vector<std::string> RvcWin32Utils::split(std::string_view text, char at) {
    std::vector<std::string> parts;
    while (!text.empty()) {
        const size_t end = std::min(text.find(at), text.size());
        if (end) parts.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

/// The quote that ends the field which begins behind `begin`: before a comma or the line's end, and not the second one
/// of a pair. Where there is none some program has left quotes inside as they were: then a pair ends it too, and the
/// following fields of the line need not be searched to its end again.
static size_t closingQuote(std::string_view line, size_t begin, bool& areOnlyPairsLeft) {
    size_t ofPair = line.npos;
    for (size_t first = line.find('"', begin + 1); first != line.npos;) {
        const size_t behind = std::min(line.find_first_not_of('"', first), line.size());
        if (behind == line.size() || line[behind] == ',') {
            if ((behind - first) % 2 == 1) return behind - 1;
            ofPair = std::min(ofPair, behind - 1);
            if (areOnlyPairsLeft) return ofPair;
        }
        first = line.find('"', behind);
    }
    areOnlyPairsLeft = true;
    return ofPair;
}

std::optional<std::vector<std::string>> RvcWin32Utils::splitCsv(std::string_view line) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    std::vector<std::string> fields;
    bool areOnlyPairsLeft = false;
    for (size_t begin = 0; begin <= line.size();) {
        size_t end = std::min(line.find(',', begin), line.size());
        if (begin == line.size() || line[begin] != '"') {
            fields.emplace_back(line.substr(begin, end - begin));
        } else {
            end = closingQuote(line, begin, areOnlyPairsLeft);
            if (end == line.npos) return std::nullopt;
            std::string& field = fields.emplace_back();
            for (size_t i = begin + 1; i < end; ++i) {
                field += line[i];
                if (line[i] == '"' && i + 1 < end && line[i + 1] == '"') ++i;
            }
            ++end;
        }
        begin = end + 1;
    }
    return fields;
}

std::string_view RvcWin32Utils::trimmed(std::string_view text) {
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

std::string RvcWin32Utils::normalised(std::string_view text) {
    const auto isOuter = [](char c) { return isBlank(c) || c == '"' || c == '\''; };
    while (!text.empty() && isOuter(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isOuter(text.back()))
        text.remove_suffix(1);
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (!isBlank(text[i]))
            result += text[i];
        else if (!isBlank(text[i - 1]))
            result += ' ';
    }
    return result;
}

std::optional<int32_t> RvcWin32Utils::toInteger(std::string_view text) {
    return text.starts_with('-') ? std::nullopt : numberFrom<int32_t>(text);
}

int32_t RvcWin32Utils::leadingInteger(std::string_view text) {
    constexpr double limit = std::numeric_limits<int32_t>::max();
    text = trimmed(text);
    const size_t sign = text.starts_with('-') || text.starts_with('+') ? 1 : 0;
    const size_t end = std::min(text.find_first_not_of("0123456789", sign), text.size());
    return static_cast<int32_t>(std::clamp(leadingNumber(text.substr(0, end)), -limit - 1, limit));
}

double RvcWin32Utils::leadingNumber(std::string_view text) {
    text = trimmed(text);
    if (text.starts_with('+')) text.remove_prefix(1);
    const size_t sign = text.starts_with('-') ? 1 : 0;
    if (text.size() <= sign || !(isDigit(static_cast<unsigned char>(text[sign])) || text[sign] == '.')) return 0;
    double number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    return read.ec == std::errc() ? number : 0;
}

std::u32string RvcWin32Utils::characters(std::string_view text) {
    std::u32string result;
    while (!text.empty())
        result += takeCharacter(text);
    return result;
}

RvcWin32Utils::EncodingMark RvcWin32Utils::encodingMark(std::string_view file, TextEncoding withoutMark) {
    using namespace std::string_view_literals;
    constexpr std::pair<std::string_view, TextEncoding> marks[] = {{"\0\0\xFE\xFF"sv, TextEncoding::utf32be},
                                                                   {"\xFF\xFE"sv, TextEncoding::utf16le},
                                                                   {"\xFE\xFF"sv, TextEncoding::utf16be},
                                                                   {"\xEF\xBB\xBF"sv, TextEncoding::utf8}};
    for (const auto& [mark, encoding] : marks)
        if (file.starts_with(mark)) return {encoding, mark.size()};
    return {withoutMark, 0};
}

std::string RvcWin32Utils::decode(std::string_view bytes, TextEncoding encoding, bool escapes) {
    switch (encoding) {
    case TextEncoding::ansi: return fromUnits(ansiUnits(bytes, escapes));
    case TextEncoding::utf8: return validUtf8(bytes);
    case TextEncoding::utf16le: return fromUnits(wideUnits(bytes, false));
    case TextEncoding::utf16be: return fromUnits(wideUnits(bytes, true));
    case TextEncoding::utf32be: break;
    }
    return {};
}

std::string RvcWin32Utils::encode(std::string_view text, TextEncoding encoding, bool escapes, bool crLf) {
    std::string bytes;
    const auto append = [&](char32_t character) {
        switch (encoding) {
        case TextEncoding::ansi: return appendAnsi(bytes, character, escapes);
        case TextEncoding::utf8: return appendCharacter(bytes, character);
        case TextEncoding::utf16le:
        case TextEncoding::utf16be:
            for (const char16_t unit : toUnits(character)) {
                const char low = static_cast<char>(unit & 0xFF), high = static_cast<char>(unit >> 8);
                bytes += encoding == TextEncoding::utf16le ? low : high;
                bytes += encoding == TextEncoding::utf16le ? high : low;
            }
            return;
        case TextEncoding::utf32be: return;
        }
    };
    while (!text.empty()) {
        const char32_t character = takeCharacter(text);
        if (character == '\n' && crLf) append('\r');
        append(character);
    }
    return bytes;
}
