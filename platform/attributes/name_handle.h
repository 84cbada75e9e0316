// Names as numbers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class FieldList;

/// Stands for a text: equal texts have equal handles, within one process only. So names are filed as text.
/// Handles below `firstTextHandle` are fixed names: the number of a text of the platform or of a started
/// application, filed as that number and read in the language of the reader. 0 is the empty name.
using NameHandle = uint32_t;
constexpr NameHandle firstTextHandle = 65536;
constexpr bool isFixedName(NameHandle name) { return name != 0 && name < firstTextHandle; }

/// The handle of a text. It is never a fixed name, so what a user wrote stays as written.
NameHandle nameHandle(std::string_view text);
const std::string& nameText(NameHandle name);

/// Files a name: a fixed one as its number, any other as text.
void fileName(FieldList& file, NameHandle& name);
