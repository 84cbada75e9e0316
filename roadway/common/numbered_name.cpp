/*
 * Finds free names, either by trying one number after another or by asking the taken names.
 */
#include "roadway/common/numbered_name.h"

#include "platform/common/numbered_text.h"
#include "platform/settings/name_templates.h"

std::string numberedName(std::string_view name, const IsNameTaken& isTaken) {
    std::string wanted(name);
    const NumberedText parts = takeApart(name);
    // When "Lane (4)" is taken, its number 4 makes "Lane (5)" the next try.
    for (int64_t number = parts.number + 1; isTaken(wanted); ++number)
        wanted = numbered(parts.base, number);
    return wanted;
}

std::string nameOfCopy(const std::string& name, const TakenNames& taken) {
    return taken(name) ? numbered(name, taken.freeNumber(name, 1)) : name;
}
