#include "roadway/common/numbered_name.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <iterator>

namespace {

struct Parts {
    std::string_view base;
    int64_t number = 1;
    bool isAsNumbered = false; // the number stands there as `numbered` writes it
};

Parts takeApart(std::string_view name) {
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

/// The name with the first number that is not taken, from the one behind its own on.
template <class IsTaken> std::string withNextNumber(const Parts& parts, IsTaken isTaken) {
    int64_t number = parts.number + 1;
    while (isTaken(number))
        ++number;
    return numbered(parts.base, number);
}

} // namespace

std::string numberedName(std::string_view name, const IsNameTaken& isTaken) {
    std::string wanted(name);
    if (!isTaken(wanted)) return wanted;
    const Parts parts = takeApart(name);
    return withNextNumber(parts, [&](int64_t number) { return isTaken(numbered(parts.base, number)); });
}

std::string numberedName(std::string_view name, const std::vector<std::string_view>& others) {
    if (!std::ranges::count(others, name)) return std::string(name);
    const Parts parts = takeApart(name);
    std::vector<bool> areTaken(others.size() + 1); // the next numbers, of which one is free
    const auto placeOf = [&](int64_t number) { return number - parts.number - 1; };
    for (const std::string_view other : others) {
        const auto [base, number, isAsNumbered] = takeApart(other);
        const bool isNear = placeOf(number) >= 0 && placeOf(number) < std::ssize(areTaken);
        if (isNear && isAsNumbered && base == parts.base) areTaken[placeOf(number)] = true;
    }
    return withNextNumber(parts, [&](int64_t number) { return areTaken[placeOf(number)]; });
}

std::string nameOfCopy(const std::string& name, const IsNameTaken& isTaken) {
    std::string candidate = name;
    for (int number = 1; isTaken(candidate); ++number)
        candidate = name + " (" + std::to_string(number) + ")";
    return candidate;
}
