/*
 * Keeps one shared copy of each distinct list of names and lets a `CodeList` be a pointer to it.
 * `share` finds or makes the copy, and `add` follows remembered links from a list to the one that
 * is longer by one name. Shared lists are not altered in their names: adding or removing a code
 * moves the pointer to another list.
 */
#include "roadway/sections/code_list.h"

#include "platform/host/db/field_list.h"
#include "roadway/sections/code_names.h"

#include <algorithm>
#include <map>
#include <unordered_set>

namespace {

struct TextHash : std::hash<std::string_view> {
    using is_transparent = void;
};

} // namespace

struct CodeList::Shared {
    // Points to the key of the map entry in `share`. Entries of a `std::map` do not move, so the
    // address stays good as more lists arrive.
    const std::vector<std::string>* names;
    /// The lists that have one more name at their end: adding a code again costs one look-up and no new text.
    mutable std::unordered_map<std::string, const Shared*, TextHash, std::equal_to<>> longer;
};

const CodeList::Shared* CodeList::share(std::vector<std::string> names) {
    static std::map<std::vector<std::string>, Shared> lists;
    const auto list = lists.try_emplace(std::move(names)).first;
    list->second.names = &list->first;
    return &list->second;
}

CodeList::CodeList(const std::vector<std::string>& names) {
    constexpr size_t few = 8; // each of the shorter lists on the way is kept too
    if (names.size() <= few) {
        for (const std::string& name : names)
            add(name);
        return;
    }
    std::vector<std::string> kept;
    // Starting with the empty name drops empty names by the same test as repeated ones. The views
    // refer to `names`, not to `kept`, whose strings move when it grows.
    std::unordered_set<std::string_view> seen{""};
    std::ranges::copy_if(names, std::back_inserter(kept), [&](auto& name) { return seen.insert(name).second; });
    if (!kept.empty()) list_ = share(std::move(kept));
}

bool CodeList::add(std::string_view code) {
    // Only a starting point for `longer`. An empty `CodeList` holds null instead, as `empty()` and
    // the comparison of pointers rely on there being one form of it.
    static const Shared* const emptyList = share({});
    if (code.empty() || contains(code)) return false;
    const Shared& from = list_ ? *list_ : *emptyList;
    auto next = from.longer.find(code);
    if (next == from.longer.end()) {
        std::vector<std::string> names = *from.names;
        names.emplace_back(code);
        next = from.longer.emplace(code, share(std::move(names))).first;
    }
    list_ = next->second;
    return true;
}

bool CodeList::remove(std::string_view code) {
    if (!contains(code)) return false;
    std::vector<std::string> names = this->names();
    std::erase(names, code);
    // Goes back to null when the last name is gone, so that the result equals a list that never
    // had a code.
    list_ = names.empty() ? nullptr : share(std::move(names));
    return true;
}

bool CodeList::contains(std::string_view code) const {
    return list_ && std::ranges::find(*list_->names, code) != list_->names->end();
}

const std::vector<std::string>& CodeList::names() const {
    static const std::vector<std::string> none;
    return list_ ? *list_->names : none;
}

void CodeList::fields(FieldList& file) {
    file.repeated(*this, list_, [&file](CodeList& list) {
        const uint32_t count = file.count(list.size());
        if (file.reading()) {
            std::vector<std::string> codes;
            for (uint32_t i = 0; i < count && file; ++i)
                fileCodeName(file, codes.emplace_back());
            // The constructor leaves out repeats again: different stored names can turn into the
            // same working name on reading, so the list may be shorter than `count`.
            list = CodeList(codes);
        } else if (file.writing()) {
            for (const std::string& code : list)
                fileCodeName(file, code);
        }
    });
}
