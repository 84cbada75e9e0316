// Attribute ids of subassemblies, group 0x04D.
#pragma once

#include <cstdint>

namespace attr {

// The code of a subassembly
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

// The subassembly itself
constexpr uint32_t subassemblyLocalName = 0x0404D016; // only read
constexpr uint32_t subassemblyIsLeft = 0x0304D019;
constexpr uint32_t subassemblyDefaultLoopOffset = 0x0204D008;
constexpr uint32_t subassemblyHasDefaultLoop = 0x0304D009;
constexpr uint32_t subassemblyAuxiliaryString = 0x0404D01B;
constexpr uint32_t subassemblyExtraOption = 0x0304D01C;

// What new subassemblies are called, in the settings of their commands
constexpr uint32_t subassemblyNameTemplate = 0x0404D00A;
constexpr uint32_t subassemblyNameTemplateWithoutCode = 0x0404D011;

// Parameters of a subassembly in the list of its assembly, see RvcDbAssembly::listSubObjects
constexpr uint32_t listedBool = 0x0304D00C;
constexpr uint32_t listedDouble = 0x0204D00D;
constexpr uint32_t listedInteger = 0x0104D00E;
constexpr uint32_t listedText = 0x0404D00F;
constexpr uint32_t listedPoint = 0x0804D010;

// What a label says of its point, link or shape, asked with the marker of the label. Offsets and elevations count from
// the assembly; a link runs away from the middle of the road
constexpr uint32_t pointCode = 0x0404D20A;
constexpr uint32_t pointCodeDescription = 0x0404D20B;
constexpr uint32_t pointOffset = 0x0204D20C;
constexpr uint32_t pointOffsetSide = 0x1804D212; // in words; empty in the middle
constexpr uint32_t pointElevation = 0x0204D20D;
constexpr uint32_t pointDistance = 0x0204D20E;
constexpr uint32_t linkCode = 0x0404D200;
constexpr uint32_t linkCodeDescription = 0x0404D201;
constexpr uint32_t linkLength = 0x0204D202; // measured level
constexpr uint32_t linkSlopeLength = 0x0204D203;
constexpr uint32_t linkGrade = 0x0204D204;
constexpr uint32_t linkStartOffset = 0x0204D205;
constexpr uint32_t linkStartSide = 0x1804D213;
constexpr uint32_t linkStartElevation = 0x0204D206;
constexpr uint32_t linkEndOffset = 0x0204D207;
constexpr uint32_t linkEndSide = 0x1804D214;
constexpr uint32_t linkEndElevation = 0x0204D208;
constexpr uint32_t linkElevationChange = 0x0204D209;
constexpr uint32_t shapeCode = 0x0404D20F;
constexpr uint32_t shapeCodeDescription = 0x0404D210;
constexpr uint32_t shapeArea = 0x0204D211;
constexpr uint32_t storedLabelFlag = 0x0304D216; // kept for others

// Commands for subassemblies
constexpr uint32_t polylineMidOrdinate = 0x0204F001;
constexpr uint32_t polylineLinkCreation = 0x0D04F002;
constexpr uint32_t toolSide = 0x0D04F003;
constexpr uint32_t toolDetectsSide = 0x0304F004;
constexpr uint32_t toolSubassemblyName = 0x0D04F005;
constexpr uint32_t toolAsksForSubassemblyName = 0x0304F006;
constexpr uint32_t toolGroupName = 0x0D04F007;
constexpr uint32_t toolAsksForGroupName = 0x0304F008;

} // namespace attr
