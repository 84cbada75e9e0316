/*
 * Keeps the codes that are switched off in one set for each kind of element, so a code that was
 * never mentioned counts as on. Queries and changes pick their set through `codesOff`. The sets
 * are filed with their code names translated.
 */
#include "roadway/sections/code_switches.h"

#include "platform/host/db/field_list.h"
#include "roadway/sections/code_names.h"

#include <algorithm>

namespace {

/// The codes of one kind of elements that are off; null for a kind that does not exist.
template <class Switches> auto* codesOff(Switches& switches, ElementKind kind) {
    switch (kind) {
    case ElementKind::point: return &switches.pointsOff;
    case ElementKind::link: return &switches.linksOff;
    case ElementKind::shape: return &switches.shapesOff;
    }
    // The cast gives null the same pointer type as the other returns, const or not, which the
    // deduced return type requires.
    return static_cast<decltype(&switches.pointsOff)>(nullptr);
}

} // namespace

bool CodeSwitches::isOn(ElementKind kind, std::string_view code) const {
    const Codes* codes = codesOff(*this, kind);
    return codes && !codes->contains(code);
}

bool CodeSwitches::isAnyOn(ElementKind kind, const CodeList& codes) const {
    const auto isCodeOn = [&](std::string_view code) { return isOn(kind, code); };
    // The entry "" is the switch for elements without codes. With "A" off, an element with "A" and
    // "B" still shows, while one with only "A" does not.
    return codes.empty() ? isOn(kind, "") : std::ranges::any_of(codes, isCodeOn);
}

void CodeSwitches::set(ElementKind kind, std::string_view code, bool on) {
    Codes* codes = codesOff(*this, kind);
    if (!codes) return;
    if (!on)
        codes->emplace(code);
    else if (const auto place = codes->find(code); place != codes->end())
        codes->erase(place);
}

void CodeSwitches::fields(FieldList& file) {
    // The order of the sets is the order in the drawing, so it has to stay as it is.
    for (Codes* codes : {&pointsOff, &linksOff, &shapesOff})
        file.list(*codes, [&](std::string& code) { fileCodeName(file, code); });
}
