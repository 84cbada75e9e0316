// What the product says, by module and number.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

struct ResourceText;

/// The text that a resource module has under a number; "" when it has none or is not loaded.
std::string resourceText(std::string_view module, int32_t number);
std::string resourceText(const ResourceText& text);

/// Resource modules. Each is a file "<module>.json": one object, number to text. Those of the product lie in the folder
/// "texts" beside the binaries and are loaded on first use.
class TesResMgr {
public:
    /// Reads the module's file from the folder; texts that were loaded under this name before are replaced.
    /// False when there is no such file or it is no object of texts: then nothing changes.
    static bool load(std::string_view module, const std::filesystem::path& folder);
    static bool isLoaded(std::string_view module);
};

class TesSystemTools {
public:
    /// The file of a library that the process has loaded, by file name or title ("RvcRoadway"), without regard to
    /// case. Never loads one.
    static std::optional<std::filesystem::path> modulePath(std::string_view module);
};
