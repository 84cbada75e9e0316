#include "roadway/codefiles/code_files.h"

#include "platform/common/guid.h"
#include "platform/common/text.h"
#include "platform/files/digests.h"
#include "platform/files/environment.h"
#include "platform/files/files.h"
#include "platform/files/packages.h"
#include "platform/xml/document.h"

#include <algorithm>
#include <cctype>

namespace RvcZBRSubassemblyPathUtils {

bool IsPKTFile(const RvcFilename& file) { return file.hasExtension(".pkt"); }
bool IsXamlFile(const RvcFilename& file) { return file.hasExtension(".xaml"); }
bool IsDllFile(const RvcFilename& file) { return file.hasExtension(".dll"); }
bool IsXamlOrDllFile(const RvcFilename& file) { return IsXamlFile(file) || IsDllFile(file); }

bool IsGuid(std::string_view title) {
    return title.size() == 32 && std::ranges::all_of(title, [](unsigned char sign) { return std::isxdigit(sign); });
}

bool isCodePair(const RvcFilename& file) { return IsXamlOrDllFile(file) && IsGuid(file.title()); }

bool IsZBRSubassemblyFilePattern(const RvcFilename& file) { return IsPKTFile(file) || isCodePair(file); }

bool IsVTRStockSubassemblyFilePattern(const RvcFilename& file) {
    return lowerCase(file.text()).find("vtrstocksubassemblies.dll") != std::string::npos;
}

std::string ParsePktName(const RvcFilename& file) {
    if (IsPKTFile(file)) return file.title();
    return isCodePair(file) ? file.folder().name() : "";
}

RvcFilename GetXamlFileName(const RvcFilename& file) {
    return IsDllFile(file) ? file.withExtension(".xaml") : RvcFilename();
}

bool isContent(const RvcFilename& file) {
    const RvcFilename content = RvcWin32Utils::environment("RVCCONTENT_DIR").value_or("");
    return !content.empty() && file.key().starts_with((content / "").key());
}

RvcFilename placeForOthers(const RvcFilename& file) {
    const RvcFilename place = file.fromRoot();
    return RvcWin32Utils::fileExists(place) && !isContent(place) ? place : file;
}

std::string CalculateMD5Hash(const RvcFilename& file) {
    using RvcWin32Utils::fileExists;
    const RvcFilename definition = file.withExtension(".xaml"), catalogue = file.withExtension(".atc");
    if (!isCodePair(file) || !fileExists(definition)) return RvcWin32Utils::md5({file});
    if (!fileExists(catalogue)) return RvcWin32Utils::md5({definition});
    return RvcWin32Utils::md5({definition, catalogue});
}

RvcFilename GetTempFolderForPKTFile(bool unique) {
    const RvcFilename folder = RvcWin32Utils::temporaryFolder() / "VTR_PKT_SA_CACHE";
    return unique ? folder / Guid::create().plainText() : folder;
}

bool GetInfoFromPKTFile(const RvcFilename& package, const CatalogueReader& read, bool removeFolder) {
    struct Unpacked {
        const RvcFilename folder = GetTempFolderForPKTFile(true);
        bool isTemporary = true;
        ~Unpacked() {
            if (isTemporary) RvcWin32Utils::removeFolder(folder);
        }
    } unpacked;

    if (!RvcWin32Utils::extractPackage(package, unpacked.folder)) return false;
    const auto catalogues = RvcWin32Utils::entries(unpacked.folder, "*.atc");
    XmlDocument catalogue;
    if (catalogues.empty() || catalogues.front().isFolder) return false;
    constexpr uintmax_t largest = 16 << 20; // a document takes many times the room of its file
    std::error_code missing;
    if (std::filesystem::file_size(catalogues.front().path.local(), missing) > largest || missing) return false;
    if (!catalogue.load(catalogues.front().path)) return false;
    try {
        read(unpacked.folder, catalogue);
        unpacked.isTemporary = removeFolder;
        return true;
    } catch (const XmlError&) {
        return false;
    }
}

PackagedSubassembly GetSAInfoFromPKTFile(const RvcFilename& package) {
    PackagedSubassembly info;
    GetInfoFromPKTFile(package, [&](const RvcFilename& folder, const XmlDocument& catalogue) {
        const XmlNode record = catalogue.root().find("Tools/Tool/Data/RvcDbSubassembly");
        if (!record) return;
        if (const XmlNode code = record.find("./DotNetClass")) {
            const std::string assembly = code.find("./@Assembly").text();
            if (RvcWin32Utils::fileExists(folder / (RvcFilename(assembly).title() + ".xaml"))) {
                info.assembly = assembly;
                info.className = code.text();
            }
        }
        if (const XmlNode version = record.find("./Version")) info.version = version.text();
    });
    if (!info) info.assembly = info.className = "";
    return info;
}

} // namespace RvcZBRSubassemblyPathUtils
