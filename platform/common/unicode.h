// Single characters of UTF-8 text.
#pragma once

#include <string>
#include <string_view>

constexpr char32_t replacementCharacter = 0xFFFD;

/// Removes the first character of a text that is not empty and returns it. A byte that begins no valid sequence
/// (overlong forms and surrogates are none) is taken alone and counts as U+FFFD.
char32_t takeCharacter(std::string_view& utf8);

/// The number of characters in valid UTF-8: every byte counts but those that go on with a character.
constexpr size_t characterCount(std::string_view utf8) {
    size_t count = 0;
    for (const char byte : utf8)
        count += (byte & 0xC0) != 0x80;
    return count;
}

/// Appends a character; surrogates and numbers beyond U+10FFFF become U+FFFD.
void appendCharacter(std::string& utf8, char32_t character);

/// Gives the text with U+FFFD in place of every byte that is no UTF-8.
std::string validUtf8(std::string_view text);

/// Gives the character in lower or upper case, in every alphabet and whatever the locale of the process.
char32_t lowerCase(char32_t character);
char32_t upperCase(char32_t character);
