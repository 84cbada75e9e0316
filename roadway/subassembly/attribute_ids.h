// Attribute ids of subassemblies, group 0x04D.
#pragma once

#include <cstdint>

namespace attr {

// Its code
constexpr uint32_t subassemblyClassName = 0x0404D006;
constexpr uint32_t subassemblyCodeFile = 0x0404D007;
constexpr uint32_t subassemblyShortClassName = 0x0404D00B; // behind the last dot; only read
constexpr uint32_t subassemblyCodeKind = 0x0104D01A;
constexpr uint32_t subassemblyClassId = 0x1504D018;
constexpr uint32_t subassemblyEmbeddedProject = 0x0304D012;
constexpr uint32_t subassemblyResourceModule = 0x0404D017;
constexpr uint32_t subassemblyHelpFile = 0x0404D013;
constexpr uint32_t subassemblyHelpCommand = 0x0404D014;
constexpr uint32_t subassemblyHelpData = 0x0404D015;

// Where the code came from; stored by those who run it
constexpr uint32_t subassemblyCodeVersion = 0x0404D01D;  // as the code told it at the last layout run
constexpr uint32_t subassemblyCodePaths = 0x0404D01E;    // a JSON list: the code file, relative to known folders
constexpr uint32_t subassemblyCodeHash = 0x0404D01F;     // of the code file that was run last
constexpr uint32_t subassemblyCodeDocument = 0x0404D020; // JSON: the document that the code file belongs to

// Itself
constexpr uint32_t subassemblyLocalName = 0x0404D016; // only read
constexpr uint32_t subassemblyIsLeft = 0x0304D019;
constexpr uint32_t subassemblyDefaultLoopOffset = 0x0204D008;
constexpr uint32_t subassemblyHasDefaultLoop = 0x0304D009;
constexpr uint32_t subassemblyAuxiliaryString = 0x0404D01B;
constexpr uint32_t subassemblyExtraOption = 0x0304D01C;

// Its parameters in the list of its assembly, see RvcDbAssembly::listSubObjects
constexpr uint32_t listedBool = 0x0304D00C;
constexpr uint32_t listedDouble = 0x0204D00D;
constexpr uint32_t listedInteger = 0x0104D00E;
constexpr uint32_t listedText = 0x0404D00F;
constexpr uint32_t listedPoint = 0x0804D010;

} // namespace attr
