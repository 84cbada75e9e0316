// What the product says, by module and number.
//
// Code gives each text a name, `constexpr ResourceText noAssembly{1822};`, beside its only user or in a header that all
// users include, and says it with that name.
#pragma once

#include "platform/common/text.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// ---- Texts that many rooms use
inline constexpr ResourceText leftSide{20739, "RvcvBase130"}, rightSide{21023, "RvcvBase130"};
inline constexpr ResourceText comma{6157, "RvcLand130"}; // with the blank behind it

/// The text; "" when its module has none under this number or is not loaded.
std::string resourceText(const ResourceText& text);
/// The text with values in its fields, see `formatText`.
template <class... Values>
requires(sizeof...(Values) > 0) std::string resourceText(const ResourceText& text, const Values&... values) {
    return formatText(resourceText(text), values...);
}

/// Resource modules. Each is a file "<module>.json": one object, number to text. Those of the product lie in the folder
/// "texts" beside the binaries and are loaded on first use.
class TesResMgr {
public:
    /// Reads the module's file from the folder; texts that were loaded under this name before are replaced.
    /// False when there is no such file or it holds no texts: then nothing changes.
    static bool load(std::string_view module, const std::filesystem::path& folder);
    static bool isLoaded(std::string_view module);
};

class TesSystemTools {
public:
    /// The file of a library that the process has loaded, by file name or title ("RvcRoadway"), without regard to
    /// case. Never loads one.
    static std::optional<std::filesystem::path> modulePath(std::string_view module);
};
