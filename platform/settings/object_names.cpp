/*
 * Keeps the names of one class in one drawing in three tables that change together: name by
 * object, objects by name, and taken numbers by the text before the number. ObjectNames::of first
 * works off the changes gathered so far, so the queries can answer from the tables alone.
 */
#include "platform/settings/object_names.h"

#include "platform/common/numbered_text.h"
#include "platform/common/text.h"
#include "platform/framework/drawing_data.h"
#include "platform/settings/name_templates.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace {
struct NamesByClass {
    std::map<const CxRxClass*, ObjectNames> all;
};
} // namespace

const ObjectNames& ObjectNames::of(const CxRxClass* objects, CxDbDatabase& drawing) {
    // Nodes of a std::map stay in place, so references given out earlier hold when another class
    // is added.
    ObjectNames& names = drawingData<NamesByClass>(drawing).all.try_emplace(objects, objects, drawing).first->second;
    names.update();
    return names;
}

void ObjectNames::update() {
    for (const CxDbObjectId id : changes_.take()) {
        std::string name = lowerCase(nameOf(id));
        const auto known = names_.find(id);
        if (id.isAlive() && known != names_.end() && known->second == name) continue;
        if (known != names_.end()) remove(id);
        if (id.isAlive()) add(id, std::move(name));
    }
}

void ObjectNames::add(CxDbObjectId id, std::string name) {
    std::set<CxDbObjectId>& objects = objects_[name];
    const NumberedText parts = takeApart(name);
    // Asked before the id goes in: the first holder of a name enters its number, later ones do
    // not. Two objects "lane (2)" leave a single 2 in the list.
    if (objects.empty() && parts.isAsNumbered) {
        std::vector<int64_t>& numbers = numbers_[std::string(parts.base)];
        numbers.insert(std::ranges::lower_bound(numbers, parts.number), parts.number);
    }
    objects.insert(id);
    names_.emplace(id, std::move(name));
}

void ObjectNames::remove(CxDbObjectId id) {
    // The id must be in names_, as an empty node has no mapped value; update() checks that.
    const std::string name = std::move(names_.extract(id).mapped());
    const auto objects = objects_.find(name);
    objects->second.erase(id);
    if (!objects->second.empty()) return;
    objects_.erase(objects);
    const NumberedText parts = takeApart(name);
    if (!parts.isAsNumbered) return;
    std::vector<int64_t>& numbers = numbers_[std::string(parts.base)];
    numbers.erase(std::ranges::lower_bound(numbers, parts.number));
}

const std::set<CxDbObjectId>& ObjectNames::having(std::string_view name) const {
    static const std::set<CxDbObjectId> none;
    const auto found = objects_.find(lowerCase(name));
    return found == objects_.end() ? none : found->second;
}

int64_t ObjectNames::freeNumber(std::string_view base, int64_t from, CxDbObjectId except) const {
    const std::string wanted = lowerCase(base);
    const auto known = numbers_.find(wanted);
    if (known == numbers_.end()) return from;
    const auto first = std::ranges::lower_bound(known->second, from);
    const auto places = std::views::iota(int64_t{0}, int64_t{known->second.end() - first});
    // With 2, 3, 5 taken and `from` 2, places 0 and 1 fit, but place 2 holds 5 instead of 4, so 4
    // is free. This can be searched by halves because the numbers ascend without repeats.
    const auto isNext = [&](int64_t place) { return first[place] == from + place; }; // up to the first gap
    const int64_t free = from + (std::ranges::partition_point(places, isNext) - places.begin());

    const auto own = names_.find(except);
    const NumberedText parts = own == names_.end() ? NumberedText() : takeApart(own->second);
    // If the excepted object alone holds 3 in that run, 3 is the answer instead of 4.
    const bool isBefore = parts.isAsNumbered && parts.base == wanted && parts.number >= from && parts.number < free;
    return isBefore && objects_.at(own->second).size() == 1 ? parts.number : free;
}
