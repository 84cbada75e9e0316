// Attribute ids of assemblies and of their styles, groups 0x047 and 0x048.
#pragma once

#include <cstdint>

namespace attr {

// What a new assembly begins with
constexpr uint32_t assemblyNameTemplate = 0x04047001;
constexpr uint32_t offsetBaselineNameTemplate = 0x04047002;
constexpr uint32_t assemblyGroupNameTemplate = 0x04047003;
constexpr uint32_t oldAssemblyOption = 0x0D047004; // obsolete
constexpr uint32_t assemblyType = 0x0D047005;
constexpr uint32_t assemblyStyle = 0x10047000;

// The marker styles of an assembly style, and which of them a panel shows
constexpr uint32_t markerComponent = 0x0D048000;
constexpr uint32_t markerAtOrigin = 0x10048001;
constexpr uint32_t markerAtMainBaseline = 0x10048002;
constexpr uint32_t markerAtMainBaselineOrigin = 0x10048003;
constexpr uint32_t markerAtOffsetBaseline = 0x10048004;
constexpr uint32_t markerAtOffsetBaselineOrigin = 0x10048005;

} // namespace attr
