// What changes of an assembly say to those who are built from it.
#pragma once

#include <cstdint>

namespace AssemblyChange {
/// A kind of Change::geometry: the assembly draws other cross-sections wherever it is applied. Without it, a change only
/// concerns how the assembly looks and where it lies in the drawing.
constexpr uint32_t drawsOtherwise = 0x20000;
} // namespace AssemblyChange
