#include "roadway/common/numbered_name.h"

#include "platform/common/numbered_text.h"
#include "platform/settings/name_templates.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

namespace {

/// The name with the first number that is not taken, from the one behind its own on.
template <class IsTaken> std::string withNextNumber(const NumberedText& parts, IsTaken isTaken) {
    int64_t number = parts.number + 1;
    while (isTaken(number))
        ++number;
    return numbered(parts.base, number);
}

} // namespace

std::string numberedName(std::string_view name, const IsNameTaken& isTaken) {
    std::string wanted(name);
    if (!isTaken(wanted)) return wanted;
    const NumberedText parts = takeApart(name);
    return withNextNumber(parts, [&](int64_t number) { return isTaken(numbered(parts.base, number)); });
}

std::string numberedName(std::string_view name, const std::vector<std::string_view>& others) {
    if (!std::ranges::count(others, name)) return std::string(name);
    const NumberedText parts = takeApart(name);
    std::vector<bool> areTaken(others.size() + 1); // the next numbers, of which one is free
    const auto placeOf = [&](int64_t number) { return number - parts.number - 1; };
    for (const std::string_view other : others) {
        const auto [base, number, isAsNumbered] = takeApart(other);
        const bool isNear = placeOf(number) >= 0 && placeOf(number) < std::ssize(areTaken);
        if (isNear && isAsNumbered && base == parts.base) areTaken[placeOf(number)] = true;
    }
    return withNextNumber(parts, [&](int64_t number) { return areTaken[placeOf(number)]; });
}

std::string numberedName(std::string_view name, const TakenNames& taken) {
    if (!taken(name)) return std::string(name);
    const NumberedText parts = takeApart(name);
    return numbered(parts.base, taken.freeNumber(parts.base, parts.number + 1));
}

std::string nameOfCopy(const std::string& name, const TakenNames& taken) {
    return taken(name) ? numbered(name, taken.freeNumber(name, 1)) : name;
}
