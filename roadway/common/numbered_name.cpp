#include "roadway/common/numbered_name.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <iterator>

namespace {

struct Parts {
    std::string_view base;
    int64_t number = 1;
};

Parts takeApart(std::string_view name) {
    const size_t blank = name.rfind(' ');
    if (blank == name.npos || !name.ends_with(')') || name[blank + 1] != '(') return {name};
    const std::string_view digits = name.substr(blank + 2, name.size() - blank - 3);
    if (digits.empty()) return {name};
    int32_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return {name.substr(0, blank), error == std::errc() && number > 0 ? number : 1};
}

} // namespace

std::string numberedName(std::string_view name, const IsNameTaken& isTaken) {
    std::string candidate(name);
    Parts parts = takeApart(name);
    while (isTaken(candidate)) {
        candidate = std::string(parts.base) + " (" + std::to_string(++parts.number) + ")";
    }
    return candidate;
}

std::string numberedName(std::string_view name, const std::vector<std::string_view>& others) {
    if (!std::ranges::count(others, name)) return std::string(name);
    const Parts parts = takeApart(name);
    const std::string start = std::string(parts.base) + " (";
    std::vector<bool> areTaken(others.size() + 1); // the next numbers, of which one is free
    for (const std::string_view other : others) {
        if (!other.starts_with(start) || !other.ends_with(')') || other[start.size()] == '0') continue;
        const char* const end = &other.back();
        int64_t number = 0;
        if (std::from_chars(other.data() + start.size(), end, number).ptr != end) continue;
        const int64_t place = number - parts.number - 1;
        if (place >= 0 && place < std::ssize(areTaken)) areTaken[place] = true;
    }
    const int64_t next = std::ranges::find(areTaken, false) - areTaken.begin();
    return start + std::to_string(parts.number + 1 + next) + ")";
}

std::string nameOfCopy(const std::string& name, const IsNameTaken& isTaken) {
    std::string candidate = name;
    for (int number = 1; isTaken(candidate); ++number)
        candidate = name + " (" + std::to_string(number) + ")";
    return candidate;
}
