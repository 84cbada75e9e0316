// Attribute ids of the editor of cross-sections. Its station and its code set style have those of all objects.
//
// Some are those of a corridor, where they mean something else: `editedOffsetBaseline` is the name of a region's
// assembly there. An id says what a value means only together with the object that answers it.
#pragma once

#include <cstdint>

namespace attr {

constexpr uint32_t editsCorridor = 0x0304C056; // always true
constexpr uint32_t editsMainBaseline = 0x0304C057;
constexpr uint32_t editedBaseline = 0x0104A608;
constexpr uint32_t editedOffsetBaseline = 0x0404A034;
constexpr uint32_t editedAlignment = 0x1004A009;
constexpr uint32_t editedOffsetAlignment = 0x1004A006;
// Answered by its grid
constexpr uint32_t gridStart = 0x0804C059;
constexpr uint32_t gridEnd = 0x0804C05A;

} // namespace attr
