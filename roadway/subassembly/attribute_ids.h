// Attribute ids of subassemblies, group 0x04D.
#pragma once

#include <cstdint>

namespace attr {

// Where its code came from
constexpr uint32_t subassemblyCodeVersion = 0x0404D01D;  // as the code told it at the last layout run
constexpr uint32_t subassemblyCodePaths = 0x0404D01E;    // a JSON list: the code file, relative to known folders
constexpr uint32_t subassemblyCodeHash = 0x0404D01F;     // of the code file that was run last
constexpr uint32_t subassemblyCodeDocument = 0x0404D020; // JSON: the document that the code file belongs to

} // namespace attr
