// Which codes of a cross-section are shown.
#pragma once

#include "roadway/sections/elements.h"

#include <set>
#include <string>
#include <string_view>

/// The codes that are off; all others are on. For an unknown kind of elements no code is on, and nothing changes.
struct CodeSwitches {
    using Codes = std::set<std::string, std::less<>>;
    Codes pointsOff, linksOff, shapesOff;

    bool isOn(ElementKind kind, std::string_view code) const;
    /// Whether an element is shown: one of its codes is on, or "" when it has none.
    bool isAnyOn(ElementKind kind, const CodeList& codes) const;
    void set(ElementKind kind, std::string_view code, bool on);

    bool operator==(const CodeSwitches&) const = default;
    void fields(FieldList& file);
};
