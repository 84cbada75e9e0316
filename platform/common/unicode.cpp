/*
 * Decodes and encodes UTF-8 one character at a time and changes the case of single characters.
 * takeCharacter and appendCharacter are the two halves; validUtf8 runs one into the other, so a
 * byte refused on the way in comes out as U+FFFD.
 */
#include "platform/common/unicode.h"

#include <clocale>
#include <cwctype>

namespace {

bool isSurrogate(char32_t character) { return character >= 0xD800 && character <= 0xDFFF; }

/// The C library's own table of all alphabets, whatever the process or the user has set.
locale_t characterTable() {
    // Made once, at the first call, and kept until the process ends. newlocale gives null where
    // the system lacks this locale; lowerCase and upperCase then return characters beyond ASCII
    // unchanged.
    static const locale_t table = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return table;
}

} // namespace

char32_t takeCharacter(std::string_view& utf8) {
    const auto lead = static_cast<unsigned char>(utf8.front());
    // A stray continuation byte, 0x80 to 0xBF, gets length 2 here too; the lower bound 0xC2 below
    // refuses it.
    const size_t length = lead < 0x80 ? 1 : lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};

    // The mask leaves the payload bits of the lead: 0xE2 has length 3, and 0xE2 & 0x0F is 2. With
    // 0x82 and 0xAC following, the loop makes 0x20AC of it.
    char32_t character = length == 1 ? lead : lead & (0x7F >> length);
    // The size must be checked before the loop, which reads up to `length` bytes.
    bool valid = length == 1 || (lead >= 0xC2 && lead <= 0xF4 && utf8.size() >= length);
    for (size_t i = 1; valid && i < length; ++i) {
        const auto next = static_cast<unsigned char>(utf8[i]);
        valid = (next & 0xC0) == 0x80;
        character = character << 6 | (next & 0x3F);
    }
    valid = valid && character >= smallest[length] && character <= 0x10FFFF && !isSurrogate(character);
    // A bad sequence loses one byte only, so that a good character behind it survives: E2 82 41
    // gives U+FFFD twice, then "A".
    utf8.remove_prefix(valid ? length : 1);
    return valid ? character : replacementCharacter;
}

void appendCharacter(std::string& utf8, char32_t character) {
    if (character > 0x10FFFF || isSurrogate(character)) character = replacementCharacter;
    const auto add = [&](char32_t byte) { utf8 += static_cast<char>(byte); };
    if (character < 0x80) return add(character);
    if (character < 0x800) {
        add(0xC0 | character >> 6);
    } else if (character < 0x10000) {
        add(0xE0 | character >> 12);
        add(0x80 | (character >> 6 & 0x3F));
    } else {
        add(0xF0 | character >> 18);
        add(0x80 | (character >> 12 & 0x3F));
        add(0x80 | (character >> 6 & 0x3F));
    }
    add(0x80 | (character & 0x3F));
}

std::string validUtf8(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    while (!text.empty())
        appendCharacter(result, takeCharacter(text));
    return result;
}

char32_t lowerCase(char32_t character) {
    if (character < 0x80) return character >= 'A' && character <= 'Z' ? character + ('a' - 'A') : character;
    return characterTable() ? towlower_l(static_cast<wint_t>(character), characterTable()) : character;
}

char32_t upperCase(char32_t character) {
    if (character < 0x80) return character >= 'a' && character <= 'z' ? character - ('a' - 'A') : character;
    return characterTable() ? towupper_l(static_cast<wint_t>(character), characterTable()) : character;
}
