#include "platform/common/numbered_text.h"

#include <charconv>

NumberedText takeApart(std::string_view name) {
    const size_t blank = name.ends_with(')') ? name.rfind(' ') : name.npos;
    if (blank == name.npos || name[blank + 1] != '(') return {name};
    const std::string_view digits = name.substr(blank + 2, name.size() - blank - 3);
    if (digits.empty()) return {name};
    int32_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    const bool isNumber = error == std::errc() && number > 0;
    return {name.substr(0, blank), isNumber ? number : 1, isNumber && end == digits.end() && digits.front() != '0'};
}

std::string numbered(std::string_view base, int64_t number) {
    return std::string(base) + " (" + std::to_string(number) + ")";
}
